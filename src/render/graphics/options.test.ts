import { afterEach, expect, test } from 'vitest';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { GFX_PRESETS, gfx, gfxCarrega, gfxFixa, gfxMaisLeve, gfxPreset } from './options';

const first = gfxCarrega(undefined);
afterEach(() => void set(gfx, first));

test('without a choice a phone begins balanced and a computer beautiful', () => {
  const preset = view.coarse ? 'equilibrado' : 'bonito';
  const { look } = GFX_PRESETS[preset];
  const whole = { ...look, preset, medidor: false, autoOff: false, autoN: 0 };
  for (const kept of [undefined, null, 7, 'x', [], { preset: 'toString' }]) {
    expect(gfxCarrega(kept)).toEqual(whole);
  }
});

test.each<[string, object, object]>([
  ['a preset is what it is today', { preset: 'economico', res: 100, fps: 0 }, { res: 70, fps: 30 }],
  ['a good choice stays', { preset: 'custom', res: '50', fps: 0 }, { res: 50, fps: 0 }],
  [
    'a bad one falls back alone',
    { preset: 'custom', res: 60, sombra: 'constructor', luzes: 'todas' },
    { res: 100, sombra: first.sombra, luzes: 'todas' },
  ],
  ['glass is off as text too', { preset: 'custom', vidro: '0' }, { vidro: false }],
  ['counts are counts', { autoN: -3, autoOff: 1 }, { autoN: 0, autoOff: true }],
])('%s', (_, kept, read) => {
  expect(gfxCarrega(kept)).toMatchObject(read);
});

test('options that make a preset are recognised as it', () => {
  gfxPreset('bonito');
  gfxFixa({ res: 70 });
  expect(gfx.preset).toBe('custom');
  gfxFixa({ sombra: 'minima', fps: 30, vidro: false });
  expect(gfx.preset).toBe('economico');
});

test('a game that stays slow grows lighter step by step, until there is nothing left', () => {
  const way: string[] = [];
  gfxPreset('bonito');
  while (gfxMaisLeve()) way.push(`${gfx.preset} ${gfx.sombra} ${gfx.res}`);
  expect(way).toEqual([
    'equilibrado leve 100',
    'economico minima 70',
    'custom minima 50',
    'custom off 50',
  ]);
  gfxFixa({ sombra: 'suave', res: 100, luzes: 'todas', vidro: true });
  gfxMaisLeve();
  expect(gfx).toMatchObject({ luzes: 'perto', sombra: 'suave' });
});

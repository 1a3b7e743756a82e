import { afterEach, expect, test } from 'vitest';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { GFX_PRESETS, gfx, gfxCarrega, gfxFixa, gfxMaisLeve, gfxPreset } from './options';

const defaultOptions = gfxCarrega(undefined);
afterEach(() => void setFields(gfx, defaultOptions));

test('without valid saved options, phones start with "equilibrado" and computers with "bonito"', () => {
  const preset = view.isPhoneOrTablet ? 'equilibrado' : 'bonito';
  const { options } = GFX_PRESETS[preset];
  const expectedOptions = { ...options, preset, medidor: false, autoOff: false, autoN: 0 };
  for (const savedOptions of [undefined, null, 7, 'x', [], { preset: 'toString' }]) {
    expect(gfxCarrega(savedOptions)).toEqual(expectedOptions);
  }
});

test.each<[string, object, object]>([
  [
    'a saved preset gets its current values',
    { preset: 'economico', res: 100, fps: 0 },
    { res: 70, fps: 30 },
  ],
  ['valid custom options are kept', { preset: 'custom', res: '50', fps: 0 }, { res: 50, fps: 0 }],
  [
    'an invalid custom option gets its default, the others are kept',
    { preset: 'custom', res: 60, sombra: 'constructor', luzes: 'todas' },
    { res: 100, sombra: defaultOptions.sombra, luzes: 'todas' },
  ],
  ['"0" is read as off', { preset: 'custom', vidro: '0' }, { vidro: false }],
  ['a negative count becomes 0', { autoN: -3, autoOff: 1 }, { autoN: 0, autoOff: true }],
])('%s', (_, savedOptions, expectedOptions) => {
  expect(gfxCarrega(savedOptions)).toMatchObject(expectedOptions);
});

test('custom options that match a preset select that preset', () => {
  gfxPreset('bonito');
  gfxFixa({ res: 70 });
  expect(gfx.preset).toBe('custom');
  gfxFixa({ sombra: 'minima', fps: 30, vidro: false });
  expect(gfx.preset).toBe('economico');
});

test('the graphics are reduced step by step, until nothing is left to reduce', () => {
  const steps: string[] = [];
  gfxPreset('bonito');
  while (gfxMaisLeve()) steps.push(`${gfx.preset} ${gfx.sombra} ${gfx.res}`);
  expect(steps).toEqual([
    'equilibrado leve 100',
    'economico minima 70',
    'custom minima 50',
    'custom off 50',
  ]);
  gfxFixa({ sombra: 'suave', res: 100, luzes: 'todas', vidro: true });
  gfxMaisLeve();
  expect(gfx).toMatchObject({ luzes: 'perto', sombra: 'suave' });
});

import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { works } from '../../farm/building/works';
import { netMode } from '../../farm/deed';
import { settings } from '../../shell/settings';
import './asking';
import { avisosLista } from './list';
import './phone';

vi.useFakeTimers({ toFake: ['Date'] });
let rings: { id: number; em: number; t: string; x: string }[] = [];
let may = true;
vi.stubGlobal('__avTeste', true);
vi.stubGlobal('TralvinaApp', {
  avisosAgendar: (list: string) => {
    rings = JSON.parse(list);
  },
  avisosPermitido: () => may,
});
const leave = () => (window as unknown as { avisosSair(): void }).avisosSair();
const at = (day: number, hour: number, minute = 0) => new Date(2026, 11, day, hour, minute);

/** Builders who are done after so many minutes. */
const building = (...minutes: number[]) =>
  works.splice(
    0,
    works.length,
    ...minutes.map((m, i) => ({
      kind: 'x',
      ref: i,
      x: 0,
      z: 0,
      rot: 0,
      w: 1,
      d: 1,
      t: 0,
      total: 60 * m,
      name: `Obra ${i + 1}`,
    })),
  );
const told = () =>
  avisosLista()
    .filter(({ id }) => id < 4)
    .map(({ em, x }) => `${new Date(em).toTimeString().slice(0, 5)} ${x}`);

beforeEach(() => {
  localStorage.removeItem('trv-avisos-hist');
  vi.setSystemTime(at(10, 14));
  game.state = 'playing';
  settings.avisos = true;
  may = true;
});

test.each([
  ['too soon, and too late to happen', at(10, 14), [2, 500], []],
  ['alone', at(10, 14), [3], ['14:03 A obra 1 ficou pronta. Venha ver!']],
  [
    'together',
    at(10, 14),
    [10, 40, 70],
    ['14:10 Obra 1 pronta · Obra 2 pronta.', '15:10 A obra 3 ficou pronta. Venha ver!'],
  ],
  ['not at night', at(10, 21, 30), [60], ['08:00 A obra 1 ficou pronta. Venha ver!']],
  [
    'three a day',
    at(10, 9),
    [10, 60, 120, 180],
    [
      '09:10 A obra 1 ficou pronta. Venha ver!',
      '10:00 A obra 2 ficou pronta. Venha ver!',
      '11:00 A obra 3 ficou pronta. Venha ver!',
    ],
  ],
])('works that end while nobody plays: %s', (_, now, minutes, texts) => {
  vi.setSystemTime(now);
  building(...minutes);
  expect(told()).toEqual(texts);
});

test('what has rung counts for a day; who is missed is told so in any case', () => {
  building(10, 70, 130, 190);
  leave();
  expect(rings.map(({ id }) => id)).toEqual([1, 2, 3, 9]);
  expect(new Date(rings.at(-1)?.em ?? 0)).toEqual(at(12, 18, 30));
  vi.setSystemTime(at(10, 15, 20)); // two have rung
  document.dispatchEvent(new Event('visibilitychange'));
  building(10, 70, 130);
  expect(told()).toHaveLength(1);
  vi.setSystemTime(at(11, 15, 30));
  expect(told()).toHaveLength(3);
  const end = netMode.replace(() => 'host');
  expect(avisosLista().map(({ id }) => id)).toEqual([9]);
  end();
});

test.each([
  ['they are off', () => (settings.avisos = false)],
  ['the phone forbids them', () => (may = false)],
  ['nobody plays', () => (game.state = 'menu')],
])('nothing rings when %s', (_, make) => {
  building(10);
  leave();
  expect(rings).not.toEqual([]);
  make();
  leave();
  expect(rings).toEqual([]);
});

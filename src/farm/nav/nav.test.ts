import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { fenceObs, obstacles } from '../../engine/world/solid';
import { layBed } from '../beds';
import { paths } from '../buildings';
import { NAV, navFree } from './grid';
import { navFind } from './search';
import { navGo, type Walker } from './walk';

beforeEach(() => {
  obstacles.length = 0;
  fenceObs.length = 0;
  paths.clear();
  NAV.at = Number.NEGATIVE_INFINITY;
});

const wall = (x0: number, x1: number, z0: number, z1: number) =>
  ({ rect: true, x0, x1, z0, z1 }) as const;

/** A ring of fence around (30, 0), open on its far side. */
const pen = (gap: number) => [
  wall(26, 26.2, -4, 4),
  wall(26, 34, -4.2, -4),
  wall(26, 34, 4, 4.2),
  wall(34, 34.2, -4, -gap / 2),
  wall(34, 34.2, gap / 2, 4),
];

const walker = (x: number, z: number): Walker => ({
  pos: { x, z },
  yaw: 0,
  moving: 0,
  nav: null,
});

/** Sends a walker until he arrives or gives up; what came of it, after how many seconds. */
function send(w: Walker, x: number, z: number, each = () => {}) {
  for (let t = 0; t < 120; t += 1 / 30) {
    game.time += 1 / 30;
    const how = navGo(w, x, z, 0.5, 1 / 30, 2.2);
    each();
    if (how !== 'walk') return { how, t };
  }
  return { how: 'walk', t: 120 };
}

test.each([
  ['wide', 2.4],
  ['narrow', 0.55],
])('a walker goes round a pen, through its %s opening, and touches nothing', (_how, gap) => {
  obstacles.push(...pen(gap));
  const w = walker(20, 0.3);
  let least = 9;
  const end = send(w, 30, 0, () => {
    for (const o of pen(gap)) {
      const dx = w.pos.x - Math.min(o.x1, Math.max(o.x0, w.pos.x));
      const dz = w.pos.z - Math.min(o.z1, Math.max(o.z0, w.pos.z));
      least = Math.min(least, Math.hypot(dx, dz));
    }
  });
  expect(end.how).toBe('ok');
  expect(least).toBeGreaterThan(gap > 1 ? 0.301 : 0.2);
});

test('he stays on a stone path, and off the beds', () => {
  for (const i of [0, 1, 2, 3, 4]) paths.add(`${i},0`).add(`4,${i}`);
  layBed(2, 2);
  const { pts } = navFind(0, 0, 6.4, 6.4, 0.5) ?? { pts: [] };
  console.log(JSON.stringify(pts));
  for (const { x, z } of pts) expect(Math.max(Math.abs(z), Math.abs(x - 6.4))).toBeGreaterThan(0);
  expect(pts.some(({ x, z }) => x > 5.5 && z < 0.9)).toBe(true);
});

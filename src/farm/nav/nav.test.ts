import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { fenceObs, obstacles } from '../../engine/world/solid';
import { clearTiles, createTilledBed } from '../beds';
import { paths } from '../buildings';
import { onPath } from '../walking';
import { NAV, navFree } from './grid';
import { currentSearch, navFind } from './search';
import { navGo, type Walker } from './walk';

beforeEach(() => {
  obstacles.length = 0;
  fenceObs.length = 0;
  paths.clear();
  clearTiles();
  NAV.at = Number.NEGATIVE_INFINITY;
});

const wall = (x0: number, x1: number, z0: number, z1: number) =>
  ({ rect: true, x0, x1, z0, z1 }) as const;

/** A fence around (30, 0.25) with an opening on its far side. */
const pen = (gap: number) => [
  wall(26, 26.2, -4, 4),
  wall(26, 34, -4.2, -4),
  wall(26, 34, 4, 4.2),
  wall(34, 34.2, -4, 0.25 - gap / 2),
  wall(34, 34.2, 0.25 + gap / 2, 4),
];

const walker = (x: number, z: number): Walker => ({ pos: { x, z }, yaw: 0, moving: 0, nav: null });

/** Sends walkers to a place until each has arrived or gives up; how, and after how many seconds. */
function send(all: Walker[], x: number, z: number, arrive = 0.5, fps = 30) {
  const ends: { how: string; t: number }[] = [];
  for (let t = 0; t < 60 && ends.filter(Boolean).length < all.length; t += 1 / fps) {
    game.time += 1 / fps;
    all.forEach((w, i) => {
      if (ends[i]) return;
      const how = navGo(w, x, z, arrive, 1 / fps, 2.2);
      if (how !== 'walk') ends[i] = { how, t };
    });
  }
  return ends;
}

test.each([
  ['wide', 2.4],
  ['narrow', 0.45],
])('a pen is entered by its %s opening, without a stop at the fence', (_how, gap) => {
  obstacles.push(...pen(gap));
  const [end] = send([walker(20, 0.3)], 30, 0.25);
  expect(end?.how).toBe('ok');
  expect(end?.t).toBeLessThan(12.5);
});

test('stone paths are followed, and beds left alone', () => {
  for (const i of [0, 1, 2, 3, 4]) paths.add(`${i},0`).add(`4,${i}`);
  const way = navFind(0, 0, 6.4, 6.4, 0.5)?.pts ?? [];
  expect(way.length).toBeGreaterThan(2);
  expect(way.filter(({ x, z }) => !onPath(x, z))).toEqual([]);

  for (const j of [-1, 0, 1]) createTilledBed(-5, j);
  NAV.at = Number.NEGATIVE_INFINITY;
  const round = navFind(-12, 0, -4, 0, 0.5)?.pts ?? [];
  expect(Math.max(...round.map(({ z }) => Math.abs(z)))).toBeGreaterThan(2.4);
});

test('who stands pressed against a fence goes round it, not through it', () => {
  obstacles.push(...pen(2.4));
  const w = walker(25.7, 0);
  expect(navFree(w.pos.x, w.pos.z)).toBe(false);
  const way = navFind(w.pos.x, w.pos.z, 30, 0, 0.5);
  expect(way).toMatchObject({ aside: true });
  expect(way?.pts[0]?.x).toBeLessThan(26);
});

test('a place that nobody can reach is given up, while others find their way', () => {
  obstacles.push(wall(-30, -20, -5, 5), { x: 40, z: 0, r: 1 });
  const lost = walker(-10, 0);
  const [end] = send([lost], -25, 0);
  expect(end?.how).toBe('fail');
  expect(end?.t).toBeGreaterThan(8.9);
  expect(end?.t).toBeLessThan(9.5);
  expect(lost.pos.x).toBeCloseTo(-19.7);
});

test('a closed pen is given up without a search of the whole world', () => {
  obstacles.push(...pen(0));
  expect(navFind(0, 0, 30, 0, 0.5)).toBeNull();
  expect(currentSearch.seen).toBeLessThan(1000);
});

test('many long ways are found in turn, also after somebody gave up his own', () => {
  // a wall across the world, with one opening at its end
  obstacles.push(wall(0, 1, -60, 72));
  const gone = walker(-50, 40);
  expect(navGo(gone, 50, 40, 0.5, 0.03, 2.2)).toBe('walk');
  expect(gone.nav).toBeNull();
  const all = [walker(-3, 50), walker(-4, 50), walker(-5, 50)];
  for (let n = 0; n < 60; n++) for (const w of all) navGo(w, 3, 50, 0.5, 0.01, 2.2);
  for (const w of all) expect(w.nav?.pts?.length).toBeGreaterThan(2);
});

test('two who asked for a long way and are gone hold up nobody', () => {
  obstacles.push(wall(0, 1, -60, 72));
  game.time += 100;
  for (const gone of [walker(-50, 40), walker(-51, 40)]) navGo(gone, 50, 40, 0.5, 0.03, 2.2);
  const all = [walker(-3, 50), walker(-4, 50)];
  for (let n = 0; n < 100; n++) {
    game.time += 0.03;
    for (const w of all) navGo(w, 3, 50, 0.5, 0.03, 2.2);
  }
  for (const w of all) expect(w.nav?.pts?.length).toBeGreaterThan(2);
});

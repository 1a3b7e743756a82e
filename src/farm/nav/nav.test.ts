/*
 * Builds small farms out of walls, stone paths and beds, then checks the routes planned across
 * them and how walkers follow them. Some tests ask `navFind` for a finished route, others call
 * `navGo` frame by frame, as a running game would. Obstacles, grids, the current search and
 * `game.time` are shared module state: the setup empties the farm before each test, but the clock
 * runs on from one test to the next.
 */
import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { fenceObs, obstacles } from '../../engine/world/colliders';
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
  // Makes the next search rebuild the grid. Otherwise one less than 2 seconds old would still
  // contain the previous test's walls.
  NAV.updateTime = Number.NEGATIVE_INFINITY;
});

const wall = (x0: number, x1: number, z0: number, z1: number) =>
  ({ rect: true, x0, x1, z0, z1 }) as const;

/** A fence around (30, 0.25) with an opening on its far side. */
const penWalls = (gap: number) => [
  wall(26, 26.2, -4, 4),
  wall(26, 34, -4.2, -4),
  wall(26, 34, 4, 4.2),
  wall(34, 34.2, -4, 0.25 - gap / 2),
  wall(34, 34.2, 0.25 + gap / 2, 4),
];

const newWalker = (x: number, z: number): Walker => ({
  pos: { x, z },
  yaw: 0,
  walkAnimationStrength: 0,
  plannedPath: null,
});

/** Moves walkers to a point until each has arrived or given up. Returns how, and after how many seconds. */
function walkAll(walkers: Walker[], x: number, z: number, arrivalDistance = 0.5, fps = 30) {
  const results: { outcome: string; time: number }[] = [];
  // `results` has holes while a later walker has finished before an earlier one, so its length
  // alone would count too many.
  for (
    let time = 0;
    time < 60 && results.filter(Boolean).length < walkers.length;
    time += 1 / fps
  ) {
    game.time += 1 / fps;
    walkers.forEach((walker, i) => {
      if (results[i]) return;
      const outcome = navGo(walker, x, z, arrivalDistance, 1 / fps, 2.2);
      if (outcome !== 'walk') results[i] = { outcome, time };
    });
  }
  return results;
}

// Paths normally keep 0.34 m from walls, which closes a gap of 0.45 m. With the tight clearance of
// 0.18 m, a strip of 0.09 m stays open.
test.each([
  ['wide', 2.4],
  ['narrow', 0.45],
])('a walker enters a pen by its %s opening without getting stuck', (_width, gap) => {
  obstacles.push(...penWalls(gap));
  const [result] = walkAll([newWalker(20, 0.3)], 30, 0.25);
  expect(result?.outcome).toBe('ok');
  expect(result?.time).toBeLessThan(12.5);
});

test('routes follow stone paths, and avoid beds', () => {
  // The paths form an L. Its 25.6 cells at cost 4 come to about 102, while the diagonal over open
  // ground costs about 181.
  for (const i of [0, 1, 2, 3, 4]) paths.add(`${i},0`).add(`4,${i}`);
  const route = navFind(0, 0, 6.4, 6.4, 0.5)?.points ?? [];
  // Also fails if there is no route, which the next check would let pass.
  expect(route.length).toBeGreaterThan(2);
  expect(route.filter(({ x, z }) => !onPath(x, z))).toEqual([]);

  for (const j of [-1, 0, 1]) createTilledBed(-5, j);
  // `game.time` hasn't moved since the first search, so the new beds would be missing from the
  // grid.
  NAV.updateTime = Number.NEGATIVE_INFINITY;
  const detour = navFind(-12, 0, -4, 0, 0.5)?.points ?? [];
  expect(Math.max(...detour.map(({ z }) => Math.abs(z)))).toBeGreaterThan(2.4);
});

test('the route of a walker close to a fence leads around the fence, not through it', () => {
  obstacles.push(...penWalls(2.4));
  const walker = newWalker(25.7, 0);
  expect(navFree(walker.pos.x, walker.pos.z)).toBe(false);
  const route = navFind(walker.pos.x, walker.pos.z, 30, 0, 0.5);
  expect(route).toMatchObject({ startsBesideWalker: true });
  expect(route?.points[0]?.x).toBeLessThan(26);
});

test('a walker gives up a goal that cannot be reached', () => {
  // The goal lies inside the wall, so no free cell is near it and a search ends at once.
  obstacles.push(wall(-30, -20, -5, 5), { x: 40, z: 0, radius: 1 });
  const stuckWalker = newWalker(-10, 0);
  const [result] = walkAll([stuckWalker], -25, 0);
  expect(result?.outcome).toBe('fail');
  expect(result?.time).toBeGreaterThan(8.9);
  expect(result?.time).toBeLessThan(9.5);
  expect(stuckWalker.pos.x).toBeCloseTo(-19.7);
});

test('a search for a goal in a closed pen ends after a few cells', () => {
  obstacles.push(...penWalls(0));
  expect(navFind(0, 0, 30, 0, 0.5)).toBeNull();
  // Each visit also checks one cell around the goal, so the count is limited by the roughly 200
  // free cells in the pen.
  expect(currentSearch.visitedCount).toBeLessThan(1000);
});

test('several walkers find long routes in turn, even if another one has stopped asking', () => {
  // a wall across the world, with one opening at its end
  obstacles.push(wall(0, 1, -60, 72));
  const leavingWalker = newWalker(-50, 40);
  expect(navGo(leavingWalker, 50, 40, 0.5, 0.03, 2.2)).toBe('walk');
  expect(leavingWalker.plannedPath).toBeNull();
  const walkers = [newWalker(-3, 50), newWalker(-4, 50), newWalker(-5, 50)];
  // `game.time` stands still here, so the walkers' turns can't depend on it.
  for (let i = 0; i < 60; i++) for (const walker of walkers) navGo(walker, 3, 50, 0.5, 0.01, 2.2);
  // More than two points mean that the route bends around the wall.
  for (const walker of walkers) expect(walker.plannedPath?.points?.length).toBeGreaterThan(2);
});

test('two walkers that have stopped asking for a route block no others', () => {
  obstacles.push(wall(0, 1, -60, 72));
  game.time += 100;
  for (const leavingWalker of [newWalker(-50, 40), newWalker(-51, 40)])
    navGo(leavingWalker, 50, 40, 0.5, 0.03, 2.2);
  const walkers = [newWalker(-3, 50), newWalker(-4, 50)];
  for (let i = 0; i < 100; i++) {
    game.time += 0.03;
    for (const walker of walkers) navGo(walker, 3, 50, 0.5, 0.03, 2.2);
  }
  for (const walker of walkers) expect(walker.plannedPath?.points?.length).toBeGreaterThan(2);
});

import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { game } from '../core/game';
import { setFields } from '../core/set';
import { gBox } from '../core/shapes';
import { camera } from '../core/stage';
import { buildWorld } from './build';
import { clearGround } from './clear-ground';
import {
  type CircleCollider,
  fenceObs,
  obstacles,
  pushCircle,
  pushRect,
  resolveObstacles,
} from './colliders';
import { cullInstances } from './culling';
import { buildFence, fenceBuild } from './fence';
import { fenceWays, gates, navTarget } from './gates';
import { farmHouse, moveHouse, moveWell } from './house-and-well';
import { coverInst, finishInst, instancedMeshes, makeInst, setInst } from './instances';
import { buyable, cellOf, landSignSub, owned, playerLevel, rectOwned } from './land';
import { HOUSE, START } from './landmarks';
import { rocks, setRockVisual } from './rocks';
import { clampWorld, coastAt, heightAt, onPier, SEA } from './sea';
import { findSpot, spots } from './spots';
import { flushTrees, setTreeVisual, TI, treeAt, trees } from './trees';
import { sea, seaFrame } from './water';

const setOwnedLand = (...keys: string[]) => {
  owned.clear();
  for (const key of ['0,0', ...keys]) owned.add(key);
  buildFence();
};

beforeAll(() => buildWorld());
beforeEach(() => setOwnedLand());

describe('trees and rocks, which are the same on every device', () => {
  test('the trees have the same number, kinds and positions as ever', () => {
    expect(trees.length).toBe(539);
    expect(trees.filter((t) => t.reach).length).toBe(302);
    expect(trees.filter((t) => t.pine).length).toBe(243);
    expect(trees.flatMap((t, i) => (t.isRemovedForGood ? [i] : []))).toEqual([1, 86, 158, 285]);
    expect(trees[0]).toMatchObject({ pine: true, hp: 5, stage: 'tree' });
    expect(trees[0]?.x).toBeCloseTo(0.144, 3);
    expect(trees[0]?.z).toBeCloseTo(3.376, 3);
    expect(trees[0]?.size).toBeCloseTo(0.915, 3);
  });

  test('the rocks have the same number and sizes as ever', () => {
    expect(rocks.length).toBe(95);
    expect(rocks.filter((k) => k.isBig).length).toBe(28);
  });

  test("trees and rocks that were cleared for good don't come back with a saved game", () => {
    const [, treeInView, tree] = trees;
    const [rock] = rocks;
    if (!treeInView || !tree || !rock) throw new Error('no woods');
    clearGround((at) => at === tree || at === rock);
    for (const one of [treeInView, tree]) {
      one.stage = 'tree';
      setTreeVisual(one);
    }
    rock.stage = 'rock';
    setRockVisual(rock);
    expect([treeInView.stage, tree.stage, rock.stage]).toEqual(['gone', 'gone', 'gone']);
    expect(treeAt(tree.x, tree.z, 0.5)).toBeNull();
    for (const one of [tree, rock]) delete one.isRemovedForGood;
    tree.stage = 'tree';
    rock.stage = 'rock';
  });
});

describe('colliders', () => {
  const box = { x0: -1, x1: 1, z0: -0.5, z1: 0.5 };
  test.each([
    ['beside it', { x: 1.2, z: 0 }, { x: 1.4, z: 0 }],
    ['far away', { x: 2, z: 0 }, { x: 2, z: 0 }],
    ['at its middle, by the nearest side', { x: 0, z: 0 }, { x: 0, z: -0.9 }],
  ])('push a body out of a rectangle: %s', (_where, pos, expectedPos) => {
    pushRect(pos, 0.4, box);
    expect(pos.x).toBeCloseTo(expectedPos.x, 9);
    expect(pos.z).toBeCloseTo(expectedPos.z, 9);
  });

  test('push a body out of a circle, unless it is exactly in the middle', () => {
    const pos = { x: 0.5, z: 0 };
    pushCircle(pos, 0.4, 0, 0, 1);
    expect(pos).toEqual({ x: 1.4, z: 0 });
    const middle = { x: 0, z: 0 };
    pushCircle(middle, 0.4, 0, 0, 1);
    expect(middle).toEqual({ x: 0, z: 0 });
  });

  test('stop walkers at the fence, the house, a tree and a stump', () => {
    const tree = trees[0];
    if (!tree) throw new Error('no tree');
    const pushOut = (x: number, z: number, skipFence?: boolean) => {
      const pos = { x, z };
      resolveObstacles(pos, 0.4, skipFence);
      return pos;
    };
    expect(pushOut(11.9, 5).x).toBeCloseTo(11.48, 6);
    expect(pushOut(11.9, 5, true).x).toBe(11.9);
    expect(pushOut(12, 0).x).toBe(12);
    expect(pushOut(HOUSE.x, HOUSE.z - 1.4).z).toBeCloseTo(farmHouse.obs.z0 - 0.4, 6);
    expect(pushOut(tree.x + 0.1, tree.z).x).toBeCloseTo(tree.x + 0.52 + 0.32 * tree.size, 6);
    tree.stage = 'stump';
    expect(pushOut(tree.x + 0.1, tree.z).x).toBeCloseTo(tree.x + 0.4 + 0.3 * tree.size, 6);
    tree.stage = 'tree';
  });

  test('take effect at once when they are added, removed or moved, whatever their size', () => {
    const isFree = (x: number, z: number) => {
      const pos = { x, z };
      resolveObstacles(pos, 0.4, true);
      return pos.x === x && pos.z === z;
    };
    const arePlacesFree = () => [isFree(-60, 0.5), isFree(60, 0.5), isFree(0, 69)];
    const obstacleCount = obstacles.length;
    const cart: CircleCollider = { x: -60, z: 0, radius: 1, canMove: true };
    expect(arePlacesFree()).toEqual([true, true, true]);
    obstacles.push(cart, { x: 0, z: 60, radius: 10 });
    expect(arePlacesFree()).toEqual([false, true, false]);
    cart.x = 60;
    expect(arePlacesFree()).toEqual([true, false, false]);
    obstacles.splice(obstacleCount, 2, { x: -60, z: 0, radius: 1 }, { x: 60, z: 0, radius: 1 });
    expect(arePlacesFree()).toEqual([false, false, true]);
    obstacles.length = obstacleCount;
    expect(arePlacesFree()).toEqual([true, true, true]);
  });
});

describe('the edge of the world', () => {
  const clampPoint = (x: number, z: number) => {
    const pos = { x, z };
    clampWorld(pos);
    return pos;
  };
  const pointAt = (angle: number, distance: number) =>
    [distance * Math.cos(angle), distance * Math.sin(angle)] as const;

  test('stops walkers at the edge, at the waterline and at the end of the pier', () => {
    expect(clampPoint(100, 0)).toEqual({ x: 72, z: 0 });
    const [seaX, seaZ] = pointAt(SEA.centerAngle, 70);
    const beach = clampPoint(seaX, seaZ);
    expect(Math.hypot(beach.x, beach.z)).toBeCloseTo(coastAt(seaX, seaZ) - 1.3, 6);
    const end = clampPoint(...pointAt(SEA.pierAngle, 71.5));
    expect(Math.hypot(end.x, end.z)).toBeCloseTo(70, 6);
    expect(onPier(end.x, end.z)).toBe(true);
  });

  test('lets walkers go along it without jumps, and never onto the water', () => {
    let last = clampPoint(...pointAt(SEA.centerAngle + 0.9, 72));
    for (let angle = SEA.centerAngle + 0.9; angle > SEA.centerAngle + 0.3; angle -= 0.002) {
      const pos = clampPoint(...pointAt(angle, 72));
      expect(Math.hypot(pos.x - last.x, pos.z - last.z)).toBeLessThan(0.6);
      expect(heightAt(pos.x, pos.z)).toBeGreaterThan(-0.3);
      last = pos;
    }
  });

  test("doesn't push walkers at the waterline onto the pier, or off it", () => {
    const pos = clampPoint(...pointAt(SEA.pierAngle + 0.08, 66));
    for (let step = 0; step < 300; step++) {
      const { x, z } = pos;
      const distance = Math.hypot(x, z);
      // along the waterline, and always a little towards the sea
      setFields(
        pos,
        clampPoint(x + (0.04 * z + 0.02 * x) / distance, z + (0.02 * z - 0.04 * x) / distance),
      );
      expect(Math.hypot(pos.x - x, pos.z - z)).toBeLessThan(0.5);
      expect(heightAt(pos.x, pos.z) > -0.3 || onPier(pos.x, pos.z)).toBe(true);
    }
  });

  test('the ground is flat where players can walk, and lower under the sea', () => {
    expect(heightAt(60, 20)).toBe(0);
    expect(heightAt(...pointAt(SEA.centerAngle, 75.9))).toBeCloseTo(-2.4, 6);
  });
});

describe('land', () => {
  test('belongs to the cell that it lies in', () => {
    expect([12, -12, -12.01, 0].map((x) => cellOf(x, 0))).toEqual(['1,0', '0,0', '-1,0', '0,0']);
    expect(rectOwned(-11.4, 11.4, -11.4, 11.4)).toBe(true);
    expect(rectOwned(-11.4, 11.6, -11.4, 11.4)).toBe(false);
  });

  test('can be bought next to the farm, each time at a higher price and level', () => {
    const forSale = () => ['1,0', '-1,0', '0,-1', '1,-1', '-1,-1', '0,1'].filter(buyable);
    expect(forSale()).toEqual(['1,0', '-1,0', '0,-1']);
    const restore = playerLevel.replace(() => 11);
    expect(landSignSub()).toBe('10.000 moedas · clique para comprar');
    setOwnedLand('1,0');
    expect(forSale()).toEqual(['-1,0', '0,-1', '1,-1']);
    expect(landSignSub()).toBe('Libera no nível 16 · 18.000 moedas');
    restore();
  });
});

describe('the fence', () => {
  const roundPositions = (list: { x: number; z: number }[]) =>
    list.map(({ x, z }) => `${Math.round(x * 10) / 10} ${Math.round(z * 10) / 10}`);
  const signs = () => spots.filter((s) => s.id.startsWith('terreno:'));

  test('has four gates and three sale signs on a new farm', () => {
    expect(roundPositions(gates)).toEqual(['12 0', '-12 0', '0 12', '0 -12']);
    expect(roundPositions(signs())).toEqual(['14.4 3.4', '-14.4 3.4', '3.4 -14.4']);
    expect(signs()[0]).toMatchObject({
      label: 'Terreno leste à venda',
      radius: 1.1,
      directionFromFarm: [1, -0],
    });
    expect(fenceObs.length).toBe(8);
  });

  test('surrounds land that was bought', () => {
    setOwnedLand('1,0');
    expect(roundPositions(gates)).toEqual(['-12 0', '0 12', '0 -12', '36 0', '24 12', '24 -12']);
    expect(fenceObs.some((o) => o.x0 < 12 && o.x1 > 12 && o.z1 - o.z0 > 1)).toBe(false);
    expect(signs().map((s) => s.id)).toEqual(['terreno:-1,0', 'terreno:0,-1', 'terreno:1,-1']);
    expect(obstacles.flatMap((o) => o.sign ?? [])).toEqual(['-1,0', '0,-1', '1,-1']);
    setOwnedLand('1,0', '-1,0', '0,-1', '1,-1', '-1,-1');
    expect(signs()).toEqual([]);
  });

  test('can be built by another module', () => {
    let partsAndOpenings = 0;
    const restore = fenceBuild.replace((parts, openings) => {
      partsAndOpenings = parts.length * 10 + openings.length;
      return true;
    });
    buildFence();
    restore();
    expect(partsAndOpenings).toBe(84);
    expect(fenceObs).toEqual([]);
  });

  test('is crossed by walkers only through open gates; otherwise they go round it', () => {
    const nextTurn = (x: number, z: number, goalX: number, goalZ: number) => {
      const next = navTarget({ x, z }, goalX, goalZ, true);
      return [next.x, next.z];
    };
    expect(nextTurn(0, 0, 5, 5)).toEqual([5, 5]);
    expect(nextTurn(2, 8, 30, 0)).toEqual([10.7, 0]);
    expect(nextTurn(12.1, 0.5, 13, 9)).toEqual([13.3, 0]); // not diagonally past the gate's post
    expect(nextTurn(13.3, 0, 30, 0)).toEqual([30, 0]);
    const southGates = gates.filter(({ outwardsZ }) => outwardsZ > 0);
    let restore = fenceWays.replace(() => southGates);
    expect(nextTurn(3, -20, 0, 0)).toEqual([13, -13]);
    expect(nextTurn(13, -13, 0, 0)).toEqual([13, 13]);
    expect(navTarget({ x: 13, z: 13 }, 0, 13.3, true).distanceLeft).toBe(Math.hypot(13, 0.3));
    restore();
    restore = fenceWays.replace(() => []);
    expect(nextTurn(20, 0, 5, 0)).toEqual([5, 0]);
    restore();
  });
});

test("only instances in the camera's view are drawn", () => {
  const [tree] = trees;
  if (!tree) throw new Error('no tree');
  const lookAt = (x: number, z: number) => {
    camera.position.set(x, 12, z + 9.5);
    camera.lookAt(x, 1, z);
    camera.updateMatrixWorld();
    cullInstances(camera);
    const matrices = TI.trunks.instanceMatrix;
    return Array.from({ length: TI.trunks.count }, (_, i) => matrices.getComponent(i, 12)).some(
      (drawn) => Math.abs(drawn - tree.x) < 1e-4,
    );
  };
  expect(lookAt(tree.x, tree.z)).toBe(true);
  expect(TI.trunks.count).toBeLessThan(trees.length / 4);
  expect(TI.stumps.count).toBe(0);
  expect(lookAt(tree.x + 60, tree.z)).toBe(false);
  expect(lookAt(tree.x, tree.z)).toBe(true);
  tree.stage = 'gone';
  setTreeVisual(tree);
  flushTrees();
  expect(lookAt(tree.x, tree.z)).toBe(false);
  tree.stage = 'tree';
  setTreeVisual(tree);
  flushTrees();
});

test('grass comes back when the last building that covered it is gone', () => {
  const grass = makeInst(gBox(1, 1, 1), 0xffffff, 1, false);
  setInst(grass, 0, 5, 0, 5, 1, 1, 1);
  const ground = { x0: 4, x1: 6, z0: 4, z1: 6 };
  const seen = [true, true, false, false].map((on) => {
    coverInst(grass, ground, on);
    finishInst(grass);
    return grass.count;
  });
  expect(seen).toEqual([0, 0, 0, 1]);
  grass.removeFromParent();
  instancedMeshes.delete(grass);
});

test('house and well move with their colliders, spots and doors', () => {
  moveHouse(0, 0, 1);
  expect(START.x).toBeCloseTo(3, 9);
  expect(findSpot('casa')?.x).toBeCloseTo(2.1, 9);
  expect(farmHouse.obs).toMatchObject({ x0: -1.5, x1: 1.5 });
  expect(farmHouse.obs.z1).toBeCloseTo(1.7, 9);
  expect(findSpot('casainfo')?.rect).toMatchObject({ x0: -1.5, x1: 1.5 });
  moveHouse(-7, -7);
  expect(START).toEqual({ x: -7, z: -4 });
  moveWell(5, 5, 2);
  expect(findSpot('poco')).toMatchObject({ x: 5, z: 5 });
  moveWell(3, -6);
});

test('the waves move at most ten times a second', () => {
  const height = () => sea.mesh?.geometry.getAttribute('position').getY(100);
  seaFrame(0.2);
  const before = height();
  game.time += 1;
  seaFrame(0.06);
  expect(height()).toBe(before);
  seaFrame(0.06);
  expect(height()).not.toBe(before);
});

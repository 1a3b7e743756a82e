import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { game } from '../core/game';
import { set } from '../core/set';
import { gBox } from '../core/shapes';
import { camera } from '../core/stage';
import { buildWorld } from './build';
import { clearGround } from './clear-ground';
import { buildFence, fenceBuild } from './fence';
import { fenceWays, gates, navTarget } from './gates';
import { coverInst, finishInst, instancedMeshes, makeInst, setInst } from './instances';
import { buyable, cellOf, landSignSub, owned, playerLevel, rectOwned } from './land';
import { HOUSE, START } from './landmarks';
import { farmHouse, moveHouse, moveWell } from './moving';
import { rocks, setRockVisual } from './rocks';
import { clampWorld, coastAt, heightAt, onPier, SEA } from './sea';
import { cullInstances } from './sight';
import { type Circle, fenceObs, obstacles, pushCircle, pushRect, resolveObstacles } from './solid';
import { spotOf, spots } from './spots';
import { flushTrees, setTreeVisual, TI, treeAt, trees } from './trees';
import { sea, seaFrame } from './water';

const own = (...keys: string[]) => {
  owned.clear();
  for (const key of ['0,0', ...keys]) owned.add(key);
  buildFence();
};

beforeAll(() => buildWorld());
beforeEach(() => own());

describe('the woods that every device shares', () => {
  test('trees', () => {
    expect(trees.length).toBe(539);
    expect(trees.filter((t) => t.reach).length).toBe(302);
    expect(trees.filter((t) => t.pine).length).toBe(243);
    expect(trees.flatMap((t, i) => (t.cleared ? [i] : []))).toEqual([1]);
    expect(trees[0]).toMatchObject({ pine: true, hp: 5, stage: 'tree' });
    expect(trees[0]?.x).toBeCloseTo(0.144, 3);
    expect(trees[0]?.z).toBeCloseTo(3.376, 3);
    expect(trees[0]?.s).toBeCloseTo(0.915, 3);
  });

  test('rocks', () => {
    expect(rocks.length).toBe(95);
    expect(rocks.filter((k) => k.big).length).toBe(28);
  });

  test('cleared ground stays clear, whatever a saved game says', () => {
    const [, overBed, tree] = trees;
    const [rock] = rocks;
    if (!overBed || !tree || !rock) throw new Error('no woods');
    clearGround((at) => at === tree || at === rock);
    for (const one of [overBed, tree]) {
      one.stage = 'tree';
      setTreeVisual(one);
    }
    rock.stage = 'rock';
    setRockVisual(rock);
    expect([overBed.stage, tree.stage, rock.stage]).toEqual(['gone', 'gone', 'gone']);
    expect(treeAt(tree.x, tree.z, 0.5)).toBeNull();
    for (const one of [tree, rock]) delete one.cleared;
    tree.stage = 'tree';
    rock.stage = 'rock';
  });
});

describe('solid things', () => {
  const box = { x0: -1, x1: 1, z0: -0.5, z1: 0.5 };
  test.each([
    ['beside it', { x: 1.2, z: 0 }, { x: 1.4, z: 0 }],
    ['far away', { x: 2, z: 0 }, { x: 2, z: 0 }],
    ['at its middle, by the nearest side', { x: 0, z: 0 }, { x: 0, z: -0.9 }],
  ])('push a body out of a rectangle: %s', (_where, pos, out) => {
    pushRect(pos, 0.4, box);
    expect(pos.x).toBeCloseTo(out.x, 9);
    expect(pos.z).toBeCloseTo(out.z, 9);
  });

  test('push a body out of a circle, but not from its very middle', () => {
    const pos = { x: 0.5, z: 0 };
    pushCircle(pos, 0.4, 0, 0, 1);
    expect(pos).toEqual({ x: 1.4, z: 0 });
    const middle = { x: 0, z: 0 };
    pushCircle(middle, 0.4, 0, 0, 1);
    expect(middle).toEqual({ x: 0, z: 0 });
  });

  test('nobody walks through fence, house, tree or stump', () => {
    const tree = trees[0];
    if (!tree) throw new Error('no tree');
    const pushed = (x: number, z: number, skipFence?: boolean) => {
      const pos = { x, z };
      resolveObstacles(pos, 0.4, skipFence);
      return pos;
    };
    expect(pushed(11.9, 5).x).toBeCloseTo(11.48, 6);
    expect(pushed(11.9, 5, true).x).toBe(11.9);
    expect(pushed(12, 0).x).toBe(12);
    expect(pushed(HOUSE.x, HOUSE.z - 1.4).z).toBeCloseTo(farmHouse.obs.z0 - 0.4, 6);
    expect(pushed(tree.x + 0.1, tree.z).x).toBeCloseTo(tree.x + 0.52 + 0.32 * tree.s, 6);
    tree.stage = 'stump';
    expect(pushed(tree.x + 0.1, tree.z).x).toBeCloseTo(tree.x + 0.4 + 0.3 * tree.s, 6);
    tree.stage = 'tree';
  });

  test('walkers know at once what comes, goes and moves, however large', () => {
    const free = (x: number, z: number) => {
      const pos = { x, z };
      resolveObstacles(pos, 0.4, true);
      return pos.x === x && pos.z === z;
    };
    const places = () => [free(-60, 0.5), free(60, 0.5), free(0, 69)];
    const many = obstacles.length;
    const cart: Circle = { x: -60, z: 0, r: 1, moves: true };
    expect(places()).toEqual([true, true, true]);
    obstacles.push(cart, { x: 0, z: 60, r: 10 });
    expect(places()).toEqual([false, true, false]);
    cart.x = 60;
    expect(places()).toEqual([true, false, false]);
    obstacles.splice(many, 2, { x: -60, z: 0, r: 1 }, { x: 60, z: 0, r: 1 });
    expect(places()).toEqual([false, false, true]);
    obstacles.length = many;
    expect(places()).toEqual([true, true, true]);
  });
});

describe('the rim of the world', () => {
  const kept = (x: number, z: number) => {
    const pos = { x, z };
    clampWorld(pos);
    return pos;
  };
  const out = (a: number, d: number) => [d * Math.cos(a), d * Math.sin(a)] as const;

  test('stops walkers at the rim, at the waterline and at the end of the pier', () => {
    expect(kept(100, 0)).toEqual({ x: 72, z: 0 });
    const [sx, sz] = out(SEA.a, 70);
    const beach = kept(sx, sz);
    expect(Math.hypot(beach.x, beach.z)).toBeCloseTo(coastAt(sx, sz) - 1.3, 6);
    const end = kept(...out(SEA.pierA, 71.5));
    expect(Math.hypot(end.x, end.z)).toBeCloseTo(70, 6);
    expect(onPier(end.x, end.z)).toBe(true);
  });

  test('walking along it never makes a jump, nor leads over the water', () => {
    let last = kept(...out(SEA.a + 0.9, 72));
    for (let a = SEA.a + 0.9; a > SEA.a + 0.3; a -= 0.002) {
      const pos = kept(...out(a, 72));
      expect(Math.hypot(pos.x - last.x, pos.z - last.z)).toBeLessThan(0.6);
      expect(heightAt(pos.x, pos.z)).toBeGreaterThan(-0.3);
      last = pos;
    }
  });

  test('nobody who walks along the water is thrown onto the pier, or falls off it', () => {
    const pos = kept(...out(SEA.pierA + 0.08, 66));
    for (let n = 0; n < 300; n++) {
      const { x, z } = pos;
      const d = Math.hypot(x, z);
      // along the waterline, and always a little towards the sea
      set(pos, kept(x + (0.04 * z + 0.02 * x) / d, z + (0.02 * z - 0.04 * x) / d));
      expect(Math.hypot(pos.x - x, pos.z - z)).toBeLessThan(0.5);
      expect(heightAt(pos.x, pos.z) > -0.3 || onPier(pos.x, pos.z)).toBe(true);
    }
  });

  test('the ground is flat where one walks and deep under the sea', () => {
    expect(heightAt(60, 20)).toBe(0);
    expect(heightAt(...out(SEA.a, 75.9))).toBeCloseTo(-2.4, 6);
  });
});

describe('land', () => {
  test('belongs to the cell that it lies in', () => {
    expect([12, -12, -12.01, 0].map((x) => cellOf(x, 0))).toEqual(['1,0', '0,0', '-1,0', '0,0']);
    expect(rectOwned(-11.4, 11.4, -11.4, 11.4)).toBe(true);
    expect(rectOwned(-11.4, 11.6, -11.4, 11.4)).toBe(false);
  });

  test('can be bought side by side with the farm, at the price and level of the next', () => {
    const forSale = () => ['1,0', '-1,0', '0,-1', '1,-1', '-1,-1', '0,1'].filter(buyable);
    expect(forSale()).toEqual(['1,0', '-1,0', '0,-1']);
    const back = playerLevel.replace(() => 11);
    expect(landSignSub()).toBe('10.000 moedas · clique para comprar');
    own('1,0');
    expect(forSale()).toEqual(['-1,0', '0,-1', '1,-1']);
    expect(landSignSub()).toBe('Libera no nível 16 · 18.000 moedas');
    back();
  });
});

describe('the fence', () => {
  const at = (list: { x: number; z: number }[]) =>
    list.map(({ x, z }) => `${Math.round(x * 10) / 10} ${Math.round(z * 10) / 10}`);
  const signs = () => spots.filter((s) => s.id.startsWith('terreno:'));

  test('of the first farm has four gates and three signs', () => {
    expect(at(gates)).toEqual(['12 0', '-12 0', '0 12', '0 -12']);
    expect(at(signs())).toEqual(['14.4 3.4', '-14.4 3.4', '3.4 -14.4']);
    expect(signs()[0]).toMatchObject({ label: 'Terreno leste à venda', r: 1.1, out: [1, -0] });
    expect(fenceObs.length).toBe(8);
  });

  test('goes round bought land', () => {
    own('1,0');
    expect(at(gates)).toEqual(['-12 0', '0 12', '0 -12', '36 0', '24 12', '24 -12']);
    expect(fenceObs.some((o) => o.x0 < 12 && o.x1 > 12 && o.z1 - o.z0 > 1)).toBe(false);
    expect(signs().map((s) => s.id)).toEqual(['terreno:-1,0', 'terreno:0,-1', 'terreno:1,-1']);
    expect(obstacles.flatMap((o) => o.sign ?? [])).toEqual(['-1,0', '0,-1', '1,-1']);
    own('1,0', '-1,0', '0,-1', '1,-1', '-1,-1');
    expect(signs()).toEqual([]);
  });

  test('is left to whoever builds a better one', () => {
    let got = 0;
    const back = fenceBuild.replace((parts, openings) => {
      got = parts.length * 10 + openings.length;
      return true;
    });
    buildFence();
    back();
    expect(got).toBe(84);
    expect(fenceObs).toEqual([]);
  });

  test('is crossed through the gates, and walked round where none is open', () => {
    const turn = (x: number, z: number, gx: number, gz: number) => {
      const next = navTarget({ x, z }, gx, gz, true);
      return [next.x, next.z];
    };
    expect(turn(0, 0, 5, 5)).toEqual([5, 5]);
    expect(turn(2, 8, 30, 0)).toEqual([10.7, 0]);
    expect(turn(12.1, 0.5, 13, 9)).toEqual([13.3, 0]); // not along its post
    expect(turn(13.3, 0, 30, 0)).toEqual([30, 0]);
    const south = gates.filter(({ nz }) => nz > 0);
    let back = fenceWays.replace(() => south);
    expect(turn(3, -20, 0, 0)).toEqual([13, -13]);
    expect(turn(13, -13, 0, 0)).toEqual([13, 13]);
    expect(navTarget({ x: 13, z: 13 }, 0, 13.3, true).left).toBe(Math.hypot(13, 0.3));
    back();
    back = fenceWays.replace(() => []);
    expect(turn(20, 0, 5, 0)).toEqual([5, 0]);
    back();
  });
});

test('only what is in the picture is drawn', () => {
  const [tree] = trees;
  if (!tree) throw new Error('no tree');
  const lookAt = (x: number, z: number) => {
    camera.position.set(x, 12, z + 9.5);
    camera.lookAt(x, 1, z);
    camera.updateMatrixWorld();
    cullInstances(camera);
    const at = TI.trunks.instanceMatrix;
    return Array.from({ length: TI.trunks.count }, (_, i) => at.getComponent(i, 12)).some(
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

test('grass comes back when the last thing that stood on it is gone', () => {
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

test('house and well take all that is theirs with them', () => {
  moveHouse(0, 0, 1);
  expect(START.x).toBeCloseTo(3, 9);
  expect(spotOf('casa')?.x).toBeCloseTo(2.1, 9);
  expect(farmHouse.obs).toMatchObject({ x0: -1.5, x1: 1.5 });
  expect(farmHouse.obs.z1).toBeCloseTo(1.7, 9);
  expect(spotOf('casainfo')?.rect).toMatchObject({ x0: -1.5, x1: 1.5 });
  moveHouse(-7, -7);
  expect(START).toEqual({ x: -7, z: -4 });
  moveWell(5, 5, 2);
  expect(spotOf('poco')).toMatchObject({ x: 5, z: 5 });
  moveWell(3, -6);
});

test('the waves move ten times a second at most', () => {
  const height = () => sea.mesh?.geometry.getAttribute('position').getY(100);
  seaFrame(0.2);
  const before = height();
  game.time += 1;
  seaFrame(0.06);
  expect(height()).toBe(before);
  seaFrame(0.06);
  expect(height()).not.toBe(before);
});

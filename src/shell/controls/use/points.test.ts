import { beforeEach, expect, test } from 'vitest';
import { HOUSE, houseSize } from '../../../engine/world/landmarks';
import { moveHouse } from '../../../engine/world/moving';
import '../../../farm/building/pen';
import { fenceObs } from '../../../engine/world/solid';
import { type Spot, spotOf, spots } from '../../../engine/world/spots';
import { clearTiles, makeTile, setSoil, tileIJ } from '../../../farm/beds';
import { type Building, buildings } from '../../../farm/buildings';
import { housePlace } from '../../../farm/interior/room';
import { inside, player } from '../../../farm/player';
import { SPOT_KINDS, usoNaMarca } from '../../../farm/use';
import { usoFrame } from './points';

SPOT_KINDS.colmeia = { use: () => {}, half: 0.65 };

const spot = (id: string, x: number, z: number, more: Partial<Spot> = {}): Spot => {
  const made = { id, x, z, r: 1.5, label: id, sub: '', ...more };
  spots.push(made);
  return made;
};
const building = (id: number, more: Partial<Building> = {}) =>
  buildings.push({
    id,
    type: 'colmeia',
    x: 20,
    z: 20,
    rot: 0,
    fed: false,
    fedT: 0,
    lvl: 0,
    obs: [],
    ...more,
  });
const till = (x: number, z: number) => {
  const { i, j } = tileIJ(x, z);
  setSoil(makeTile(i, j), true);
};
const block = (x: number, z: number) =>
  fenceObs.push({ rect: true, x0: x - 0.1, x1: x + 0.1, z0: z - 0.1, z1: z + 0.1 });

/** Where the point lies, from the thing's middle. */
function side({ u }: Spot, x = 20, z = 20) {
  return u && [u.x - x, u.z - z].map((d) => Number(d.toFixed(2)));
}

beforeEach(() => {
  spots.length = buildings.length = fenceObs.length = 0;
  clearTiles();
  inside.place = null;
  player.pos.set(20, 0, 24);
  usoFrame(2); // the next look at everything is a second away
});

test('a point lies on the first side where one can stand and nothing grows', () => {
  const hive = spot('colmeia:7', 20, 20);
  usoFrame(0);
  expect(hive.u).toBeUndefined(); // not built yet
  building(7);
  usoFrame(0);
  expect(side(hive)).toEqual([0, 1.45]);
  const record = hive.u;

  const look = () => {
    usoFrame(1.01);
    return side(hive);
  };
  block(20, 21.45);
  expect(look()).toEqual([1.45, 0]);
  till(21.45, 20);
  expect(look()).toEqual([-1.45, 0]);
  till(18.55, 20);
  expect(look()).toEqual([0, -1.45]);
  till(20, 18.55);
  expect(look()).toEqual([1.45, 0]); // beds all around: the first that is free
  for (const [x, z] of [
    [21.45, 20],
    [18.55, 20],
    [20, 18.55],
  ] as const)
    block(x, z);
  expect(look()).toEqual([0, 1.45]);
  expect(hive.u).toBe(record); // whoever holds it sees it move

  fenceObs.length = 0;
  player.pos.x = 39;
  clearTiles();
  block(20, 21.45);
  expect(look()).toEqual([0, 1.45]); // too far to follow
  player.pos.x = 20;
  inside.place = housePlace;
  expect(look()).toEqual([0, 1.45]);
});

test('troughs are fed over the fence, signs from the farm, doors from before them', () => {
  building(3, { type: 'galinheiro', rot: 1, feeder: { x: 21, z: 20 } });
  const trough = spot('cocho:3', 21, 20);
  const sign = spot('terreno:1,0', 5, 5, { out: [-1, 0] });
  const old = spot('terreno:0,1', 5, 5);
  const stall = spot('barraca', 0, 20);
  const door = spot('casa', 0, 0);
  usoFrame(0);
  expect(side(trough, 21, 20)).toEqual([1.55, 0]);
  expect(trough.u).toMatchObject({ fx: 21, fz: 20 });
  expect(side(sign, 5, 5)).toEqual([-1.1, 0]);
  expect([old.u, stall.u]).toEqual([null, null]);

  const { x, z, rot } = HOUSE;
  moveHouse(10, 10, 1);
  expect(door.u?.x).toBeGreaterThan(10 + houseSize.d / 2); // at once, with the house
  player.pos.set((door.u?.x ?? 0) + 1.05, 0, 10);
  expect(usoNaMarca('casa')).toBe(true);
  player.pos.x += 0.8;
  expect([usoNaMarca('casa'), usoNaMarca('barraca')]).toEqual([false, true]);
  moveHouse(x, z, rot);
  expect(spotOf('casa')).toBe(door);
});

/*
 * Checks where use points end up, by filling the shared lists of spots, buildings, fences and
 * tiles and then calling `usoFrame` by hand instead of running the game. A call with 0 seconds
 * places only points that are still undefined, while a longer one also renews existing points near
 * the player. The lists, the player and the house are module state, so each test starts from a
 * reset and the house is put back at the end.
 */
import { beforeEach, expect, test } from 'vitest';
import { moveHouse } from '../../../engine/world/house-and-well';
import { HOUSE, houseSize } from '../../../engine/world/landmarks';
import '../../../farm/building/pen';
import { fenceObs } from '../../../engine/world/colliders';
import { findSpot, type Spot, spots } from '../../../engine/world/spots';
import { clearTiles, makeTile, setSoil, tileIJ } from '../../../farm/beds';
import { type Building, buildings } from '../../../farm/buildings';
import { housePlace } from '../../../farm/interior/room';
import { inside, player } from '../../../farm/player';
import { SPOT_KINDS, usoNaMarca } from '../../../farm/use';
import { usoFrame } from './points';

SPOT_KINDS.colmeia = { use: () => {}, halfWidth: 0.65 };

const addSpot = (id: string, x: number, z: number, overrides: Partial<Spot> = {}): Spot => {
  const newSpot = { id, x, z, radius: 1.5, label: id, hint: '', ...overrides };
  spots.push(newSpot);
  return newSpot;
};
const addTestBuilding = (id: number, overrides: Partial<Building> = {}) =>
  buildings.push({
    id,
    type: 'colmeia',
    x: 20,
    z: 20,
    quarterTurns: 0,
    fed: false,
    fedT: 0,
    lvl: 0,
    obs: [],
    ...overrides,
  });
const tillAt = (x: number, z: number) => {
  const { i, j } = tileIJ(x, z);
  setSoil(makeTile(i, j), true);
};
const blockAt = (x: number, z: number) =>
  fenceObs.push({ rect: true, x0: x - 0.1, x1: x + 0.1, z0: z - 0.1, z1: z + 0.1 });

/** Returns the use point's position relative to the thing's centre. */
function relativeUsePoint({ usePoint }: Spot, x = 20, z = 20) {
  // Rounding hides floating-point error, as 21.45 - 20 isn't exactly 1.45. A missing use point is
  // passed through as null or undefined.
  return usePoint && [usePoint.x - x, usePoint.z - z].map((d) => Number(d.toFixed(2)));
}

// The lists must be empty before `usoFrame` runs: the number of due updates is capped at the
// number of spots, so it drops to 0 and no remainder leaks into the next test.
beforeEach(() => {
  spots.length = buildings.length = fenceObs.length = 0;
  clearTiles();
  inside.place = null;
  player.pos.set(20, 0, 24);
  usoFrame(2); // updates all use points, so that the next update is a second away
});

test('a use point is on the first side where there is room and nothing is tilled', () => {
  const hive = addSpot('colmeia:7', 20, 20);
  usoFrame(0);
  expect(hive.usePoint).toBeUndefined(); // not built yet
  addTestBuilding(7);
  usoFrame(0);
  expect(relativeUsePoint(hive)).toEqual([0, 1.45]);
  const firstRecord = hive.usePoint;

  // With a single spot, 1.01 seconds make exactly one update due.
  const updateAndLocate = () => {
    usoFrame(1.01);
    return relativeUsePoint(hive);
  };
  // Sides are tried in the order +z, +x, -x, -z, so blocking the front moves the point to +x.
  blockAt(20, 21.45);
  expect(updateAndLocate()).toEqual([1.45, 0]);
  tillAt(21.45, 20);
  expect(updateAndLocate()).toEqual([-1.45, 0]);
  tillAt(18.55, 20);
  expect(updateAndLocate()).toEqual([0, -1.45]);
  tillAt(20, 18.55);
  expect(updateAndLocate()).toEqual([1.45, 0]); // all sides are tilled: the first one with room is used
  // With no side free, the first candidate is used although it is blocked.
  for (const [x, z] of [
    [21.45, 20],
    [18.55, 20],
    [20, 18.55],
  ] as const)
    blockAt(x, z);
  expect(updateAndLocate()).toEqual([0, 1.45]);
  expect(hive.usePoint).toBe(firstRecord); // the same record is changed, so that references to it stay valid

  fenceObs.length = 0;
  // The hive is now 19 metres away along x, beyond the limit of 18. An update would have moved the
  // point to +x, because the front is blocked again.
  player.pos.x = 39;
  clearTiles();
  blockAt(20, 21.45);
  expect(updateAndLocate()).toEqual([0, 1.45]); // too far from the player to be updated
  player.pos.x = 20;
  inside.place = housePlace;
  expect(updateAndLocate()).toEqual([0, 1.45]);
});

test('the use points of troughs, sale signs and doors are where the player can use them', () => {
  addTestBuilding(3, { type: 'galinheiro', quarterTurns: 1, troughPosition: { x: 21, z: 20 } });
  const trough = addSpot('cocho:3', 21, 20);
  const sign = addSpot('terreno:1,0', 5, 5, { directionFromFarm: [-1, 0] });
  const signWithoutDirection = addSpot('terreno:0,1', 5, 5);
  const stall = addSpot('barraca', 0, 20);
  const door = addSpot('casa', 0, 0);
  usoFrame(0);
  // The pen's quarter turn makes +x its front, and the distance is measured from the trough, not
  // from the pen's centre.
  expect(relativeUsePoint(trough, 21, 20)).toEqual([1.55, 0]);
  expect(trough.usePoint).toMatchObject({ faceX: 21, faceZ: 20 });
  expect(relativeUsePoint(sign, 5, 5)).toEqual([-1.1, 0]);
  // Null means that the spot never needs a use point, whereas undefined would be tried again every
  // frame.
  expect([signWithoutDirection.usePoint, stall.usePoint]).toEqual([null, null]);

  const { x, z, quarterTurns } = HOUSE;
  moveHouse(10, 10, 1);
  expect(door.usePoint?.x).toBeGreaterThan(10 + houseSize.depth / 2); // moved at once, together with the house
  player.pos.set((door.usePoint?.x ?? 0) + 1.05, 0, 10);
  expect(usoNaMarca('casa')).toBe(true);
  player.pos.x += 0.8;
  // The stall has no use point, so it counts as usable even from this far away.
  expect([usoNaMarca('casa'), usoNaMarca('barraca')]).toEqual([false, true]);
  moveHouse(x, z, quarterTurns);
  expect(findSpot('casa')).toBe(door);
});

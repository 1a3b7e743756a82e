import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { setFields } from '../../../engine/core/set';
import { MILLSTONE } from '../../../engine/models/barn';
import { give } from '../../../farm/bag';
import { addBuilding, clearBuildings } from '../../../farm/building/building';
import type { Building } from '../../../farm/buildings';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { doorSpot } from '../../../farm/workers/worker';
import '../../../production/stations/buildings';
import { stationFrame } from '../../../production/stations/attendants';
import { stationStart, stationTake } from '../../../production/stations/station';
import './resting';

/** Times of day, in seconds since the morning. */
const MORNING = 100;
const EVENING = 480;

let barn: Building;
beforeAll(() => void toast.replace(() => {}));
beforeEach(() => {
  setFields(game, { state: 'playing', timeOfDay: MORNING });
  player.pos.set(30, 0, 30);
  barn = addBuilding('celeiro', 0, 0, 1);
  give('milho', 10);
});
afterEach(clearBuildings);

const getMiller = () => barn.attendant?.rig.root ?? expect.fail('the barn has no miller');
/** Returns the miller's distance from the millstone, in metres. */
const distanceToMillstone = () =>
  Math.hypot(
    getMiller().position.x - MILLSTONE.centerX,
    getMiller().position.z - MILLSTONE.centerZ,
  );
const isOnStool = () => {
  const { x, z } = getMiller().position;
  return Math.hypot(x + 1.55, z - 1.2) < 0.1;
};

/** Runs the station for some seconds. Returns the miller's smallest distance from the middle of the millstone. */
function runStation(seconds: number): number {
  let nearest = 99;
  for (let t = 0; t < seconds; t += 0.05) {
    game.time += 0.05;
    stationFrame(0.05);
    nearest = Math.min(nearest, distanceToMillstone());
  }
  return nearest;
}

test('the miller works on an order, waits beside the finished goods, and sits down again', () => {
  runStation(1);
  expect([getMiller().visible, isOnStool()]).toEqual([true, true]);
  stationStart({ id: barn.id, k: 'milho', n: 2 });
  expect(runStation(12)).toBeGreaterThan(0.85);
  expect(distanceToMillstone()).toBeCloseTo(MILLSTONE.pathRadius, 1);
  expect(runStation(12)).toBeGreaterThan(0.85); // the miller never walks through the millstone
  expect([barn.job?.done, getMiller().position.z > 1.4]).toEqual([true, true]);
  stationTake({ id: barn.id });
  runStation(6);
  expect([getMiller().visible, isOnStool()]).toEqual([true, true]);
});

test('the miller sleeps in the workers’ house, and an order brings him back at once', () => {
  const house = addBuilding('casa_trab', 9, 6, 0, { lvl: 1 });
  runStation(1);
  game.timeOfDay = EVENING;
  runStation(3);
  const { x, z } = doorSpot(house);
  const distanceToHouse = () => {
    const millerPos = getMiller().getWorldPosition(player.pos.clone());
    return Math.hypot(millerPos.x - x, millerPos.z - z);
  };
  const previousDistance = distanceToHouse();
  runStation(2);
  expect([getMiller().visible, distanceToHouse() < previousDistance - 1]).toEqual([true, true]);
  runStation(15);
  expect(getMiller().visible).toBe(false);
  stationStart({ id: barn.id, k: 'milho', n: 1 });
  runStation(0.1);
  expect([getMiller().visible, distanceToMillstone() < 1.1]).toEqual([true, true]);
  runStation(20);
  expect(getMiller().visible).toBe(true); // the miller stays while the player hasn't taken the feed
  stationTake({ id: barn.id });
  runStation(25);
  expect(getMiller().visible).toBe(false);
  game.timeOfDay = MORNING;
  runStation(25);
  expect([getMiller().visible, isOnStool()]).toEqual([true, true]);
});

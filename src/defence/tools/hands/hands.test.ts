import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { set } from '../../../engine/core/set';
import { MILLSTONE } from '../../../engine/models/barn';
import { give } from '../../../farm/bag';
import { addBuilding, clearBuildings } from '../../../farm/building/building';
import type { Building } from '../../../farm/buildings';
import { toast } from '../../../farm/page';
import { player } from '../../../farm/player';
import { doorSpot } from '../../../farm/workers/worker';
import '../../../production/stations/buildings';
import { stationFrame } from '../../../production/stations/frame';
import { stationStart, stationTake } from '../../../production/stations/station';
import './hands';

/** Seconds into the day. */
const MORNING = 100;
const EVENING = 480;

let barn: Building;
beforeAll(() => void toast.replace(() => {}));
beforeEach(() => {
  set(game, { state: 'playing', t: MORNING });
  player.pos.set(30, 0, 30);
  barn = addBuilding('celeiro', 0, 0, 1);
  give('milho', 10);
});
afterEach(clearBuildings);

const miller = () => barn.npc?.r.root ?? expect.fail('nobody is there');
/** Where he is, seen from the millstone. */
const fromStone = () =>
  Math.hypot(miller().position.x - MILLSTONE.cx, miller().position.z - MILLSTONE.cz);
const seat = () => {
  const { x, z } = miller().position;
  return Math.hypot(x + 1.55, z - 1.2) < 0.1;
};

/** Lets time pass; how near he came to the middle of the stone. */
function pass(seconds: number): number {
  let nearest = 99;
  for (let t = 0; t < seconds; t += 0.05) {
    game.time += 0.05;
    stationFrame(0.05);
    nearest = Math.min(nearest, fromStone());
  }
  return nearest;
}

test('the miller leaves his stool for an order, waits with it, and sits down again', () => {
  pass(1);
  expect([miller().visible, seat()]).toEqual([true, true]);
  stationStart({ id: barn.id, k: 'milho', n: 2 });
  expect(pass(12)).toBeGreaterThan(0.85);
  expect(fromStone()).toBeCloseTo(MILLSTONE.R, 1);
  expect(pass(12)).toBeGreaterThan(0.85); // never through the stone
  expect([barn.job?.done, miller().position.z > 1.4]).toEqual([true, true]);
  stationTake({ id: barn.id });
  pass(6);
  expect([miller().visible, seat()]).toEqual([true, true]);
});

test('he sleeps in the workers’ house, and work brings him back at once', () => {
  const house = addBuilding('casa_trab', 9, 6, 0, { lvl: 1 });
  pass(1);
  game.t = EVENING;
  pass(3);
  const { x, z } = doorSpot(house);
  const away = () => {
    const at = miller().getWorldPosition(player.pos.clone());
    return Math.hypot(at.x - x, at.z - z);
  };
  const before = away();
  pass(2);
  expect([miller().visible, away() < before - 1]).toEqual([true, true]);
  pass(15);
  expect(miller().visible).toBe(false);
  stationStart({ id: barn.id, k: 'milho', n: 1 });
  pass(0.1);
  expect([miller().visible, fromStone() < 1.1]).toEqual([true, true]);
  pass(20);
  expect(miller().visible).toBe(true); // the feed waits for the player, and so does he
  stationTake({ id: barn.id });
  pass(25);
  expect(miller().visible).toBe(false);
  game.t = MORNING;
  pass(25);
  expect([miller().visible, seat()]).toEqual([true, true]);
});

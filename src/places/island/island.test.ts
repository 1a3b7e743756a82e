/*
 * Tests the island through the functions that the game itself calls: repair stages, the boat
 * trips, the way out of the cove, and the net with its catch. The tests share the module state of
 * game, player and areas, so the player is taken back to the farm before each one. Boat trips take
 * time and are awaited; the net and the catch are advanced by hand with frame times.
 */
import { Group } from 'three';
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { movePlayerTo } from '../../farm/doors';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { entrarCais } from '../cove/cove';
import { boatTrip } from '../crossing/crossing';
import { AREA, AREAS, areaToWorld } from '../inner/areas';
import { currentAreaIndex, exitBlock } from '../inner/walk';
import { contentsOfArea, preloadArea } from '../inner/world';
import { campEvento } from '../story/mission';
import { ilhaRede, ilhaRedeFrame } from './cast-net';
import { ilhaPescado, ilhaPescFrame } from './catch';
import { ILHA_PIER_ROOM, ilhaObra, obra } from './island';

beforeAll(() => preloadArea(AREA.cais));

const FARM_DOOR = { x: -30, z: 40 };

// Leaving the place comes first, so that the position set here is the last one and cannot be
// overwritten by the move.
beforeEach(() => {
  if (inside.place) movePlayerTo(null);
  game.state = 'playing';
  player.pos.set(FARM_DOOR.x, 0, FARM_DOOR.z);
});

/**
 * Must be awaited, and only after a trip has begun: before that, `travel` is already false and the
 * check passes at once.
 */
const waitForLanding = () => expect.poll(() => boatTrip.travel).toBe(false);

test('each repair stage shows its own models, and the player can walk on the pier once it is rebuilt', () => {
  const ruin = new Group();
  const pier = new Group();
  const stove = { ...areaToWorld(AREA.ilha, 3, 3), radius: 0.8 };
  obra.groups.push(
    { group: ruin, shownFromRepair: 0, hiddenFromRepair: 3 },
    { group: pier, shownFromRepair: 3, hiddenFromRepair: 99 },
  );
  obra.obs.push({ obstacle: stove, shownFromRepair: 4 });
  // Counts entries instead of asking whether there is one, so a duplicate would show up as 2 when
  // stage 5 is set twice in a row.
  const readState = () => [
    ruin.visible,
    pier.visible,
    AREAS[AREA.ilha]?.rooms.filter((room) => room === ILHA_PIER_ROOM).length,
    contentsOfArea(AREA.ilha).obs.filter((obstacle) => obstacle === stove).length,
  ];
  // Covers rounding down (2.9 gives 2), the upper limit (7 gives 5), a repeated stage, and NaN,
  // which counts as 0 and takes the pier and the stove away again.
  for (const [repairCount, stage, ...expected] of [
    [2.9, 2, true, false, 0, 0],
    [3, 3, false, true, 1, 0],
    [7, 5, false, true, 1, 1],
    [5, 5, false, true, 1, 1],
    [Number.NaN, 0, true, false, 0, 0],
  ] as const) {
    expect([ilhaObra(repairCount), ...readState()]).toEqual([stage, ...expected]);
  }
  // `obra` is shared module state. This empties both lists completely, not just of the two fake
  // models and the stove.
  obra.groups.length = obra.obs.length = 0;
});

test('the player enters the cove by the door, sails to the island, and returns to the door', async () => {
  game.state = 'panel';
  entrarCais();
  expect(currentAreaIndex()).toBe(-1);
  game.state = 'playing';
  entrarCais();
  expect(currentAreaIndex()).toBe(AREA.cais);

  // While the replacement reports this event as handled, using the boat must not start a trip.
  const restoreMission = campEvento.replace((event) => event === 'barco_cais');
  useSpot('ilha_barco');
  expect(boatTrip.travel).toBe(false);
  restoreMission();
  useSpot('ilha_barco');
  useSpot('saida'); // ignored, because the boat trip has begun
  await waitForLanding();
  expect(currentAreaIndex()).toBe(AREA.ilha);

  useSpot('ilha_volta');
  await waitForLanding();
  expect([currentAreaIndex(), player.pos.x, player.pos.z]).toEqual([-1, FARM_DOOR.x, FARM_DOOR.z]);
});

test('walking up the trail leads back to the farm, but not right after arriving', () => {
  entrarCais();
  const walkToDoor = () => {
    setFields(player.pos, areaToWorld(AREA.cais, 0, 9.5));
    inside.place?.keepInside(player.pos, 0.42);
  };
  walkToDoor();
  expect(currentAreaIndex()).toBe(AREA.cais);
  // Ends the waiting time after arrival, so that the same step now leads out.
  exitBlock.until = 0;
  walkToDoor();
  expect([currentAreaIndex(), player.pos.x, player.pos.z]).toEqual([-1, FARM_DOOR.x, FARM_DOOR.z]);
});

test('the net disappears once it is pulled in, and the models of the catch are removed', async () => {
  await preloadArea(AREA.ilha);
  const { group } = contentsOfArea(AREA.ilha);
  const modelCount = group.children.length;
  ilhaRede('agua');
  // New children are appended, so the net and the rope follow the models that were there before.
  const [net, rope] = group.children.slice(modelCount);
  expect([net?.visible, rope?.visible]).toEqual([true, true]);
  ilhaRede('puxando');
  ilhaRedeFrame(0.5);
  expect([net?.visible, rope?.visible]).toEqual([true, false]);
  ilhaRedeFrame(0.4);
  expect(net?.visible).toBe(false);

  ilhaPescado(['caranguejo', 'garoupa', 'sardinha']);
  // The 5 are the hidden net and rope, which stay in the group, plus three animals.
  expect(group.children.length).toBe(modelCount + 5);
  for (let time = 0; time < 6; time += 0.05) ilhaPescFrame(0.05);
  expect(group.children.length).toBe(modelCount + 2);
});

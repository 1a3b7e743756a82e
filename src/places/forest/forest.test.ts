/*
 * Plays through the forest with the real engine, farm and mission modules. The world is built
 * once, while bag, day and mission are reset before each test. The first three tests enter through
 * the spot `porta_velha`, and `walkTo` then places the player and runs one `animate`, so picking
 * and leaving happen as in the game. The last test looks at the farm around the door.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { bag, newBag } from '../../farm/bag';
import { showWay } from '../../farm/building/placing';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { rocksSection, treesSection } from '../../farm/woods';
import { AREA, areaToWorld, originOf } from '../inner/areas';
import { exitBlock } from '../inner/walk';
import { contentsOfArea, preloadArea } from '../inner/world';
import { missaoSet, playerMissions, startMission } from '../story/mission';
import { PORTA } from '../story/old-door';
import '../story/mission-box';
import './area';
import { distanceToPondCentre, MUSHROOMS } from './mushrooms';

// The tests check `inside.place` right after using the door, without waiting, so the area must be
// loaded beforehand.
beforeAll(async () => {
  buildWorld();
  await preloadArea(AREA.bosque);
});
// The new bag also forgets which mushrooms were picked, as that record is in `bag.missao.bs`.
beforeEach(() => {
  setFields(bag, newBag());
  setFields(game, { state: 'playing', day: 5 });
  inside.place = null;
  startMission('bosque', 2);
  if (playerMissions.missao) playerMissions.missao.flags.chave = true;
});

const walkTo = (x: number, z: number) => {
  setFields(player.pos, areaToWorld(AREA.bosque, x, z));
  inside.place?.keepInside(player.pos, 0.42);
  inside.place?.animate?.(0.1);
};
const mushroomCount = () => bag.inv.cogumelo;

test('every mushroom can be reached, and picked once a day', () => {
  useSpot('porta_velha');
  expect([inside.place?.areaIndex, playerMissions.missao?.step]).toEqual([AREA.bosque, 3]);
  // The second attempt on a day must add nothing. The 8 fixed and 18 random mushrooms give 26 on
  // day 5 and 52 after day 6.
  for (const day of [5, 6]) {
    game.day = day;
    for (let attempt = 0; attempt < 2; attempt++) for (const { x, z } of MUSHROOMS) walkTo(x, z);
    expect(mushroomCount()).toBe(26 * (day - 4));
  }
  expect(Math.min(...MUSHROOMS.map(({ x, z }) => distanceToPondCentre(x, z)))).toBeGreaterThan(4.2);
  // The mission's count stays at 6, although 52 mushrooms were picked.
  expect([playerMissions.missao?.step, playerMissions.missao?.n]).toEqual([4, 6]);
});

test('the chest can be used only in the step of the mission that asks for it', () => {
  useSpot('porta_velha');
  const isChestUsable = () => {
    inside.place?.animate?.(0.1);
    return contentsOfArea(AREA.bosque).spots.some(({ id }) => id === 'bau_vovo');
  };
  const chestStates = [isChestUsable()];
  for (const step of [4, 5]) {
    missaoSet(step);
    // Checked twice, so that the second `animate` in the same step must not change the result.
    chestStates.push(isChestUsable(), isChestUsable());
  }
  expect(chestStates).toEqual([false, true, true, false, false]);
});

test('a player who leaves the forest arrives in front of the door, and sees the way to the mission', () => {
  let wayName: string | undefined;
  const restoreWay = showWay.replace((_, name) => {
    wayName = name;
  });
  useSpot('porta_velha');
  missaoSet(5);
  // Forgets ways shown on entry or by `missaoSet`, so that only the one shown on leaving counts.
  wayName = undefined;
  exitBlock.until = 0;
  walkTo(0, 9.5);
  // Restored before the expectations, because one that fails would skip it.
  restoreWay();
  const { x, z } = player.pos;
  expect(inside.place).toBeNull();
  expect([x.toFixed(2), z.toFixed(2), player.yaw, wayName]).toEqual([
    '21.22',
    '-55.94',
    0,
    'Tonico',
  ]);
  expect(originOf(AREA.bosque).x).toBe(960);
});

test('no trees or rocks are near the door, whatever farm is loaded', () => {
  const farm = { isNew: false, savedData: {} };
  for (const section of [treesSection, rocksSection]) section.load(undefined, farm);
  const isNearDoor = (radius: number) => (thing: { x: number; z: number; stage: string }) =>
    thing.stage !== 'gone' && Math.hypot(thing.x - PORTA.x, thing.z - PORTA.z) < radius;
  expect([trees.filter(isNearDoor(9)), rocks.filter(isNearDoor(8))]).toEqual([[], []]);
});

import { afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../../engine/core/game';
import { mulberry32, randomSource } from '../../../engine/core/random';
import { SAVED_SECTIONS } from '../../../engine/core/section';
import { setFields } from '../../../engine/core/set';
import { buildWorld } from '../../../engine/world/build';
import { rocks } from '../../../engine/world/rocks';
import { trees } from '../../../engine/world/trees';
import { addBuilding, clearBuildings } from '../../../farm/building/building';
import '../../../farm/building/fixtures';
import { DAY_LEN } from '../../../farm/clock';
import { dawn } from '../../../farm/dawn';
import { type Slime, spawnSlime } from '../../../farm/haunts/haunt';
import { clearHaunts } from '../../../farm/night';
import { player } from '../../../farm/player';
import { updateWorkers } from '../../../farm/workers/day';
import { clearWorkers, makeWorker } from '../../../farm/workers/worker';
import './watchman';

beforeAll(() => {
  randomSource.next = mulberry32(5);
  buildWorld();
  for (const t of trees) t.stage = 'gone';
  for (const k of rocks) k.stage = 'gone';
});
beforeEach(() => {
  setFields(game, { state: 'playing', day: 3, timeOfDay: DAY_LEN + 10 });
  player.pos.set(60, 0, 0);
  addBuilding('casa_trab', 7, 7, 0, { lvl: 3 });
});
afterEach(() => {
  clearWorkers();
  clearBuildings();
  clearHaunts();
});

function addHaunt(x: number, z: number, hp = 70): Slime {
  return setFields(spawnSlime('grande', { x, z }), { pos: { x, z }, hp });
}

function run(seconds: number) {
  for (let t = 0; t < seconds; t += 1 / 30) {
    game.time += 1 / 30;
    updateWorkers(1 / 30);
  }
}

test('a watchman patrols, and fights haunts that come near the farm until they are defeated', () => {
  const watchman = makeWorker('Zé', 'vigia', true);
  run(3);
  expect([watchman.shortStatus, watchman.isAtHome]).toEqual(['Ronda', false]);
  const distantHaunt = addHaunt(0, -21.5); // 9.5 metres outside the farm's land
  run(2);
  expect(watchman.fightTarget).toBeNull();
  distantHaunt.pos.z = -19;
  run(0.2);
  expect([watchman.fightTarget, watchman.heldTool, watchman.status]).toEqual([
    distantHaunt,
    'espada',
    'Lutando com um corpo-seco',
  ]);
  distantHaunt.pos.z = -4;
  run(20);
  expect(distantHaunt.fadeTime).toBeGreaterThan(0);
});

test('a watchman who faints goes home, stays there until morning, and is well the next night', () => {
  const watchman = makeWorker('Nina', 'vigia', true);
  run(0.1);
  watchman.watchmanHealth = 5;
  addHaunt(watchman.pos.x, watchman.pos.z - 1, 9999);
  run(0.3);
  expect(watchman.hasFainted).toBe(true);
  run(8);
  const savedSection = SAVED_SECTIONS.vigias?.write();
  watchman.hasFainted = false; // loading the farm again must restore this
  SAVED_SECTIONS.vigias?.load(savedSection as never, { isNew: false, savedData: {} });
  run(1);
  expect([
    watchman.isAtHome,
    watchman.isHidden,
    watchman.needsAttention,
    watchman.shortStatus,
  ]).toEqual([true, true, true, 'Desmaiou']);
  dawn();
  setFields(game, { timeOfDay: DAY_LEN + 10 });
  watchman.fedToday = true;
  run(0.2);
  expect([watchman.hasFainted, watchman.watchmanHealth, watchman.isAtHome]).toEqual([
    false,
    100,
    false,
  ]);
});

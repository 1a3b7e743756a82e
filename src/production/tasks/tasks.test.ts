import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { addBuilding, clearBuildings } from '../../farm/building/building';
import { earn, reward } from '../../farm/money';
import { freshProfile, profile } from '../../shell/profile/profile';
import { TAREFAS } from './task-list';
import { tarefaClaim, tarefaDef, tarefaProg, tarefaState } from './tasks';

beforeAll(() => buildWorld());
beforeEach(() => {
  delete profile.task;
  setFields(profile, freshProfile());
  clearBuildings();
  game.coins = 0;
});

const offeredTasks = () => tarefaState().act.map(({ i }) => i);

test('three tasks are on offer; a completed one gives its reward once, and a new task follows at the end', () => {
  expect(offeredTasks()).toEqual([0, 1, 2]);
  tarefaClaim({ k: 0 });
  expect([game.coins, tarefaState().n]).toEqual([0, 0]); // not reached yet
  reward('colheitas', 0, 9);
  tarefaClaim({ k: 0 });
  tarefaClaim({ k: 0 });
  expect([offeredTasks(), game.coins, profile.xp, tarefaState().n]).toEqual([[1, 2, 3], 20, 15, 1]);
});

test('tasks that the farm has already fulfilled are skipped, and counters start when a task is offered', () => {
  addBuilding('espantalho', 4, 4);
  earn(500, 'vendas');
  profile.stats.arvores = 50;
  profile.task = { next: 3, extra: 0, act: [], n: 3 };
  expect(offeredTasks()).toEqual([3, 4, 6]);
  const [treeSlot] = tarefaState().act;
  const def = tarefaDef(3);
  expect(def && treeSlot && tarefaProg(def, treeSlot)).toBe(0);
});

test('after the last task of the table, the repeating tasks follow, with higher goals in each round', () => {
  profile.task = { next: TAREFAS.length, extra: 5, act: [], n: 20 };
  const titles = tarefaState().act.map(({ i }) => tarefaDef(i)?.title);
  expect(titles).toEqual([
    'Ganhe 300 moedas vendendo',
    'Colha 15 plantas',
    'Pegue 8 ovos ou leites',
  ]);
  expect(tarefaDef(tarefaState().act[1]?.i ?? 0)).toMatchObject({ xp: 35, coins: 60 });
});

test.each([
  ['a single task, as in the oldest saved games', { i: 4 }, [4, 5, 6], 4],
  [
    'a task that no longer exists',
    {
      next: 9,
      n: 6,
      act: [
        { i: 8, b: 0 },
        { i: 3, b: 2 },
      ],
    },
    [3, 9, 10],
    6,
  ],
  [
    'repeating tasks with their old numbers',
    { next: 31, n: 28, act: [{ i: 28 }] },
    [10_003, 10_006, 10_007],
    28,
  ],
  ['no list at all', 'abc', [0, 1, 2], 0],
  ['invalid values', { next: 'x', act: [7, null, { i: -3 }], n: {} }, [0, 1, 2], 0],
])('saved tasks are read: %s', (_, saved, expectedTasks, claimedCount) => {
  profile.task = saved as never;
  expect([offeredTasks(), tarefaState().n]).toEqual([expectedTasks, claimedCount]);
});

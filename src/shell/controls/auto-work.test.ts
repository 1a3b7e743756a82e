import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { leaveFarm } from '../../engine/core/timers';
import { rocks } from '../../engine/world/rocks';
import { buildTrees, type Tree, treeRadius, trees } from '../../engine/world/trees';
import { startAct, updateAct } from '../../farm/actions';
import { animals } from '../../farm/animals/animals';
import { bag } from '../../farm/bag';
import { coopSend, multiplayerRole } from '../../farm/deed';
import { inside, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { useAxe } from '../../farm/trees-and-rocks';
import { AUTO_TARGET_KINDS, autoWork } from './auto-work';
import { runNextAction, runWhenPlayerIsFree } from './waiting-actions';

const createTree = (x: number, z: number, overrides: Partial<Tree> = {}): Tree => ({
  x,
  z,
  y: 0,
  size: 1,
  pine: false,
  yaw: 0,
  stage: 'tree',
  timer: 0,
  hp: 2,
  shake: 0,
  reach: true,
  trunkIndex: 0,
  crownIndex: 0,
  ...overrides,
});
const createRock = (x: number) => ({
  x,
  z: 0,
  size: 1,
  yaw: 0,
  stage: 'rock' as const,
  hp: 9,
  timer: 0,
  shake: 0,
  isBig: true,
  instanceIndex: 0,
});

/** Simulates some seconds of automatic work. `press` runs in each step, as if the player pressed something. */
function simulate(seconds: number, press = () => {}) {
  for (let elapsed = 0; elapsed < seconds; elapsed += 0.05) {
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 50);
    press();
    updateAct(0.05);
    runNextAction();
    autoWork(0.05);
  }
}

beforeEach(() => {
  trees.length = rocks.length = animals.length = 0;
  game.state = 'playing';
  inside.place = null;
  setFields(player, { tool: 'machado', act: null, yaw: 0, walkAnimationStrength: 1 });
  player.pos.set(0, 0, 0);
  simulate(1);
  player.walkAnimationStrength = 0;
});
afterAll(() => void vi.restoreAllMocks());

test('beside a tree, the axe strikes automatically until the tree falls, and leaves the stump', () => {
  const targetTree = createTree(1 + treeRadius(createTree(0, 0)), 0);
  trees.push(targetTree);
  buildTrees();
  bag.wood = 0;
  simulate(4);
  expect([targetTree.stage, bag.wood]).toEqual(['stump', 4]);
  expect(player.act).toBeNull();
});

test.each<[what: string, change: () => void]>([
  ['too far away', () => (player.pos.x = -0.4)],
  ['walking past', () => (player.walkAnimationStrength = 1)],
  ['with another tool', () => (player.tool = 'picareta')],
  ['in a panel', () => (game.state = 'panel')],
])('no tree is felled automatically: %s', (_what, setUp) => {
  trees.push(createTree(1.1 + treeRadius(createTree(0, 0)), 0));
  setUp();
  simulate(1);
  expect(player.act).toBeNull();
});

test('after entering a farm, nothing is felled before the player walks', () => {
  leaveFarm();
  trees.push(createTree(1 + treeRadius(createTree(0, 0)), 0));
  simulate(1);
  expect(player.act).toBeNull();
  player.walkAnimationStrength = 1;
  simulate(0.1);
  player.walkAnimationStrength = 0;
  simulate(0.1);
  expect(player.act?.toolKey).toBe('machado');
});

test('a rock is struck before a nearer vein, and a broken tool is tried once a second', () => {
  const struckThings: string[] = [];
  const vein = { x: 0.8, z: 0 };
  AUTO_TARGET_KINDS.push({
    tool: 'picareta',
    things: [vein],
    canBeStruck: () => true,
    radius: () => 0.75,
    strike: () => void struckThings.push('veio'),
  });
  player.tool = 'picareta';
  rocks.push(createRock(-1.8));
  simulate(0.1);
  expect([struckThings, player.act?.toolKey]).toEqual([[], 'picareta']);
  rocks.length = 0;
  player.act = null;
  simulate(0.2);
  expect(struckThings).toEqual(['veio']);
  AUTO_TARGET_KINDS.pop();

  let checkCount = 0;
  const restore = toolReady.replace(() => ++checkCount < 0);
  rocks.push(createRock(-1.8));
  simulate(2.5);
  restore();
  expect(checkCount).toBe(3);
});

test('a guest’s automatic strokes are sent to the host at a limited rate, even with a broken tool', () => {
  const sentActions: unknown[] = [];
  const restoreFunctions = [
    multiplayerRole.replace(() => 'guest'),
    coopSend.replace((action) => sentActions.push(action) > 0),
    toolReady.replace(() => false),
  ];
  trees.push(createTree(0, 9), createTree(1, 0));
  simulate(1.3);
  for (const restoreFunction of restoreFunctions) restoreFunction();
  expect(sentActions).toEqual([
    { a: 'tree', n: 1 },
    { a: 'tree', n: 1 },
    { a: 'tree', n: 1 },
  ]);
});

test('a guest who presses repeatedly beside a tree strikes no faster than the animation', () => {
  /** number of steps until the host answers; 0 if nothing was asked */
  let stepsToAnswer = 0;
  let strokeCount = 0;
  const restoreFunctions = [
    multiplayerRole.replace(() => 'guest'),
    coopSend.replace(() => {
      stepsToAnswer ||= 3;
      return ++strokeCount > 0;
    }),
  ];
  const targetTree = createTree(1, 0);
  trees.push(targetTree);
  simulate(10, () => {
    if (stepsToAnswer && !--stepsToAnswer) startAct('machado');
    runWhenPlayerIsFree(() => void useAxe({ n: 0 }), targetTree);
  });
  for (const restoreFunction of restoreFunctions) restoreFunction();
  expect(strokeCount).toBeLessThan(17); // 0.62 s each
});

import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { leaveFarm } from '../../engine/core/later';
import { set } from '../../engine/core/set';
import { rocks } from '../../engine/world/rocks';
import { buildTrees, type Tree, treeRadius, trees } from '../../engine/world/trees';
import { startAct, updateAct } from '../../farm/actions';
import { animals } from '../../farm/animals/animals';
import { bag } from '../../farm/bag';
import { coopSend, netMode } from '../../farm/deed';
import { inside, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { useAxe } from '../../farm/woodwork';
import { AUTO_WORK, autoWork } from './auto-work';
import { runNextAction, runWhenFree } from './in-turn';

const tree = (x: number, z: number, more: Partial<Tree> = {}): Tree => ({
  x,
  z,
  y: 0,
  s: 1,
  pine: false,
  rot: 0,
  stage: 'tree',
  timer: 0,
  hp: 2,
  shake: 0,
  reach: true,
  ti: 0,
  pi: 0,
  ...more,
});
const rock = (x: number) => ({
  x,
  z: 0,
  s: 1,
  rot: 0,
  stage: 'rock' as const,
  hp: 9,
  timer: 0,
  shake: 0,
  big: true,
  ri: 0,
});

/** Lets seconds pass with nobody's hand on anything, unless there is something to do in each step. */
function wait(seconds: number, press = () => {}) {
  for (let t = 0; t < seconds; t += 0.05) {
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
  set(player, { tool: 'machado', act: null, yaw: 0, moveAmt: 1 });
  player.pos.set(0, 0, 0);
  wait(1);
  player.moveAmt = 0;
});
afterAll(() => void vi.restoreAllMocks());

test('beside a tree the axe works until it falls, and leaves the stump', () => {
  const one = tree(1 + treeRadius(tree(0, 0)), 0);
  trees.push(one);
  buildTrees();
  bag.wood = 0;
  wait(4);
  expect([one.stage, bag.wood]).toEqual(['stump', 4]);
  expect(player.act).toBeNull();
});

test.each<[what: string, change: () => void]>([
  ['far', () => (player.pos.x = -0.4)],
  ['walking past', () => (player.moveAmt = 1)],
  ['with another tool', () => (player.tool = 'picareta')],
  ['in a panel', () => (game.state = 'panel')],
])('no tree is felled from %s', (_what, change) => {
  trees.push(tree(1.1 + treeRadius(tree(0, 0)), 0));
  change();
  wait(1);
  expect(player.act).toBeNull();
});

test('who has just come to a farm fells nothing before he walks', () => {
  leaveFarm();
  trees.push(tree(1 + treeRadius(tree(0, 0)), 0));
  wait(1);
  expect(player.act).toBeNull();
  player.moveAmt = 1;
  wait(0.1);
  player.moveAmt = 0;
  wait(0.1);
  expect(player.act?.kind).toBe('machado');
});

test('a rock wins over any vein, and a broken tool is tried once a second', () => {
  const struck: string[] = [];
  const vein = { x: 0.8, z: 0 };
  AUTO_WORK.push({
    tool: 'picareta',
    list: [vein],
    wants: () => true,
    radius: () => 0.75,
    strike: () => void struck.push('veio'),
  });
  player.tool = 'picareta';
  rocks.push(rock(-1.8));
  wait(0.1);
  expect([struck, player.act?.kind]).toEqual([[], 'picareta']);
  rocks.length = 0;
  player.act = null;
  wait(0.2);
  expect(struck).toEqual(['veio']);
  AUTO_WORK.pop();

  let asked = 0;
  const back = toolReady.replace(() => ++asked < 0);
  rocks.push(rock(-1.8));
  wait(2.5);
  back();
  expect(asked).toBe(3);
});

test('a guest asks the host, and neither floods him nor looks at the tool', () => {
  const sent: unknown[] = [];
  const back = [
    netMode.replace(() => 'guest'),
    coopSend.replace((wish) => sent.push(wish) > 0),
    toolReady.replace(() => false),
  ];
  trees.push(tree(0, 9), tree(1, 0));
  wait(1.3);
  for (const undo of back) undo();
  expect(sent).toEqual([
    { a: 'tree', n: 1 },
    { a: 'tree', n: 1 },
    { a: 'tree', n: 1 },
  ]);
});

test('a guest who presses again and again beside a tree strikes no faster than his arms', () => {
  /** steps until the host answers */
  let answer = 0;
  let strokes = 0;
  const back = [
    netMode.replace(() => 'guest'),
    coopSend.replace(() => {
      answer ||= 3;
      return ++strokes > 0;
    }),
  ];
  const one = tree(1, 0);
  trees.push(one);
  wait(10, () => {
    if (answer && !--answer) startAct('machado');
    runWhenFree(() => void useAxe({ n: 0 }), one);
  });
  for (const undo of back) undo();
  expect(strokes).toBeLessThan(17); // 0.62 s each
});

import { beforeEach, expect, test } from 'vitest';
import { setFields } from '../engine/core/set';
import { scene } from '../engine/core/stage';
import { floatText } from '../engine/effects/floaters';
import { updateFelled } from '../engine/world/falling-trees';
import { buildRocks, ROCK_HP, type Rock, rocks } from '../engine/world/rocks';
import { buildTrees, TREE_HP, type Tree, trees } from '../engine/world/trees';
import { bag, newBag } from './bag';
import { clearBuffs, giveBuff } from './buffs';
import { reward } from './money';
import { toast } from './page';
import { toolPower, toolReady, toolWear } from './tools';
import { chopTree, mineRock } from './trees-and-rocks';

const messages: string[] = [];
const wornTools: string[] = [];
const rewards: unknown[] = [];
toast.replace((text) => void messages.push(text));
floatText.replace((_at, text) => void messages.push(text));
toolWear.replace((tool) => void wornTools.push(tool));
reward.replace((...deed) => void rewards.push(deed));

const placement = { x: 20, z: 20, size: 1, yaw: 0, timer: 0, shake: 0 };
const makeTree = (isPine: boolean, stage: Tree['stage'] = 'tree'): Tree => ({
  ...placement,
  y: 0,
  pine: isPine,
  stage,
  hp: isPine ? TREE_HP.pine : TREE_HP.oak,
  reach: true,
  trunkIndex: 0,
  crownIndex: 0,
});
const makeRock = (isBig: boolean): Rock => ({
  ...placement,
  stage: 'rock',
  hp: ROCK_HP,
  isBig,
  instanceIndex: 0,
});

beforeEach(() => {
  for (const list of [messages, wornTools, rewards]) list.length = 0;
  setFields(bag, newBag());
});

/** Hits a tree or rock until its stage changes. Returns the number of blows. */
function countStrikes<T extends { stage: string }>(target: T, hit: (target: T) => void): number {
  const { stage } = target;
  let count = 0;
  while (target.stage === stage && count < 20) {
    hit(target);
    count++;
  }
  return count;
}

/** Returns how many felled trees are still falling. */
const countFallingTrees = () => scene.children.filter((o) => o.type === 'Group').length;

test.each([
  ['a pine', true, 1, false, 5, 3],
  ['an oak', false, 1, false, 6, 4],
  ['an oak, with the buff for strength', false, 1, true, 3, 4],
  ['an oak, with the best axe', false, 2.4, false, 3, 4],
])(
  '%s falls, and then its stump can be removed',
  (_name, isPine, power, hasEatenMeal, blowCount, woodCount) => {
    const restoreHooks = [toolPower.replace(() => power), clearBuffs];
    if (hasEatenMeal) giveBuff('queijo');
    const tree = makeTree(isPine);
    trees.splice(0, trees.length, tree);
    buildTrees();
    expect(countStrikes(tree, chopTree)).toBe(blowCount);
    expect(countFallingTrees()).toBe(1);
    updateFelled(1);
    expect(countFallingTrees()).toBe(0);
    expect([tree.stage, bag.wood, wornTools.length]).toEqual(['stump', woodCount, blowCount]);
    chopTree(tree);
    for (const restoreHook of restoreHooks) restoreHook();
    expect([tree.stage, bag.wood, wornTools.length]).toEqual(['gone', woodCount + 1, blowCount]);
    expect(rewards).toEqual([['arvores', 3]]);
    expect(messages).toEqual([`+${woodCount} madeiras`, '+1 madeira · toco arrancado']);
    chopTree(tree);
    expect(bag.wood).toBe(woodCount + 1);
  },
);

test('a sapling can not be cut, and a broken axe does no damage', () => {
  const sapling = makeTree(true, 'sapling');
  chopTree(sapling);
  expect([sapling.stage, messages]).toEqual([
    'sapling',
    ['É uma muda. Deixe crescer para cortar.'],
  ]);
  const grownTree = makeTree(true);
  const restoreHook = toolReady.replace(() => false);
  chopTree(grownTree);
  restoreHook();
  expect(grownTree.hp).toBe(TREE_HP.pine);
});

test.each([
  [true, 3],
  [false, 2],
])('a rock (big: %s) breaks into %i stones', (isBig, stoneCount) => {
  const rock = makeRock(isBig);
  rocks.splice(0, rocks.length, rock);
  buildRocks();
  expect(countStrikes(rock, mineRock)).toBe(ROCK_HP);
  mineRock(rock);
  expect([rock.stage, bag.inv.pedra, wornTools.length]).toEqual(['gone', stoneCount, ROCK_HP]);
  expect([messages, rewards]).toEqual([[`+${stoneCount} pedras`], [['pedras', 2]]]);
});

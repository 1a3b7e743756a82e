import { beforeEach, expect, test } from 'vitest';
import { set } from '../engine/core/set';
import { scene } from '../engine/core/stage';
import { floatText } from '../engine/effects/floaters';
import { updateFelled } from '../engine/world/felled';
import { buildRocks, ROCK_HP, type Rock, rocks } from '../engine/world/rocks';
import { buildTrees, TREE_HP, type Tree, trees } from '../engine/world/trees';
import { bag, newBag } from './bag';
import { clearBuffs, giveBuff } from './buffs';
import { reward } from './money';
import { toast } from './page';
import { toolPower, toolReady, toolWear } from './tools';
import { chopTree, mineRock } from './woodwork';

const said: string[] = [];
const worn: string[] = [];
const deeds: unknown[] = [];
toast.replace((text) => void said.push(text));
floatText.replace((_at, text) => void said.push(text));
toolWear.replace((tool) => void worn.push(tool));
reward.replace((...deed) => void deeds.push(deed));

const place = { x: 20, z: 20, s: 1, rot: 0, timer: 0, shake: 0 };
const tree = (pine: boolean, stage: Tree['stage'] = 'tree'): Tree => ({
  ...place,
  y: 0,
  pine,
  stage,
  hp: pine ? TREE_HP.pine : TREE_HP.oak,
  reach: true,
  ti: 0,
  pi: 0,
});
const rock = (big: boolean): Rock => ({ ...place, stage: 'rock', hp: ROCK_HP, big, ri: 0 });

beforeEach(() => {
  for (const list of [said, worn, deeds]) list.length = 0;
  set(bag, newBag());
});

/** Strikes until the thing has another stage, and tells how often. */
function strikes<T extends { stage: string }>(thing: T, strike: (thing: T) => void): number {
  const { stage } = thing;
  let n = 0;
  while (thing.stage === stage && n < 20) {
    strike(thing);
    n++;
  }
  return n;
}

/** Cut trees whose figure is still on its way down. */
const lying = () => scene.children.filter((o) => o.type === 'Group').length;

test.each([
  ['a pine', true, 1, false, 5, 3],
  ['an oak', false, 1, false, 6, 4],
  ['an oak, after a strong meal', false, 1, true, 3, 4],
  ['an oak, with the best axe', false, 2.4, false, 3, 4],
])('%s falls, and its stump comes out', (_name, pine, power, strong, blows, wood) => {
  const restore = [toolPower.replace(() => power), clearBuffs];
  if (strong) giveBuff('queijo');
  const t = tree(pine);
  trees.splice(0, trees.length, t);
  buildTrees();
  expect(strikes(t, chopTree)).toBe(blows);
  expect(lying()).toBe(1);
  updateFelled(1);
  expect(lying()).toBe(0);
  expect([t.stage, bag.wood, worn.length]).toEqual(['stump', wood, blows]);
  chopTree(t);
  for (const undo of restore) undo();
  expect([t.stage, bag.wood, worn.length]).toEqual(['gone', wood + 1, blows]);
  expect(deeds).toEqual([['arvores', 3]]);
  expect(said).toEqual([`+${wood} madeiras`, '+1 madeira · toco arrancado']);
  chopTree(t);
  expect(bag.wood).toBe(wood + 1);
});

test('a sapling is left to grow, and a broken axe fells nothing', () => {
  const young = tree(true, 'sapling');
  chopTree(young);
  expect([young.stage, said]).toEqual(['sapling', ['É uma muda. Deixe crescer para cortar.']]);
  const old = tree(true);
  const restore = toolReady.replace(() => false);
  chopTree(old);
  restore();
  expect(old.hp).toBe(TREE_HP.pine);
});

test.each([
  [true, 3],
  [false, 2],
])('a rock (big: %s) breaks into %i stones', (big, stones) => {
  const k = rock(big);
  rocks.splice(0, rocks.length, k);
  buildRocks();
  expect(strikes(k, mineRock)).toBe(ROCK_HP);
  mineRock(k);
  expect([k.stage, bag.inv.pedra, worn.length]).toEqual(['gone', stones, ROCK_HP]);
  expect([said, deeds]).toEqual([[`+${stones} pedras`], [['pedras', 2]]]);
});

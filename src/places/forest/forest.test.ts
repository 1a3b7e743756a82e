import { beforeAll, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { bag, newBag } from '../../farm/bag';
import { showWay } from '../../farm/building/placing';
import { inside, player } from '../../farm/player';
import { useSpot } from '../../farm/use';
import { rocksSection, treesSection } from '../../farm/woods';
import { AREA, originOf, toInnerWorld } from '../inner/areas';
import { exitPause } from '../inner/walk';
import { groundOf, preloadArea } from '../inner/world';
import { missaoSet, startMission, story } from '../story/mission';
import { PORTA } from '../story/old-door';
import '../story/sign';
import './area';
import { distanceToPond, MUSHROOMS } from './mushrooms';

beforeAll(async () => {
  buildWorld();
  await preloadArea(AREA.bosque);
});
beforeEach(() => {
  set(bag, newBag());
  set(game, { state: 'playing', day: 5 });
  inside.place = null;
  startMission('bosque', 2);
  if (story.missao) story.missao.flags.chave = true;
});

const walk = (x: number, z: number) => {
  set(player.pos, toInnerWorld(AREA.bosque, x, z));
  inside.place?.walls(player.pos, 0.42);
  inside.place?.frame?.(0.1);
};
const picked = () => bag.inv.cogumelo;

test('every mushroom can be reached, and is there once a day', () => {
  useSpot('porta_velha');
  expect([inside.place?.area, story.missao?.step]).toEqual([AREA.bosque, 3]);
  for (const day of [5, 6]) {
    game.day = day;
    for (let round = 0; round < 2; round++) for (const { x, z } of MUSHROOMS) walk(x, z);
    expect(picked()).toBe(26 * (day - 4));
  }
  expect(Math.min(...MUSHROOMS.map(({ x, z }) => distanceToPond(x, z)))).toBeGreaterThan(4.2);
  expect([story.missao?.step, story.missao?.n]).toEqual([4, 6]);
});

test('the chest can be used only while it is looked for', () => {
  useSpot('porta_velha');
  const isThere = () => {
    inside.place?.frame?.(0.1);
    return groundOf(AREA.bosque).spots.some(({ id }) => id === 'bau_vovo');
  };
  const seen = [isThere()];
  for (const step of [4, 5]) {
    missaoSet(step);
    seen.push(isThere(), isThere());
  }
  expect(seen).toEqual([false, true, true, false, false]);
});

test('who walks out stands before the door, and is led on', () => {
  let way: string | undefined;
  const end = showWay.replace((_, name) => {
    way = name;
  });
  useSpot('porta_velha');
  missaoSet(5);
  way = undefined;
  exitPause.until = 0;
  walk(0, 9.5);
  end();
  const { x, z } = player.pos;
  expect(inside.place).toBeNull();
  expect([x.toFixed(2), z.toFixed(2), player.yaw, way]).toEqual(['21.22', '-55.94', 0, 'Tonico']);
  expect(originOf(AREA.bosque).x).toBe(960);
});

test('nothing grows before the door, whatever farm is loaded', () => {
  const farm = { fresh: false, raw: {} };
  for (const section of [treesSection, rocksSection]) section.load(undefined, farm);
  const near = (r: number) => (o: { x: number; z: number; stage: string }) =>
    o.stage !== 'gone' && Math.hypot(o.x - PORTA.x, o.z - PORTA.z) < r;
  expect([trees.filter(near(9)), rocks.filter(near(8))]).toEqual([[], []]);
});

import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { set } from '../../engine/core/set';
import { STEPS } from '../../engine/core/steps';
import { updateAct } from '../../farm/actions';
import { bag, newBag } from '../../farm/bag';
import { slimes, spawnSlime } from '../../farm/haunts/haunt';
import { clearHaunts } from '../../farm/night';
import { player } from '../../farm/player';
import { PRESS_ACTIONS, swordPress, swordRelease } from '../../shell/controls/act';
import '../../shell/night/haunts';
import { profile } from '../../shell/profile/profile';
import { combat } from './aim';
import { forcaExtra, forcaMul } from './strength';
import './strokes';

beforeEach(() => {
  set(game, { state: 'playing', day: 3, time: game.time + 100 });
  set(bag, newBag());
  set(player, { tool: 'espada', yaw: 0, act: null, hp: 100 });
  player.pos.set(0, 0, 0);
  player.kb.set(0, 0, 0);
  profile.lvl = 1;
});
afterEach(clearHaunts);

function haunt(x: number, z: number) {
  spawnSlime('comum', { x, z });
  const s = slimes.at(-1);
  if (!s) throw new Error('no haunt');
  return set(s, { pos: { x, z }, spawn: 1, hp: 1000 });
}

test.each([
  [10, 1, 0],
  [11, 1.015, 0],
  [35, 1.375, 5],
  [39, 1.495, 6],
  [90, 2, 8],
])('at level %i haunts are %f times as strong, and %i more come', (lvl, mul, extra) => {
  profile.lvl = lvl;
  expect(forcaMul()).toBeCloseTo(mul);
  expect(forcaExtra()).toBe(extra);
  spawnSlime('comum', { x: 5, z: 5 });
  expect(slimes[0]?.hp).toBe(Math.round(30 * mul + 1e-9));
});

test('the sword means who stands ahead, and stays with him', () => {
  const side = haunt(2.6, 0);
  const ahead = haunt(0, 3);
  STEPS.combate?.(0.02);
  expect(combat.lock).toBe(ahead);
  // a little nearer is no reason to change
  side.pos.x = 2;
  STEPS.combate?.(0.02);
  expect(combat.lock).toBe(ahead);
  // a blow reaches who eats behind his back, not who is far ahead
  ahead.pos.z = 6;
  side.pos.x = 2.4;
  side.pos.z = -2.8;
  STEPS.combate?.(0.02);
  expect(combat.lock).toBe(side);
  player.tool = 'enxada';
  STEPS.combate?.(0.02);
  expect(combat.lock).toBeNull();
});

test('the next stroke is for whom the player points at, though the sword meant another', () => {
  const ahead = haunt(0, 1.5);
  const pointed = haunt(-2, 0);
  STEPS.combate?.(0.02);
  expect(combat.lock).toBe(ahead);
  PRESS_ACTIONS.haunt?.run({ kind: 'haunt', s: pointed, x: -2, z: 0 });
  STEPS.combate?.(0.02); // he hasn't turned yet
  player.yaw = player.targetYaw;
  updateAct(0.3);
  expect([ahead.hp, pointed.hp < 1000]).toEqual([1000, true]);
  // who is too far to be leapt at leaves the sword to who is near
  player.act = null;
  pointed.pos.x = -8;
  player.yaw = 0;
  STEPS.combate?.(0.02);
  PRESS_ACTIONS.haunt?.run({ kind: 'haunt', s: pointed, x: -8, z: 0 });
  expect(combat.lock).toBe(ahead);
});

test('three blows make a row, a pause begins it anew, and holding turns him all around', () => {
  haunt(0, 1.5);
  const blows = [0.5, 0.5, 0.5, 0.5, 2].map((pause) => {
    game.time += pause;
    player.act = null;
    swordPress();
    swordRelease();
    return player.act as unknown as { combo: number } | null;
  });
  expect(blows.map((act) => act?.combo)).toEqual([1, 2, 3, 1, 1]);

  const hold = (seconds: number) => {
    player.act = null;
    swordPress();
    for (let t = 0; t < seconds; t += 0.05) STEPS.combate?.(0.05);
    player.act = null;
    swordRelease();
    return player.act as unknown as { spin?: boolean } | null;
  };
  expect(hold(0.3)?.spin).toBeUndefined();
  expect(hold(0.7)?.spin).toBe(true);
  expect(hold(0.7)?.spin).toBeUndefined();
});

import { beforeAll, beforeEach, expect, test } from 'vitest';
import { randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { isOwned, owned } from '../../engine/world/land';
import { tryButcherNear, updateAct } from '../actions';
import { bag, newBag } from '../bag';
import { toast } from '../page';
import { distanceToPlayer, player } from '../player';
import { DEER_MAX, type Deer, deer, initDeer, removeDeer } from './deer';
import { updateDeer } from './herd';
import { hitDeer } from './hunting';

const told: string[] = [];
toast.replace((text) => void told.push(text));
beforeAll(() => buildWorld());
beforeEach(() => {
  player.pos.set(0, 0, 0);
  initDeer();
});

const pass = (seconds: number) => {
  for (let t = 0; t < seconds; t += 1 / 30) updateDeer(1 / 30);
};

test('deer stay off the farm, even on the run, and leave land that is bought', () => {
  expect(deer.length).toBe(DEER_MAX);
  expect(Math.min(...deer.map((d) => distanceToPlayer(d.pos)))).toBeGreaterThan(16);
  const d = deer[0] as Deer;
  set(d.pos, { x: 0, z: -14 });
  player.pos.set(0, 0, -18);
  for (let t = 0; t < 60; t++) {
    pass(0.1);
    expect(deer.some(({ pos }) => isOwned(pos.x, pos.z))).toBe(false);
  }
  set(d.pos, { x: 20, z: 0 });
  owned.add('1,0');
  pass(0.1);
  owned.delete('1,0');
  expect([deer.includes(d), deer.length]).toEqual([false, DEER_MAX]);
});

test('a deer that nothing holds up goes all the way to its next place', () => {
  const d = deer[0] as Deer;
  for (const other of deer.slice(1)) removeDeer(other);
  player.pos.set(60, 0, 0);
  randomSource.next = () => 0.5; // each place lies 8 m farther on
  set(d, { wait: 0, tgt: { x: -40, z: 40 } });
  set(d.pos, { x: -40, z: 40 });
  const ways = [1, 2, 3].map(() => {
    const { x, z } = d.pos;
    pass(13); // 4.5 s of rest, and the way at a stroll
    return Math.hypot(d.pos.x - x, d.pos.z - z);
  });
  randomSource.next = Math.random;
  expect(Math.min(...ways)).toBeGreaterThan(7);
});

test('a felled deer gives meat and hide at the second cut, and another comes after a while', () => {
  set(bag, newBag());
  const d = deer[0] as Deer;
  set(d.pos, { x: 0, z: 20 });
  player.pos.set(0, 0, 19);
  hitDeer(d, 12);
  expect([d.hp, d.dead, d.flee]).toEqual([18, false, 3]);
  hitDeer(d, 20);
  expect(told.at(-1)).toBe('Cervo abatido. Use o machado nele para tirar carne e couro.');

  player.tool = 'enxada';
  expect(tryButcherNear()).toBe(true);
  expect(told.at(-1)).toBe('Pegue o machado ou a espada para tirar a carne e o couro.');
  player.tool = 'machado';
  for (const meat of [0, 2]) {
    tryButcherNear();
    updateAct(9);
    expect(bag.inv.carne).toBe(meat);
  }
  expect([bag.inv.couro, deer.includes(d), tryButcherNear()]).toEqual([1, false, false]);
  pass(34);
  expect(deer.length).toBe(DEER_MAX - 1);
  pass(2);
  expect(deer.length).toBe(DEER_MAX);
});

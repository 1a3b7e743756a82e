import { beforeAll, beforeEach, expect, test } from 'vitest';
import { randomSource } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { buildWorld } from '../../engine/world/build';
import { isOwned, owned } from '../../engine/world/land';
import { tryButcherNear, updateAct } from '../actions';
import { bag, newBag } from '../bag';
import { toast } from '../page';
import { distanceToPlayer, player } from '../player';
import { DEER_MAX, type Deer, deer, initDeer, removeDeer } from './deer';
import { updateDeer } from './herd';
import { hitDeer } from './hunting';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));
beforeAll(() => buildWorld());
beforeEach(() => {
  player.pos.set(0, 0, 0);
  initDeer();
});

const simulate = (seconds: number) => {
  for (let time = 0; time < seconds; time += 1 / 30) updateDeer(1 / 30);
};

test('deer stay off the farm even when they flee, and leave land that the player buys', () => {
  expect(deer.length).toBe(DEER_MAX);
  expect(Math.min(...deer.map((animal) => distanceToPlayer(animal.pos)))).toBeGreaterThan(16);
  const animal = deer[0] as Deer;
  setFields(animal.pos, { x: 0, z: -14 });
  player.pos.set(0, 0, -18);
  for (let time = 0; time < 60; time++) {
    simulate(0.1);
    expect(deer.some(({ pos }) => isOwned(pos.x, pos.z))).toBe(false);
  }
  setFields(animal.pos, { x: 20, z: 0 });
  owned.add('1,0');
  simulate(0.1);
  owned.delete('1,0');
  expect([deer.includes(animal), deer.length]).toEqual([false, DEER_MAX]);
});

test('a deer without obstacles walks all the way to its next target', () => {
  const animal = deer[0] as Deer;
  for (const otherDeer of deer.slice(1)) removeDeer(otherDeer);
  player.pos.set(60, 0, 0);
  randomSource.next = () => 0.5; // each target is 8 m away from the last
  setFields(animal, { wait: 0, walkTarget: { x: -40, z: 40 } });
  setFields(animal.pos, { x: -40, z: 40 });
  const distances = [1, 2, 3].map(() => {
    const { x, z } = animal.pos;
    simulate(13); // the deer rests for 4.5 s, then walks to its target
    return Math.hypot(animal.pos.x - x, animal.pos.z - z);
  });
  randomSource.next = Math.random;
  expect(Math.min(...distances)).toBeGreaterThan(7);
});

test('a dead deer gives meat and hide at the second cut, and a new deer appears after a while', () => {
  setFields(bag, newBag());
  const animal = deer[0] as Deer;
  setFields(animal.pos, { x: 0, z: 20 });
  player.pos.set(0, 0, 19);
  hitDeer(animal, 12);
  expect([animal.hp, animal.isDead, animal.flee]).toEqual([18, false, 3]);
  hitDeer(animal, 20);
  expect(messages.at(-1)).toBe('Cervo abatido. Use o machado nele para tirar carne e couro.');

  player.tool = 'enxada';
  expect(tryButcherNear()).toBe(true);
  expect(messages.at(-1)).toBe('Pegue o machado ou a espada para tirar a carne e o couro.');
  player.tool = 'machado';
  for (const expectedMeat of [0, 2]) {
    tryButcherNear();
    updateAct(9);
    expect(bag.inv.carne).toBe(expectedMeat);
  }
  expect([bag.inv.couro, deer.includes(animal), tryButcherNear()]).toEqual([1, false, false]);
  simulate(34);
  expect(deer.length).toBe(DEER_MAX - 1);
  simulate(2);
  expect(deer.length).toBe(DEER_MAX);
});

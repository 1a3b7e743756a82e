import { expect, test, vi } from 'vitest';
import { settle } from '../../../tests/settle';
import { scene } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { buildWorker, SHIRTS } from '../../engine/models/worker';
import { obstacles } from '../../engine/world/solid';
import './christmas';
import { type Bulb, natalFio } from './bulbs';
import { NATAL } from './state';

let clock = 100;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
let answer: unknown = {};
vi.stubGlobal('fetch', async () => new Response(JSON.stringify(answer)));

/** A minute, in which the server is asked again. */
async function minute() {
  clock += 61;
  STEPS.natal?.(0.1);
  await settle();
  STEPS.natal?.(0.1);
}

test('the server begins Christmas and ends it: lights, hats and what stands in the way', async () => {
  const worker = buildWorker(SHIRTS[0]);
  scene.add(worker.root);
  const solid = obstacles.length;
  const hats = () => [worker.hat.visible, obstacles.length - solid];
  answer = { natal: 'yes' };
  await minute();
  expect([NATAL.on, ...hats()]).toEqual([false, true, 0]);
  answer = { natal: true };
  await minute();
  expect([NATAL.on, ...hats()]).toEqual([true, false, 6]);
  answer = {}; // nothing that it says changes nothing
  await minute();
  expect(NATAL.on).toBe(true);
  answer = { natal: false };
  await minute();
  expect([NATAL.on, ...hats()]).toEqual([false, true, 0]);
  worker.root.removeFromParent();
});

test('a string hangs lowest in its middle, and colours run on', () => {
  const list: Bulb[] = [];
  natalFio(list, [0, 3, 0], [14, 3, 0], 0.5, 0.5);
  natalFio(list, [0, 3, 0], [0, 3, 12], 0.5, 0.5);
  expect([list.length, list[14]?.y, list[28]?.y, list[29]?.c]).toEqual([29 + 25, 2.5, 3, 1]);
});

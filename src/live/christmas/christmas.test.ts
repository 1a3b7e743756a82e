import { expect, test, vi } from 'vitest';
import { waitForPendingWork } from '../../../tests/pending-work';
import { scene } from '../../engine/core/stage';
import { FRAME_STEPS } from '../../engine/core/steps';
import { buildWorker, SHIRTS } from '../../engine/models/worker';
import { obstacles } from '../../engine/world/colliders';
import './christmas';
import { type LightBulb, natalFio } from './bulbs';
import { NATAL } from './state';

let clock = 100;
vi.spyOn(performance, 'now').mockImplementation(() => clock * 1000);
let serverReply: unknown = {};
vi.stubGlobal('fetch', async () => new Response(JSON.stringify(serverReply)));

/** Lets a minute pass, so that the game asks the server again. */
async function passMinute() {
  clock += 61;
  FRAME_STEPS.natal?.(0.1);
  await waitForPendingWork();
  FRAME_STEPS.natal?.(0.1);
}

test('decorations, red hats and colliders appear and disappear when the server begins and ends Christmas', async () => {
  const worker = buildWorker(SHIRTS[0]);
  scene.add(worker.root);
  const obstacleCount = obstacles.length;
  const getHatAndObstacles = () => [worker.hat.visible, obstacles.length - obstacleCount];
  serverReply = { natal: 'yes' };
  await passMinute();
  expect([NATAL.hasDecorations, ...getHatAndObstacles()]).toEqual([false, true, 0]);
  serverReply = { natal: true };
  await passMinute();
  expect([NATAL.hasDecorations, ...getHatAndObstacles()]).toEqual([true, false, 6]);
  serverReply = {}; // an invalid reply changes nothing
  await passMinute();
  expect(NATAL.hasDecorations).toBe(true);
  serverReply = { natal: false };
  await passMinute();
  expect([NATAL.hasDecorations, ...getHatAndObstacles()]).toEqual([false, true, 0]);
  worker.root.removeFromParent();
});

test('a string of bulbs hangs lowest in its middle, and the next string continues the order of colours', () => {
  const bulbs: LightBulb[] = [];
  natalFio(bulbs, [0, 3, 0], [14, 3, 0], 0.5, 0.5);
  natalFio(bulbs, [0, 3, 0], [0, 3, 12], 0.5, 0.5);
  expect([bulbs.length, bulbs[14]?.y, bulbs[28]?.y, bulbs[29]?.colourIndex]).toEqual([
    29 + 25,
    2.5,
    3,
    1,
  ]);
});

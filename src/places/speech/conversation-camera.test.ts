import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { camera } from '../../engine/core/stage';
import { nearestFoeTo } from '../../farm/actions';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../../shell/camera';
import { personRect } from '../../shell/label-placement';
import { falaCard } from './answers';
import './conversation-camera';
import { addLines, type Speaker } from './lines';
import { fala, falaSay, falaStop } from './say';

addLines('ana', { oi1: 'Oi!', conta: 'Tenho uma coisa para contar.' });
/** A speaker who is nearer to the camera than the player, and so lower in the picture. */
const ana: Speaker = {
  voice: 'ana',
  name: 'Ana',
  bubbleY: 2.7,
  getPosition: () => ({ x: player.pos.x - 1, z: player.pos.z + 3.2 }),
  isVisible: () => true,
};

/** Lets the camera move for some seconds, during which the interface is measured again. */
async function waitForCamera() {
  for (let i = 0; i < 6; i++) {
    for (let frame = 0; frame < 20; frame++) updateCamera(0.05);
    await new Promise((done) => setTimeout(done, 40));
  }
}
const isViewShifted = () => camera.view?.enabled === true;

beforeEach(async () => {
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
  camera.aspect = view.width / view.height;
  camera.updateProjectionMatrix();
  player.pos.set(4, 0, 4);
  snapCamera();
  await waitForCamera();
});
afterEach(() => {
  if (fala.currentLine) falaStop(fala.currentLine.speaker);
  fala.currentLine = null;
});

test('the picture shifts to show player and speaker above a mission card, and returns when the conversation ends', async () => {
  expect(isViewShifted()).toBe(false);
  falaSay(ana, 'conta', () => {});
  falaCard(ana, {
    title: 'Um favor',
    text: 'Leve isto.',
    reward: {},
    onAccept() {},
    onDecline() {},
  });
  await waitForCamera();
  const card = document.querySelector('.fala-card-box')?.getBoundingClientRect();
  for (const pos of [player.pos, ana.getPosition()]) {
    const body = personRect(pos);
    expect(body?.top).toBeGreaterThan(0);
    expect(body?.bottom).toBeLessThan(card?.top ?? 0);
  }
  document.querySelector<HTMLElement>('.fala-card-box .btn.plain')?.click();
  falaStop(ana);
  await waitForCamera();
  expect(isViewShifted()).toBe(false);
});

test('the picture does not shift for a greeting, for a distant call, or during a fight', async () => {
  falaSay(ana, 'oi1');
  await waitForCamera();
  expect(isViewShifted()).toBe(false);

  const distantSpeaker: Speaker = {
    ...ana,
    getPosition: () => ({ x: player.pos.x, z: player.pos.z + 12 }),
  };
  falaSay(distantSpeaker, 'conta', () => {});
  await waitForCamera();
  expect(isViewShifted()).toBe(false);

  const restoreFoe = nearestFoeTo.replace(() => player.pos);
  falaSay(ana, 'conta', () => {});
  await waitForCamera();
  expect(isViewShifted()).toBe(false);
  restoreFoe();
  await waitForCamera();
  expect(isViewShifted()).toBe(true);
});

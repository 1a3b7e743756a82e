import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { camera } from '../../engine/core/stage';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../../shell/camera';
import { type Box, personBox } from '../../shell/free-spot';
import { addLines } from './lines';
import { fala, falaFrame, falaSay, falaStop } from './say';

addLines('bia', { chama: 'Ei! Vem cá!' });

const control = document.createElement('div');
control.className = 'thumb';

beforeEach(() => {
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
  camera.aspect = view.W / view.H;
  camera.updateProjectionMatrix();
  player.pos.set(4, 0, 4);
  snapCamera();
  updateCamera(0.05);
  camera.updateMatrixWorld();
});
afterEach(() => {
  control.remove();
  if (fala.cur) falaStop(fala.cur.w);
  fala.cur = null;
});

/** Covers a part of the window. */
function cover({ left, top, right, bottom }: Box) {
  control.style.cssText = `position: fixed; left: ${left}px; top: ${top}px; width: ${right - left}px; height: ${bottom - top}px`;
  document.body.append(control);
}

/** She calls from so far in front of the farmer; tells where her bubble's tail is, and where she stands from it. */
function calls(z: number) {
  const at = { x: player.pos.x, z: player.pos.z + z };
  falaSay({ voz: 'bia', nome: 'Bia', headY: 2.7, at: () => at, seen: () => true }, 'chama');
  return () => {
    falaFrame(0.01);
    const bubble = $('falaBubble') as HTMLElement;
    const { left, right, bottom } = bubble.getBoundingClientRect();
    const body = personBox(at);
    if (!body) return [bubble.dataset.tail, 'behind the camera'];
    let stands = 'elsewhere';
    if (bottom <= body.top) stands = 'low';
    else if (right <= body.left) stands = 'right';
    else if (left >= body.right) stands = 'left';
    return [bubble.dataset.tail, stands];
  };
}

test('the bubble points at who speaks from over her head, and from beside her where that is taken', async () => {
  await expect.poll(calls(-5)).toEqual(['low', 'low']);

  const { top } = personBox({ x: player.pos.x, z: player.pos.z - 5 }) as Box;
  cover({ left: 0, top: 0, right: view.W, bottom: top });
  await expect.poll(calls(-5)).toSatisfy(([tail, stands]) => tail !== 'low' && tail === stands);
});

test('it is read even where it finds no room, and people are seen beside it', async () => {
  cover({ left: 0, top: 0, right: view.W, bottom: view.H });
  await expect.poll(calls(-5)).toSatisfy(([, stands]) => stands !== 'elsewhere');
  expect($('falaBubble')?.checkVisibility({ visibilityProperty: true })).toBe(true);
});

test('it points at nobody behind the camera', async () => {
  await expect.poll(calls(60)).toEqual(['none', 'behind the camera']);
});

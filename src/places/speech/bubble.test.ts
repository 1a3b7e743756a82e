import { afterEach, beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import { camera } from '../../engine/core/stage';
import { player } from '../../farm/player';
import { snapCamera, updateCamera } from '../../shell/camera';
import { personRect, type ScreenRect } from '../../shell/label-placement';
import { addLines } from './lines';
import { fala, falaFrame, falaSay, falaStop } from './say';

addLines('bia', { chama: 'Ei! Vem cá!' });

const controlElement = document.createElement('div');
controlElement.className = 'thumb';

beforeEach(() => {
  game.state = 'playing';
  $('hud')?.removeAttribute('hidden');
  camera.aspect = view.width / view.height;
  camera.updateProjectionMatrix();
  player.pos.set(4, 0, 4);
  snapCamera();
  updateCamera(0.05);
  camera.updateMatrixWorld();
});
afterEach(() => {
  controlElement.remove();
  if (fala.currentLine) falaStop(fala.currentLine.speaker);
  fala.currentLine = null;
});

/** Covers a part of the window. */
function coverScreen({ left, top, right, bottom }: ScreenRect) {
  controlElement.style.cssText = `position: fixed; left: ${left}px; top: ${top}px; width: ${right - left}px; height: ${bottom - top}px`;
  document.body.append(controlElement);
}

/**
 * Makes a character call who is at that distance in front of the player, in metres. Returns a function that returns the
 * side of the bubble's tail, and the side of the bubble on which the speaker is.
 */
function startCall(distance: number) {
  const pos = { x: player.pos.x, z: player.pos.z + distance };
  falaSay(
    { voice: 'bia', name: 'Bia', bubbleY: 2.7, getPosition: () => pos, isVisible: () => true },
    'chama',
  );
  return () => {
    falaFrame(0.01);
    const bubble = $('falaBubble') as HTMLElement;
    const { left, right, bottom } = bubble.getBoundingClientRect();
    const body = personRect(pos);
    if (!body) return [bubble.dataset.tail, 'behind the camera'];
    let speakerSide = 'elsewhere';
    if (bottom <= body.top) speakerSide = 'low';
    else if (right <= body.left) speakerSide = 'right';
    else if (left >= body.right) speakerSide = 'left';
    return [bubble.dataset.tail, speakerSide];
  };
}

test('the bubble is above the speaker, or beside them if there is no room, and its tail points at them', async () => {
  await expect.poll(startCall(-5)).toEqual(['low', 'low']);

  const { top } = personRect({ x: player.pos.x, z: player.pos.z - 5 }) as ScreenRect;
  coverScreen({ left: 0, top: 0, right: view.width, bottom: top });
  await expect
    .poll(startCall(-5))
    .toSatisfy(([tail, speakerSide]) => tail !== 'low' && tail === speakerSide);
});

test('the bubble stays visible without hiding the speaker, even if there is no free room on the screen', async () => {
  coverScreen({ left: 0, top: 0, right: view.width, bottom: view.height });
  await expect.poll(startCall(-5)).toSatisfy(([, speakerSide]) => speakerSide !== 'elsewhere');
  expect($('falaBubble')?.checkVisibility({ visibilityProperty: true })).toBe(true);
});

test('the bubble has no tail if the speaker is behind the camera', async () => {
  await expect.poll(startCall(60)).toEqual(['none', 'behind the camera']);
});

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { view } from '../engine/core/page';
import { camera, toScreen } from '../engine/core/stage';
import { placeBox, showMessage } from '../engine/page/messages';
import { player } from '../farm/player';
import {
  addFixedLabel,
  offsetToAvoidOverlap,
  PEOPLE_TO_KEEP_CLEAR,
  type ScreenRect,
} from './label-placement';

let clock = 1e6;
let pendingTimeouts: (() => void)[] = [];

/** Lets time pass, in ms. Afterwards, the interface has been measured again. */
function letTimePass(ms: number) {
  clock += ms;
  offsetToAvoidOverlap('look', { left: 0, top: 0, right: 1, bottom: 1 });
  for (const runTimeout of pendingTimeouts.splice(0)) runTimeout();
  clock += 20;
}

beforeEach(() => {
  vi.spyOn(performance, 'now').mockImplementation(() => clock);
  vi.spyOn(window, 'setTimeout').mockImplementation((callback) => {
    pendingTimeouts.push(callback as () => void);
    return 0 as never;
  });
  document.getElementById('hud')?.removeAttribute('hidden');
  camera.aspect = view.width / view.height;
  camera.position.set(0, 12, 12);
  camera.lookAt(0, 0, 0);
  camera.updateProjectionMatrix();
  camera.updateMatrixWorld();
  player.pos.set(0, 0, 0);
  clock += 1000;
});
afterEach(() => {
  vi.restoreAllMocks();
  pendingTimeouts = [];
});

const placeLabel = (id: string, x: number, y: number, width = 200, height = 60): ScreenRect => {
  const offset = offsetToAvoidOverlap(id, {
    left: x,
    top: y,
    right: x + width,
    bottom: y + height,
  });
  return {
    left: x + offset.x,
    top: y + offset.y,
    right: x + width + offset.x,
    bottom: y + height + offset.y,
  };
};
const overlap = (a: ScreenRect, b: ScreenRect) =>
  a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top;
const personRectAt = (x: number, z: number): ScreenRect => {
  const { x: middle, y: bottom } = toScreen(x, 0, z);
  const { y: top } = toScreen(x, 1.7, z);
  return { left: middle - 5, right: middle + 5, top, bottom };
};

test('labels stay at their ideal position unless they would cover the player, a friend, another label or the edge', () => {
  letTimePass(200);
  expect(placeLabel('free', 200, 500)).toEqual({ left: 200, top: 500, right: 400, bottom: 560 });
  const playerRect = personRectAt(0, 0);
  const first = placeLabel('a', playerRect.left - 100, playerRect.top);
  const second = placeLabel('b', playerRect.left - 100, playerRect.top);
  expect([overlap(first, playerRect), overlap(second, playerRect), overlap(first, second)]).toEqual(
    [false, false, false],
  );
  expect(placeLabel('c', view.width - 50, -30)).toMatchObject({ right: view.width - 6, top: 6 });

  PEOPLE_TO_KEEP_CLEAR.push(() => ({ x: 3, z: 0 }));
  clock += 500; // the earlier labels are removed, because nobody has updated them
  const friendRect = personRectAt(3, 0);
  expect(overlap(placeLabel('d', friendRect.left - 20, friendRect.top, 60), friendRect)).toBe(
    false,
  );
  PEOPLE_TO_KEEP_CLEAR.pop();
});

test('labels make room for a fixed one, or are hidden if they would have to move too far', () => {
  letTimePass(200);
  const boardRect = { left: 200, top: 500, right: 400, bottom: 560 };
  addFixedLabel('board', boardRect);
  expect(overlap(placeLabel('over', 300, 540), boardRect)).toBe(false);
  const isHiddenWithin = (maxMove: number) =>
    offsetToAvoidOverlap(
      `most ${maxMove}`,
      { left: 380, top: 510, right: 440, bottom: 530 },
      undefined,
      maxMove,
    ).hasNoRoom;
  expect([isHiddenWithin(10), isHiddenWithin(40)]).toEqual([true, false]);
});

test('labels make room for a message, and return once it has gone', () => {
  const message = document.createElement('p');
  message.textContent = 'Tarefa pronta!';
  placeBox(message, 'saysTop', 'toast');
  showMessage(message);
  letTimePass(10);
  const { left, top, bottom } = message.getBoundingClientRect();
  const wantedSpot = { left, top };
  expect(overlap(placeLabel('x', left, top), { left, top, right: left + 50, bottom })).toBe(false);
  message.remove();
  letTimePass(200);
  letTimePass(200);
  expect(placeLabel('x', left, top)).toMatchObject(wantedSpot);
});

import { beforeEach, expect, test } from 'vitest';
import { game } from '../engine/core/game';
import { $ } from '../engine/core/page';
import { closePanels } from '../farm/hooks';
import { controls, player } from '../farm/player';
import { hotbar, loadHotbar } from './hotbar';
import { bindInput } from './input';
import { type KeyPlace, listenKeys } from './keys';
import { interactNear } from './near';
import { touch } from './touch';
import { updateTouch } from './touch-controls';

const heard: string[] = [];
const done: string[] = [];
interactNear.replace(() => void done.push('usar'));
closePanels.replace(() => void done.push('fechar'));

let busy = false;
const hear = (place: KeyPlace, name: string, takes = (_e: KeyboardEvent) => false) =>
  listenKeys(place, (e) => {
    heard.push(name);
    return takes(e);
  });
// bound in an order of its own: the chain decides, not who came first
hear('game', 'bolsa');
bindInput();
hear('menu', 'início');
hear('fishing', 'pesca', (e) => busy && e.key === ' ');
hear('tutorial', 'aula');

const key = (name: string, more: KeyboardEventInit = {}, on: EventTarget = document.body) => {
  const down = new KeyboardEvent('keydown', {
    key: name,
    bubbles: true,
    cancelable: true,
    ...more,
  });
  on.dispatchEvent(down);
  return down;
};

beforeEach(() => {
  heard.length = done.length = 0;
  busy = false;
  controls.keys.clear();
  game.state = 'playing';
  player.tool = 'machado';
  player.act = null;
  loadHotbar();
});

test('keys go down one chain, and whoever takes one keeps it', () => {
  key('a');
  expect(heard).toEqual(['aula', 'pesca', 'início', 'bolsa']);
  expect(controls.keys).toEqual(new Set(['a']));
  heard.length = 0;
  busy = true;
  key(' ');
  expect(heard).toEqual(['aula', 'pesca']);
  expect(player.act).toBeNull();
});

test('what keys do depends on the state of the game', () => {
  key('E');
  key('E', { repeat: true });
  key('8');
  key('1');
  expect([done, player.tool]).toEqual([['usar'], 'enxada']);
  expect(key('ArrowUp').defaultPrevented).toBe(true);
  window.dispatchEvent(new Event('blur'));
  expect(controls.keys.size).toBe(0);

  done.length = 0;
  game.state = 'panel';
  for (const name of ['w', 'e', '2']) key(name);
  expect([done, player.tool, controls.keys.size]).toEqual([[], 'enxada', 0]);
  key('Escape');
  expect(done).toEqual(['fechar']);

  game.state = 'playing';
  const field = document.createElement('input');
  document.body.append(field);
  key('e', {}, field);
  key('r', { ctrlKey: true });
  expect([done, controls.keys.size]).toEqual([['fechar'], 0]);
  field.remove();
});

test('the wheel passes over food and empty places', () => {
  const roll = (deltaY: number) => {
    $('game')?.dispatchEvent(new WheelEvent('wheel', { deltaY }));
    return player.tool;
  };
  loadHotbar(['enxada', null, 'cenoura', 'machado', null, null, 'ovo']);
  expect([roll(100), roll(100), roll(-100)]).toEqual(['enxada', 'machado', 'enxada']);
  hotbar.fill(null);
  expect(roll(100)).toBe('enxada');
});

test('the stick comes to the thumb, has a dead zone, and lets go when the layer hides', () => {
  touch.on = true;
  updateTouch();
  const zone = $('stickZone') as HTMLElement;
  const at = (type: string, x: number, y: number, pointerId = 1) =>
    zone.dispatchEvent(new PointerEvent(type, { pointerId, clientX: x, clientY: y }));
  // no real finger is down that the zone could hold on to
  zone.setPointerCapture = () => {};

  at('pointerdown', 300, 400);
  expect(controls.stick).toEqual({ on: true, x: 0, y: 0 });
  at('pointermove', 308, 400);
  expect(controls.stick.x).toBe(0);
  at('pointermove', 300, 600);
  expect(controls.stick).toEqual({ on: true, x: 0, y: 1 });
  at('pointerdown', 200, 400, 2);
  at('pointermove', 200, 100, 2);
  at('pointerup', 200, 100, 2);
  expect(controls.stick.y).toBe(1);

  game.state = 'panel';
  updateTouch();
  expect(controls.stick).toEqual({ on: false, x: 0, y: 0 });
  touch.on = false;
});

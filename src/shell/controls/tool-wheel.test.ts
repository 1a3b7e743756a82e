import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { player } from '../../farm/player';
import { buildHotbar, loadHotbar } from '../hotbar';
import { addToolWheel, slotPositions } from './tool-wheel';
import { touch } from './touch';

const used: string[] = [];
const layer = document.createElement('div');
layer.innerHTML =
  '<button id="hand" style="position:fixed;left:700px;top:270px;width:100px;height:100px"></button>';
document.body.append(layer);
addToolWheel(layer, 'hand', () => used.push('ao soltar'));
$('hand')?.addEventListener('pointerdown', () => used.push('ao tocar'));

const send = (type: string, x = 750, y = 320) =>
  $('hand')?.dispatchEvent(
    new PointerEvent(type, { pointerId: 4, clientX: x, clientY: y, bubbles: true }),
  );
const open = () => $('toolWheel')?.hidden === false;

beforeEach(() => {
  used.length = 0;
  touch.on = true;
  game.state = 'playing';
  player.tool = 'machado';
  loadHotbar(['enxada', null, 'machado', 'picareta', null, null, 'espada']);
  buildHotbar();
});

test('a short press works as it is let go, a hold opens the wheel', () => {
  vi.useFakeTimers();
  send('pointerdown');
  vi.advanceTimersByTime(250);
  expect([open(), used]).toEqual([false, []]);
  send('pointerup');
  expect(used).toEqual(['ao soltar']);

  send('pointerdown');
  vi.advanceTimersByTime(310);
  expect(open()).toBe(true);
  vi.useRealTimers();
  send('pointerup', 780, 350); // still on the button: on a slow page a tap takes that long
  expect([open(), used]).toEqual([false, ['ao soltar', 'ao soltar']]);

  send('pointerdown');
  send('pointermove', 750 - 67, 320);
  const places = slotPositions(750, 320, 7);
  const at = (i: number) => [places[i]?.x, places[i]?.y] as const;
  send('pointermove', ...at(0));
  send('pointerup', ...at(0));
  expect([open(), player.tool, used.length]).toEqual([false, 'enxada', 2]);
});

test('dragging out opens it at once; an empty place, a panel and a lost finger change nothing', () => {
  const places = slotPositions(750, 320, 7);
  const drag = (i: number, end = 'pointerup') => {
    send('pointerdown');
    send('pointermove', 750 - 67, 320);
    expect(open()).toBe(true);
    const { x, y } = places[i] ?? {};
    send('pointermove', x, y);
    if (end === 'panel') game.state = 'panel';
    send(end === 'panel' ? 'pointerup' : end, x, y);
    game.state = 'playing';
    expect(open()).toBe(false);
    return player.tool;
  };
  expect([drag(4), drag(3, 'pointercancel'), drag(3, 'panel'), drag(3)]).toEqual([
    'machado',
    'machado',
    'machado',
    'picareta',
  ]);
  expect(used).toEqual([]);
});

test('the sword strikes as the thumb comes down', () => {
  player.tool = 'espada';
  send('pointerdown');
  send('pointerup');
  expect(used).toEqual(['ao tocar']);
});

test('near the corner of a small screen the tools stay within it', () => {
  for (const { x, y } of slotPositions(60, 60, 7, 667, 375)) {
    expect([y >= 30, x <= 637]).toEqual([true, true]);
    expect(Math.hypot(x - 60, y - 60)).toBeLessThanOrEqual(120.001);
  }
});

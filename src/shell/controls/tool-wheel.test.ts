import { beforeEach, expect, test, vi } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { player } from '../../farm/player';
import { buildHotbar, loadHotbar } from '../hotbar';
import { addToolWheel, slotPositions } from './tool-wheel';
import { touch } from './touch';

const actions: string[] = [];
const container = document.createElement('div');
container.innerHTML =
  '<button id="hand" style="position:fixed;left:700px;top:270px;width:100px;height:100px"></button>';
document.body.append(container);
addToolWheel(container, 'hand', () => actions.push('ao soltar'));
$('hand')?.addEventListener('pointerdown', () => actions.push('ao tocar'));

const sendPointer = (type: string, x = 750, y = 320) =>
  $('hand')?.dispatchEvent(
    new PointerEvent(type, { pointerId: 4, clientX: x, clientY: y, bubbles: true }),
  );
const isWheelOpen = () => $('toolWheel')?.hidden === false;

beforeEach(() => {
  actions.length = 0;
  touch.on = true;
  game.state = 'playing';
  player.tool = 'machado';
  loadHotbar(['enxada', null, 'machado', 'picareta', null, null, 'espada']);
  buildHotbar();
});

test('a short press acts on release, a long one opens the wheel', () => {
  vi.useFakeTimers();
  sendPointer('pointerdown');
  vi.advanceTimersByTime(250);
  expect([isWheelOpen(), actions]).toEqual([false, []]);
  sendPointer('pointerup');
  expect(actions).toEqual(['ao soltar']);

  sendPointer('pointerdown');
  vi.advanceTimersByTime(310);
  expect(isWheelOpen()).toBe(true);
  vi.useRealTimers();
  sendPointer('pointerup', 780, 350); // still on the button: on a slow page a tap takes that long
  expect([isWheelOpen(), actions]).toEqual([false, ['ao soltar', 'ao soltar']]);

  sendPointer('pointerdown');
  sendPointer('pointermove', 750 - 67, 320);
  const slotCentres = slotPositions(750, 320, 7);
  const centreOf = (i: number) => [slotCentres[i]?.x, slotCentres[i]?.y] as const;
  sendPointer('pointermove', ...centreOf(0));
  sendPointer('pointerup', ...centreOf(0));
  expect([isWheelOpen(), player.tool, actions.length]).toEqual([false, 'enxada', 2]);
});

test('dragging off the button opens the wheel at once; an empty slot, a panel or a cancelled touch selects nothing', () => {
  const slotCentres = slotPositions(750, 320, 7);
  const dragToSlot = (i: number, lastEvent = 'pointerup') => {
    sendPointer('pointerdown');
    sendPointer('pointermove', 750 - 67, 320);
    expect(isWheelOpen()).toBe(true);
    const { x, y } = slotCentres[i] ?? {};
    sendPointer('pointermove', x, y);
    if (lastEvent === 'panel') game.state = 'panel';
    sendPointer(lastEvent === 'panel' ? 'pointerup' : lastEvent, x, y);
    game.state = 'playing';
    expect(isWheelOpen()).toBe(false);
    return player.tool;
  };
  expect([
    dragToSlot(4),
    dragToSlot(3, 'pointercancel'),
    dragToSlot(3, 'panel'),
    dragToSlot(3),
  ]).toEqual(['machado', 'machado', 'machado', 'picareta']);
  expect(actions).toEqual([]);
});

test('the sword strikes as soon as the button is pressed', () => {
  player.tool = 'espada';
  sendPointer('pointerdown');
  sendPointer('pointerup');
  expect(actions).toEqual(['ao tocar']);
});

test('near the corner of a small screen the wheel’s tools stay on the screen', () => {
  for (const { x, y } of slotPositions(60, 60, 7, 667, 375)) {
    expect([y >= 30, x <= 637]).toEqual([true, true]);
    expect(Math.hypot(x - 60, y - 60)).toBeLessThanOrEqual(120.001);
  }
});

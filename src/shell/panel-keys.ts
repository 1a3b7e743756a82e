import { nearest } from '../engine/core/maths';
import { isTyping, listenKeys } from './controls/keys';

/** Directions of the arrow keys: x to the right, y down. */
const DIRECTIONS: Record<string, readonly [x: number, y: number]> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
};

/** Centre of the last focused button: if a button is removed or disabled, the focus is lost. */
let lastFocused = { x: 0, y: 0 };

const centreOf = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
};

/** Returns the nearest button in a direction. Distance to the side counts more than distance ahead. */
const nextButton = (buttons: HTMLElement[], [wx, wy]: readonly [number, number]) =>
  nearest(buttons, (button) => {
    const { x, y } = centreOf(button);
    const ahead = (x - lastFocused.x) * wx + (y - lastFocused.y) * wy;
    const aside = Math.abs((x - lastFocused.x) * wy) + Math.abs((y - lastFocused.y) * wx);
    return ahead < 4 ? Infinity : ahead + 2.5 * aside;
  });

/** In an open panel, the arrow keys move the focus between buttons. */
listenKeys('game', (e) => {
  const way = DIRECTIONS[e.key];
  const open = document.querySelectorAll('.overlay:not([hidden])');
  const top = open[open.length - 1];
  if (!way || !top || isTyping(e)) return false;
  e.preventDefault();
  const buttons = [...top.querySelectorAll<HTMLElement>('button:enabled:not([tabindex="-1"])')];
  const now = document.activeElement;
  if (now && top.contains(now)) lastFocused = centreOf(now);
  nextButton(buttons, way)?.focus();
  return true;
});

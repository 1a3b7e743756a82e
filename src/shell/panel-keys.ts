import { nearest } from '../engine/core/maths';
import { controls } from '../farm/controls';
import { addKeyListener, isTyping, keyName } from './controls/keys';

/** Directions of the arrow keys: x to the right, y down. */
const ARROW_KEY_DIRECTIONS: Record<string, readonly [x: number, y: number]> = {
  ArrowRight: [1, 0],
  ArrowLeft: [-1, 0],
  ArrowDown: [0, 1],
  ArrowUp: [0, -1],
};

/** Centre of the last focused button. It's kept because a button that is removed or disabled loses the focus. */
let lastFocusedCentre = { x: 0, y: 0 };

const centreOf = (element: Element) => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
};

/** Returns the nearest button in a direction. Distance to the side counts 2.5 times as much as distance ahead. */
const nearestButtonInDirection = (
  buttons: HTMLElement[],
  [directionX, directionY]: readonly [number, number],
) =>
  nearest(buttons, (button) => {
    const { x, y } = centreOf(button);
    const distanceAhead =
      (x - lastFocusedCentre.x) * directionX + (y - lastFocusedCentre.y) * directionY;
    const distanceToSide =
      Math.abs((x - lastFocusedCentre.x) * directionY) +
      Math.abs((y - lastFocusedCentre.y) * directionX);
    return distanceAhead < 4 ? Infinity : distanceAhead + 2.5 * distanceToSide;
  });

/** In an open panel, the arrow keys move the focus between buttons, except the two that move a focused slider. */
addKeyListener('game', (e) => {
  const direction = ARROW_KEY_DIRECTIONS[e.key];
  const openPanels = document.querySelectorAll('.overlay:not([hidden], [inert], [inert] *)');
  const topPanel = openPanels[openPanels.length - 1];
  if (!direction || !topPanel || isTyping(e)) return false;
  if (direction[0] && document.activeElement?.matches('input[type=range]')) return false;
  e.preventDefault();
  if (e.repeat && controls.heldKeys.has(keyName(e))) return true; // the player was walking when the panel appeared
  const buttons = [
    ...topPanel.querySelectorAll<HTMLElement>('button:enabled:not([tabindex="-1"])'),
  ];
  const focusedElement = document.activeElement;
  if (focusedElement && topPanel.contains(focusedElement))
    lastFocusedCentre = centreOf(focusedElement);
  nearestButtonInDirection(buttons, direction)?.focus();
  return true;
});

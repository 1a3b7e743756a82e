import './tool-wheel.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { initAudio } from '../../engine/sound/audio';
import { sfx } from '../../engine/sound/sfx';
import { inside, player } from '../../farm/player';
import { SLOTS, selectTool, slotCount } from '../hotbar';
import { h2Toque } from '../layout';

/** Milliseconds for which the button must be held until the wheel opens. */
const HOLD_TIME = 300;
/** Distance in pixels from the button's edge at which dragging opens the wheel at once. */
const DRAG_DISTANCE = 16;
/** Maximum distance in pixels between the thumb and the tool that it selects. */
const SELECT_DISTANCE = 44;

/** State of the tool wheel, which opens when the Use button is held. */
const toolWheel = {
  /** id of the pointer that holds the button */
  pointerId: null as number | null,
  button: null as HTMLElement | null,
  isOpen: false,
  /** whether the button acts only when the thumb is lifted, because holding it opens the wheel */
  actsOnRelease: false,
  /** index of the slot aimed at, or -1 */
  aimedSlot: -1,
  openTimer: 0,
  /** centre and radius of the button, in window pixels */
  centreX: 0,
  centreY: 0,
  buttonRadius: 0,
  /** centre of each slot, in window pixels */
  slotCentres: [] as { x: number; y: number }[],
};

const wheelElement = document.createElement('div');
wheelElement.id = 'toolWheel';
wheelElement.hidden = true;
document.body.append(wheelElement);

/** Returns the distance of the tools from the button's centre, in pixels; less near the screen's edge. */
const wheelRadiusAt = (centreX: number, centreY: number) =>
  Math.max(120, Math.min(176, centreY - 34, centreX - 34));

/** Returns the positions of the tools: a fan from above the button round to its left, within the screen. */
export function slotPositions(
  centreX: number,
  centreY: number,
  slotTotal: number,
  screenWidth = view.width,
  screenHeight = view.height,
) {
  const wheelRadius = wheelRadiusAt(centreX, centreY);
  return Array.from({ length: slotTotal }, (_, i) => {
    const angle = ((slotTotal > 1 ? 90 + (95 * i) / (slotTotal - 1) : 90) * Math.PI) / 180;
    return {
      x: Math.min(screenWidth - 30, centreX + wheelRadius * Math.cos(angle)),
      y: clamp(centreY - wheelRadius * Math.sin(angle), 30, screenHeight - 30),
    };
  });
}

function openWheel() {
  if (toolWheel.isOpen || toolWheel.pointerId === null) return;
  clearTimeout(toolWheel.openTimer);
  toolWheel.isOpen = true;
  toolWheel.slotCentres = slotPositions(toolWheel.centreX, toolWheel.centreY, SLOTS.length);
  wheelElement.hidden = false;
  drawWheel();
  sfx.pickup();
}

function drawWheel() {
  const { slotCentres, aimedSlot, centreX, centreY } = toolWheel;
  const aimedTool = SLOTS[aimedSlot];
  const wheelRadius = wheelRadiusAt(centreX, centreY);
  render(
    html`
      <p>Solte em cima da ferramenta para trocar</p>
      ${SLOTS.map((slot, i) => {
        const { key, tool } = slot;
        const classes = [
          key ? '' : 'none',
          i === aimedSlot ? 'aimed' : '',
          key && tool === player.tool ? 'held' : '',
        ];
        const { x, y } = slotCentres[i] ?? { x: 0, y: 0 };
        return html`
          <span class="slot ${classes.join(' ')}" style="left:${x}px;top:${y}px">
            ${key ? ico(key) : nothing}<i class="count">${slotCount(slot)}</i>
          </span>
        `;
      })}
      ${
        aimedTool
          ? html`<div class="wheel-name" style="right:${view.width - centreX + wheelRadius + SELECT_DISTANCE}px;top:${centreY - 0.52 * wheelRadius}px">
              <b>${aimedTool.name}</b><small>solte para trocar</small>
            </div>`
          : nothing
      }
    `,
    wheelElement,
  );
}

/** Returns the index of the slot nearest to the thumb, or -1. Empty slots are skipped. */
function findAimedSlot(
  x: number,
  y: number,
  slotCentres: readonly { x: number; y: number }[],
): number {
  let nearestSlot = -1;
  let leastDistance = SELECT_DISTANCE;
  slotCentres.forEach((centre, i) => {
    const distance = Math.hypot(centre.x - x, centre.y - y);
    if (!SLOTS[i]?.key || distance >= leastDistance) return;
    leastDistance = distance;
    nearestSlot = i;
  });
  return nearestSlot;
}

/** Closes the wheel, or stops waiting for it to open. */
export function closeWheel(): void {
  if (toolWheel.pointerId === null) return;
  clearTimeout(toolWheel.openTimer);
  toolWheel.button?.removeAttribute('data-held');
  wheelElement.hidden = true;
  setFields(toolWheel, { pointerId: null, isOpen: false, aimedSlot: -1 });
}

const isOnButton = ({ clientX, clientY }: PointerEvent) =>
  Math.hypot(clientX - toolWheel.centreX, clientY - toolWheel.centreY) <=
  toolWheel.buttonRadius + DRAG_DISTANCE;

/**
 * True if the button acts as soon as it is pressed, as the sword and the fishing rod must. The wheel then opens only by
 * dragging.
 */
const actsImmediately = () =>
  player.tool === 'espada' || player.tool === 'vara' || inside.isAwayFromFarm;

/** Opens the tool wheel when the button with this id is held; `onPress` runs on a short press. */
export function addToolWheel(container: HTMLElement, id: string, onPress: () => void): void {
  const handlePointerDown = (e: PointerEvent) => {
    const button = e.target instanceof Element ? e.target.closest<HTMLElement>(`#${id}`) : null;
    if (!button || !h2Toque() || game.state !== 'playing' || toolWheel.pointerId !== null) return;
    const { left, top, width } = button.getBoundingClientRect();
    const buttonRadius = width / 2;
    const actsOnRelease = !actsImmediately();
    setFields(toolWheel, {
      pointerId: e.pointerId,
      button,
      actsOnRelease,
      centreX: left + buttonRadius,
      centreY: top + buttonRadius,
      buttonRadius,
    });
    if (!actsOnRelease) return;
    e.stopPropagation();
    e.preventDefault();
    initAudio();
    button.setAttribute('data-held', '');
    toolWheel.openTimer = window.setTimeout(openWheel, HOLD_TIME);
  };
  const handlePointerMove = (e: PointerEvent) => {
    if (e.pointerId !== toolWheel.pointerId) return;
    const { clientX: x, clientY: y } = e;
    if (!toolWheel.isOpen && !isOnButton(e)) openWheel();
    if (!toolWheel.isOpen) return;
    const aimedSlot = findAimedSlot(x, y, toolWheel.slotCentres);
    if (aimedSlot === toolWheel.aimedSlot) return;
    toolWheel.aimedSlot = aimedSlot;
    drawWheel();
  };
  const handlePointerUp = (e: PointerEvent) => {
    if (e.pointerId !== toolWheel.pointerId) return;
    const { isOpen: wasOpen, actsOnRelease, aimedSlot } = toolWheel;
    // on a slow page a tap may last long enough to open the wheel: a thumb still on the button means a press
    const isPress = !wasOpen || isOnButton(e);
    closeWheel();
    if (game.state !== 'playing') return;
    if (wasOpen) e.stopPropagation();
    if (aimedSlot >= 0) selectTool(aimedSlot);
    else if (isPress && actsOnRelease) onPress();
  };
  container.addEventListener('pointerdown', handlePointerDown, true);
  // on the window, since the thumb has left the button by the time it aims
  window.addEventListener('pointermove', handlePointerMove, true);
  window.addEventListener('pointerup', handlePointerUp, true);
  window.addEventListener(
    'pointercancel',
    (e) => e.pointerId === toolWheel.pointerId && closeWheel(),
    true,
  );
}

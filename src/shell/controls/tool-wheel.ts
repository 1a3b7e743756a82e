import './tool-wheel.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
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
const wheel = {
  /** id of the pointer that holds the button */
  id: null as number | null,
  button: null as HTMLElement | null,
  open: false,
  /** whether the button's own action waits until the thumb is lifted */
  waits: false,
  /** index of the slot aimed at, or -1 */
  target: -1,
  timer: 0,
  /** centre and radius of the button, in window pixels */
  cx: 0,
  cy: 0,
  r: 0,
  /** centre of each slot, in window pixels */
  places: [] as { x: number; y: number }[],
};

const cover = document.createElement('div');
cover.id = 'toolWheel';
cover.hidden = true;
document.body.append(cover);

/** Returns the distance of the tools from the button's centre, in pixels; less near the screen's edge. */
const radius = (cx: number, cy: number) => Math.max(120, Math.min(176, cy - 34, cx - 34));

/** Returns the positions of the tools: a fan from above the button round to its left, within the screen. */
export function slotPositions(cx: number, cy: number, n: number, w = view.W, h = view.H) {
  const R = radius(cx, cy);
  return Array.from({ length: n }, (_, i) => {
    const turn = ((n > 1 ? 90 + (95 * i) / (n - 1) : 90) * Math.PI) / 180;
    return {
      x: Math.min(w - 30, cx + R * Math.cos(turn)),
      y: clamp(cy - R * Math.sin(turn), 30, h - 30),
    };
  });
}

function openWheel() {
  if (wheel.open || wheel.id === null) return;
  clearTimeout(wheel.timer);
  wheel.open = true;
  wheel.places = slotPositions(wheel.cx, wheel.cy, SLOTS.length);
  cover.hidden = false;
  draw();
  sfx.pickup();
}

function draw() {
  const { places, target, cx, cy } = wheel;
  const named = SLOTS[target];
  const R = radius(cx, cy);
  render(
    html`
      <p>Solte em cima da ferramenta para trocar</p>
      ${SLOTS.map((slot, i) => {
        const { key, tool } = slot;
        const looks = [
          key ? '' : 'none',
          i === target ? 'aimed' : '',
          key && tool === player.tool ? 'held' : '',
        ];
        const { x, y } = places[i] ?? { x: 0, y: 0 };
        return html`
          <span class="slot ${looks.join(' ')}" style="left:${x}px;top:${y}px">
            ${key ? ico(key) : nothing}<i class="count">${slotCount(slot)}</i>
          </span>
        `;
      })}
      ${
        named
          ? html`<div class="wheel-name" style="right:${view.W - cx + R + SELECT_DISTANCE}px;top:${cy - 0.52 * R}px">
              <b>${named.name}</b><small>solte para trocar</small>
            </div>`
          : nothing
      }
    `,
    cover,
  );
}

/** Returns the index of the slot nearest to the thumb, or -1. Empty slots are skipped. */
function findAimedSlot(x: number, y: number, places: readonly { x: number; y: number }[]): number {
  let best = -1;
  let least = SELECT_DISTANCE;
  places.forEach((at, i) => {
    const far = Math.hypot(at.x - x, at.y - y);
    if (!SLOTS[i]?.key || far >= least) return;
    least = far;
    best = i;
  });
  return best;
}

/** Ends the hold and closes the wheel. */
export function closeWheel(): void {
  if (wheel.id === null) return;
  clearTimeout(wheel.timer);
  wheel.button?.removeAttribute('data-held');
  cover.hidden = true;
  set(wheel, { id: null, open: false, target: -1 });
}

const isOnButton = ({ clientX, clientY }: PointerEvent) =>
  Math.hypot(clientX - wheel.cx, clientY - wheel.cy) <= wheel.r + DRAG_DISTANCE;

/**
 * True if the button acts as soon as it is pressed, as the sword and the fishing rod must. The wheel then opens only by
 * dragging.
 */
const actsImmediately = () => player.tool === 'espada' || player.tool === 'vara' || inside.indoors;

/** Opens the tool wheel when the button with this id is held; `act` runs on a short press. */
export function addToolWheel(layer: HTMLElement, id: string, act: () => void): void {
  const down = (e: PointerEvent) => {
    const button = e.target instanceof Element ? e.target.closest<HTMLElement>(`#${id}`) : null;
    if (!button || !h2Toque() || game.state !== 'playing' || wheel.id !== null) return;
    const { left, top, width } = button.getBoundingClientRect();
    const r = width / 2;
    const waits = !actsImmediately();
    set(wheel, { id: e.pointerId, button, waits, cx: left + r, cy: top + r, r });
    if (!waits) return;
    e.stopPropagation();
    e.preventDefault();
    initAudio();
    button.setAttribute('data-held', '');
    wheel.timer = window.setTimeout(openWheel, HOLD_TIME);
  };
  const move = (e: PointerEvent) => {
    if (e.pointerId !== wheel.id) return;
    const { clientX: x, clientY: y } = e;
    if (!wheel.open && !isOnButton(e)) openWheel();
    if (!wheel.open) return;
    const target = findAimedSlot(x, y, wheel.places);
    if (target === wheel.target) return;
    wheel.target = target;
    draw();
  };
  const up = (e: PointerEvent) => {
    if (e.pointerId !== wheel.id) return;
    const { open, waits, target } = wheel;
    // on a slow page a tap may last long enough to open the wheel: a thumb still on the button means a press
    const pressed = !open || isOnButton(e);
    closeWheel();
    if (game.state !== 'playing') return;
    if (open) e.stopPropagation();
    if (target >= 0) selectTool(target);
    else if (pressed && waits) act();
  };
  layer.addEventListener('pointerdown', down, true);
  // on the window, since the thumb has left the button by the time it aims
  window.addEventListener('pointermove', move, true);
  window.addEventListener('pointerup', up, true);
  window.addEventListener('pointercancel', (e) => e.pointerId === wheel.id && closeWheel(), true);
}

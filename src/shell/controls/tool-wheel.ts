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

/** How long the thumb rests before the wheel opens, in ms, and how far off the button opens it at once. */
const HOLD = 300;
const OUT = 16;
/** How near to a tool the thumb must be let go, in pixels. */
const NEAR = 44;

/** The hold on the Use button that changes the tool. */
const wheel = {
  /** the pointer that holds the button */
  id: null as number | null,
  button: null as HTMLElement | null,
  open: false,
  /** what the button does waits until the thumb is lifted */
  waits: false,
  /** the place aimed at, or -1 */
  target: -1,
  timer: 0,
  /** middle of the button, and half its width */
  cx: 0,
  cy: 0,
  r: 0,
  /** where the places stand */
  places: [] as { x: number; y: number }[],
};

const cover = document.createElement('div');
cover.id = 'toolWheel';
cover.hidden = true;
document.body.append(cover);

/** How far from the button's middle the tools stand: less where the screen ends. */
const radius = (cx: number, cy: number) => Math.max(120, Math.min(176, cy - 34, cx - 34));

/** The tools stand in a fan from above the button round to its left, within the screen. */
export function fan(cx: number, cy: number, n: number, w = view.W, h = view.H) {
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
  wheel.places = fan(wheel.cx, wheel.cy, SLOTS.length);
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
          ? html`<div class="wheel-name" style="right:${view.W - cx + R + NEAR}px;top:${cy - 0.52 * R}px">
              <b>${named.name}</b><small>solte para trocar</small>
            </div>`
          : nothing
      }
    `,
    cover,
  );
}

/** The nearest tool to the thumb; empty places are never aimed at. */
function aimedPlace(x: number, y: number, places: readonly { x: number; y: number }[]): number {
  let best = -1;
  let least = NEAR;
  places.forEach((at, i) => {
    const far = Math.hypot(at.x - x, at.y - y);
    if (!SLOTS[i]?.key || far >= least) return;
    least = far;
    best = i;
  });
  return best;
}

/** Ends the hold, and what it has opened. */
export function closeWheel(): void {
  if (wheel.id === null) return;
  clearTimeout(wheel.timer);
  wheel.button?.removeAttribute('data-held');
  cover.hidden = true;
  set(wheel, { id: null, open: false, target: -1 });
}

const onButton = ({ clientX, clientY }: PointerEvent) =>
  Math.hypot(clientX - wheel.cx, clientY - wheel.cy) <= wheel.r + OUT;

/** What needs its moment acts as the thumb comes down; the wheel then opens by dragging out. */
const acts = () => player.tool === 'espada' || player.tool === 'vara' || inside.indoors;

/** Lets a hold on a button open the wheel; `act` is what a short press does. */
export function wheelOn(layer: HTMLElement, id: string, act: () => void): void {
  const down = (e: PointerEvent) => {
    const button = e.target instanceof Element ? e.target.closest<HTMLElement>(`#${id}`) : null;
    if (!button || !h2Toque() || game.state !== 'playing' || wheel.id !== null) return;
    const { left, top, width } = button.getBoundingClientRect();
    const r = width / 2;
    const waits = !acts();
    set(wheel, { id: e.pointerId, button, waits, cx: left + r, cy: top + r, r });
    if (!waits) return;
    e.stopPropagation();
    e.preventDefault();
    initAudio();
    button.setAttribute('data-held', '');
    wheel.timer = window.setTimeout(openWheel, HOLD);
  };
  const move = (e: PointerEvent) => {
    if (e.pointerId !== wheel.id) return;
    const { clientX: x, clientY: y } = e;
    if (!wheel.open && !onButton(e)) openWheel();
    if (!wheel.open) return;
    const target = aimedPlace(x, y, wheel.places);
    if (target === wheel.target) return;
    wheel.target = target;
    draw();
  };
  const up = (e: PointerEvent) => {
    if (e.pointerId !== wheel.id) return;
    const { open, waits, target } = wheel;
    // a tap may seem long on a slow page: whoever still lies on the button means it
    const pressed = !open || onButton(e);
    closeWheel();
    if (game.state !== 'playing') return;
    if (open) e.stopPropagation();
    if (target >= 0) selectTool(target);
    else if (pressed && waits) act();
  };
  layer.addEventListener('pointerdown', down, true);
  // the thumb has left the button by the time it aims
  window.addEventListener('pointermove', move, true);
  window.addEventListener('pointerup', up, true);
  window.addEventListener('pointercancel', (e) => e.pointerId === wheel.id && closeWheel(), true);
}

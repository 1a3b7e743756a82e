import './boat-badge.css';
import { game } from '../../engine/core/game';
import { $, view } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { atEdge, toScreen } from '../../engine/core/stage';
import { spotOf } from '../../engine/world/spots';
import { inside, toPlayer } from '../../farm/player';
import { missaoFeita } from '../../places/story/mission';
import { trilha } from '../../places/story/sign';
import { besideArrows } from '../../shell/edge-arrow';

// A badge over the nearest boat says where it goes, and from the screen's edge where it lies.

/** The little boat: a red hull with a white sail. */
const BARCO_SVG = `
  <svg viewBox="0 0 32 32" aria-hidden="true">
    <path d="M15 4v18" stroke="#6b4426" stroke-width="2.4" stroke-linecap="round"/>
    <path d="M17.4 5.5c5 4 7.6 9 7.8 14h-7.8z" fill="#fff" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M12.8 9.5c-3 3-4.8 6.4-5.3 10h5.3z" fill="#f3e3c0" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
    <path d="M3 21.5h26c-1 4.6-4 7-8 7H11c-4 0-7-2.4-8-7z" fill="#d2493f" stroke="#3a2a1c" stroke-width="1.6" stroke-linejoin="round"/>
  </svg>`;

/** The boats away from the farm, by the ids of their spots, and how far east of those they lie, in metres. */
const BOATS: Record<string, readonly [title: string, east: number]> = {
  barco_volta: ['Voltar para a fazenda', 2],
  ilha_barco: ['Ir à ilha', 1.6],
  ilha_volta: ['Voltar para a fazenda', 2],
};

/** The boat of the place where the player is, and what its badge says. */
export function barcoAqui(): { at: Pos; title: string } | null {
  if (!inside.indoors) {
    const at = spotOf('barco');
    return at ? { at, title: missaoFeita('bosque') ? 'Ir ao porto' : 'Barco do Tonico' } : null;
  }
  const at = inside.place?.spots().find(({ id }) => Object.hasOwn(BOATS, id));
  const [title, east] = BOATS[at?.id ?? ''] ?? ['', 0];
  return at ? { at: { x: at.x + east, z: at.z }, title } : null;
}

const badge = document.createElement('div');
badge.className = 'boat-badge';
badge.hidden = true;
badge.innerHTML = `<i></i>${BARCO_SVG}<b></b>`;
const words = badge.querySelector('b');

/** Metres between which it is seen, and how high over the water it hangs. */
const NEAREST = 1.2;
const FARTHEST = 30;
const HIGH = 2.6;
/** The box on whose edge it stays, in pixels from the window's top and bottom; its arrow's share at the sides. */
const TOP = 70;
const BOTTOM = 140;
const ARROW = 24;
/** The box's middle lies so much higher than the window's. */
const RAISED = (BOTTOM - TOP) / 2;

/** The corner where the farmer's plate and his missions hang: there nothing could be read. */
const corner = { right: 0, bottom: 0, measured: 0 };
/** Half of its own width with the arrow: so far its middle stays from the window's sides. */
let sides = 90;
/** Seconds between two measurings, pixels below it, and the badge's height with its tail. */
const EVERY = 0.5;
const BELOW = 28;
const TALL = 52;

function measureCorner() {
  if (Math.abs(game.time - corner.measured) < EVERY) return;
  const parts = [document.querySelector('.hud-left'), $('hpWrap'), trilha];
  const rects = parts.map((part) => part?.getBoundingClientRect());
  corner.right = Math.max(...rects.map((r) => r?.right ?? 0));
  corner.bottom = Math.max(...rects.map((r) => r?.bottom ?? 0));
  corner.measured = game.time;
  sides = badge.offsetWidth / 2 + ARROW;
}

export function barcoMkFrame(): void {
  const boat = game.state === 'playing' ? barcoAqui() : null;
  const far = boat ? toPlayer(boat.at) : 0;
  badge.hidden = !boat || far < NEAREST || far > FARTHEST;
  if (!boat || badge.hidden) return;
  if (!badge.isConnected) $('floaters')?.append(badge);
  if (words && words.textContent !== boat.title) words.textContent = boat.title;

  const p = toScreen(boat.at.x, HIGH, boat.at.z);
  const { W, H } = view;
  measureCorner();
  const off = !p.ok || p.x < sides || p.x > W - sides || p.y < TOP || p.y > H - BOTTOM;
  badge.classList.toggle('edge', off);
  if (!off) {
    // over a boat behind the corner it hangs beside that, the shorter way
    const right = corner.right + sides - ARROW - p.x;
    const down = corner.bottom + TALL - p.y;
    if (right > 0 && down > 0) p[right < down ? 'x' : 'y'] += Math.min(right, down);
    const bob = view.reduceMotion ? 0 : 4 * Math.sin(performance.now() / 260);
    badge.style.transform = `translate(${p.x}px, ${p.y + bob}px) translate(-50%, -100%)`;
    return;
  }
  p.y += RAISED;
  const edge = atEdge(p, sides, (TOP + BOTTOM) / 2);
  const least = edge.x < corner.right + sides ? corner.bottom + BELOW : 0;
  const y = besideArrows(edge.x, Math.max(least, edge.y - RAISED), sides - ARROW);
  badge.style.transform = `translate(${edge.x}px, ${y}px) translate(-50%, -50%)`;
  badge.style.setProperty('--way', `${edge.turn}rad`);
}

import './edge-arrow.css';
import { game } from '../engine/core/game';
import { whenLeaving } from '../engine/core/later';
import { $, hide, view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { atEdge, toScreen } from '../engine/core/stage';
import { inside } from '../farm/player';
import { freeSpot } from './free-spot';
import { settings } from './settings';

/** What is there, by which an arrow has its colour and sign. */
const SIGNS = { danger: '!', place: '⚒', friend: '☺', goal: '★' };

interface Arrow {
  box: HTMLElement;
  point: Pos;
  label: string;
  /** half the width of its words, in pixels; 0 before they are seen */
  half: number;
}

/** Half the width of an arrow, and the height of its words, in pixels. */
const SIZE = 19;
const LINE = 24;

/** Where an arrow stands on the screen, and its turn from pointing right; a pin has none, but hops so many pixels over its place. */
interface Stand {
  x: number;
  y: number;
  turn?: number;
  hop?: number;
}

/** How each arrow was last put: written anew, even the same costs the page a look at it. */
const stands = new WeakMap<HTMLElement, string>();

/** Lets an arrow with its words stand at a point of the screen, or near it, and cover nothing. */
export function putArrow(
  id: string,
  box: HTMLElement,
  { x, y, turn = 0, hop = 0 }: Stand,
  half: number,
  low = y > view.H / 2,
): void {
  const edge = half + 8;
  const words = Math.max(edge, Math.min(view.W - edge, x));
  const by = freeSpot(id, {
    left: Math.min(x - SIZE, words - half),
    right: Math.max(x + SIZE, words + half),
    top: y - SIZE - (low ? LINE : 0),
    bottom: y + SIZE + (low ? 0 : LINE),
  });
  const at = `${(x + by.x).toFixed(1)}px ${(y + by.y - hop).toFixed(1)}px`;
  const way = Math.round((turn * 180) / Math.PI);
  const aside = Math.round(words - x);
  const stand = [at, way, aside, low, by.none].join();
  if (stands.get(box) === stand) return;
  stands.set(box, stand);
  box.style.visibility = by.none ? 'hidden' : '';
  box.classList.toggle('low', low);
  box.style.translate = at;
  box.style.setProperty('--way', `${way}deg`);
  box.style.setProperty('--by', `${aside}px`);
}

const arrows = new Map<string, Arrow>();

/** Height over the ground that an arrow points at, in metres. */
const HIGH = 1.2;

/**
 * Shows the way to a place of the farm for as long as it is off the screen. With null the arrow of
 * that id goes; called again, it points elsewhere.
 */
export function edgeArrow(
  id: string,
  point: Pos | null,
  kind: keyof typeof SIGNS = 'place',
  label = '',
): void {
  const known = arrows.get(id);
  if (!point) {
    known?.box.remove();
    arrows.delete(id);
    return;
  }
  if (known) {
    known.point = point;
    const text = known.box.lastElementChild;
    if (text && known.label !== label) {
      text.textContent = label;
      set(known, { label, half: 0 });
    }
    return;
  }
  const box = document.createElement('div');
  box.className = `edge-arrow to-${kind}`;
  box.hidden = true;
  box.innerHTML = '<i></i><b></b><small></small>';
  const [, sign, text] = box.children;
  if (sign) sign.textContent = SIGNS[kind];
  if (text) text.textContent = label;
  $('floaters')?.append(box);
  arrows.set(id, { box, point, label, half: 0 });
}

whenLeaving(() => {
  for (const id of [...arrows.keys()]) edgeArrow(id, null);
});

/** How far arrows keep from the window's sides and ends, where bars, stick and buttons lie, in pixels. */
export const edgeMargins = ({ W, H, coarse }: typeof view) => ({
  sides: coarse ? Math.min(190, 0.22 * W) : 46,
  ends: H < 560 ? 88 : 120,
});

/** The side of the square in a computer's lower left corner that the small map takes, in pixels. */
const mapSide = () =>
  view.coarse ? 0 : ((view.H < 560 ? 104 : 132) * settings.mapSize) / 100 + 34;

/** What stands there on the screen is covered by the small map. */
export const underMap = ({ x, y }: { x: number; y: number }) =>
  x < mapSide() && y > view.H - mapSide();

/** So near to the window's edge, in pixels, a thing counts as seen. */
export const BARELY = 24;

/** Places beyond the farm lie east of this, in metres. */
const BEYOND = 250;

/** Keeps every arrow on its way, each frame. */
export function edgeArrowsFrame(): void {
  if (!arrows.size) return;
  const outdoors = game.state !== 'menu' && (!inside.indoors || inside.inMine);
  const { W, H } = view;
  const { sides, ends } = edgeMargins(view);
  for (const [id, arrow] of arrows) {
    const { box, point } = arrow;
    const at = toScreen(point.x, HIGH, point.z);
    const { x, y, ok } = at;
    const free = x > BARELY && x < W - BARELY && y > 2 * BARELY && y < H - ends + BARELY;
    const seen = ok && free && !underMap(at);
    hide(box, !outdoors || seen || point.x > BEYOND !== inside.inMine);
    if (box.hidden) continue;
    // measuring halts the page: without words there is nothing to measure
    if (arrow.label) arrow.half ||= (box.lastElementChild?.clientWidth ?? 0) / 2;
    putArrow(`seta ${id}`, box, atEdge(at, sides, ends), arrow.half);
  }
}

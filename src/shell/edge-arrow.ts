import './edge-arrow.css';
import { game } from '../engine/core/game';
import { onLeaveFarm } from '../engine/core/later';
import { $, setHidden, view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { edgeArrowPosition, toScreen } from '../engine/core/stage';
import { inside } from '../farm/player';
import { freeSpot } from './free-spot';
import { settings } from './settings';

/** Signs of the arrows, by the kind of thing they point at. The kind also sets the colour. */
const SIGNS = { danger: '!', place: '⚒', friend: '☺', goal: '★' };

interface Arrow {
  box: HTMLElement;
  point: Pos;
  label: string;
  /** half the width of its label, in pixels; 0 until it is measured */
  half: number;
}

/** Half the width of an arrow, in pixels. */
const HALF_WIDTH = 19;
/** Height of an arrow's label, in pixels. */
const LABEL_HEIGHT = 24;

/**
 * Position of an arrow on the screen, and its rotation from pointing right. A pin has no rotation, but hops `hop`
 * pixels above its place.
 */
interface ArrowPosition {
  x: number;
  y: number;
  turn?: number;
  hop?: number;
}

/** The last position written for each arrow: writing the same again would still cost the browser time. */
const lastPositions = new WeakMap<HTMLElement, string>();

/** Places an arrow with its label at a point of the screen, or as near as possible without covering anything. */
export function placeArrow(
  id: string,
  box: HTMLElement,
  { x, y, turn = 0, hop = 0 }: ArrowPosition,
  half: number,
  low = y > view.H / 2,
): void {
  const edge = half + 8;
  const words = Math.max(edge, Math.min(view.W - edge, x));
  const by = freeSpot(id, {
    left: Math.min(x - HALF_WIDTH, words - half),
    right: Math.max(x + HALF_WIDTH, words + half),
    top: y - HALF_WIDTH - (low ? LABEL_HEIGHT : 0),
    bottom: y + HALF_WIDTH + (low ? 0 : LABEL_HEIGHT),
  });
  const at = `${(x + by.x).toFixed(1)}px ${(y + by.y - hop).toFixed(1)}px`;
  const way = Math.round((turn * 180) / Math.PI);
  const aside = Math.round(words - x);
  const stand = [at, way, aside, low, by.none].join();
  if (lastPositions.get(box) === stand) return;
  lastPositions.set(box, stand);
  box.style.visibility = by.none ? 'hidden' : '';
  box.classList.toggle('low', low);
  box.style.translate = at;
  box.style.setProperty('--way', `${way}deg`);
  box.style.setProperty('--by', `${aside}px`);
}

const arrows = new Map<string, Arrow>();

/** Height above the ground at which an arrow points, in metres. */
const TARGET_HEIGHT = 1.2;

/**
 * Shows an arrow to a place on the farm while that place is off the screen. Called again with the same id, it changes
 * the arrow; with null, it removes it.
 */
export function setEdgeArrow(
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

onLeaveFarm(() => {
  for (const id of [...arrows.keys()]) setEdgeArrow(id, null);
});

/** Returns how far arrows stay from the window's edges, in pixels: bars, stick and buttons are there. */
export const edgeMargins = ({ W, H, coarse }: typeof view) => ({
  sides: coarse ? Math.min(190, 0.22 * W) : 46,
  ends: H < 560 ? 88 : 120,
});

/** Returns the side of the square that the minimap takes in the lower left corner on a computer, in pixels. */
const minimapSide = () =>
  view.coarse ? 0 : ((view.H < 560 ? 104 : 132) * settings.mapSize) / 100 + 34;

/** True if the minimap covers this point of the screen. */
export const isUnderMinimap = ({ x, y }: { x: number; y: number }) =>
  x < minimapSide() && y > view.H - minimapSide();

/** Distance from the window's edge, in pixels, at which a thing counts as visible. */
export const VISIBLE_MARGIN = 24;

/** East of this x, in metres, lie the places beyond the farm. */
const FARM_EAST_EDGE = 250;

/** Updates all arrows. Runs every frame. */
export function updateEdgeArrows(): void {
  if (!arrows.size) return;
  const outdoors = game.state !== 'menu' && (!inside.indoors || inside.inMine);
  const { W, H } = view;
  const { sides, ends } = edgeMargins(view);
  for (const [id, arrow] of arrows) {
    const { box, point } = arrow;
    const at = toScreen(point.x, TARGET_HEIGHT, point.z);
    const { x, y, ok } = at;
    const free =
      x > VISIBLE_MARGIN &&
      x < W - VISIBLE_MARGIN &&
      y > 2 * VISIBLE_MARGIN &&
      y < H - ends + VISIBLE_MARGIN;
    const seen = ok && free && !isUnderMinimap(at);
    setHidden(box, !outdoors || seen || point.x > FARM_EAST_EDGE !== inside.inMine);
    if (box.hidden) continue;
    // measuring forces a layout, so arrows without a label are skipped
    if (arrow.label) arrow.half ||= (box.lastElementChild?.clientWidth ?? 0) / 2;
    placeArrow(`seta ${id}`, box, edgeArrowPosition(at, sides, ends), arrow.half);
  }
}

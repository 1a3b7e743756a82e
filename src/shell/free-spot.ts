import { clamp } from '../engine/core/maths';
import { $, view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { toScreen } from '../engine/core/stage';
import { heardNow } from '../engine/page/says';
import { player } from '../farm/player';

// Words and signs that belong to a place of the world lie as near to it as they can without covering
// a control, who speaks at the top or over the tools, the farmer, whom he talks with, or one another.

/** A part of the window, in pixels. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const alike = (name: string) => document.getElementsByClassName(name);
/**
 * What words keep off: single things, all that lies in a box, and whatever bears a class. The page is asked
 * so often that one selector for them all would be too slow.
 */
const KEPT = {
  ids: ['hpWrap', 'buffBar', 'netBox', 'taskTip', 'stickBase', 'chat'],
  boxes: ['saysTop', 'saysLow', 'trilha', 'miniMap'],
  classes: [
    alike('hud-left'),
    alike('tm-plate'),
    alike('tm-notice'),
    alike('hud-btn'),
    alike('place-bar'),
    alike('thumb'),
    alike('tut-card'),
  ],
};

function keptElements(): Element[] {
  const { ids, boxes, classes } = KEPT;
  const hand = document.querySelector('#tut > .tut-hand > svg');
  return [
    ...ids.map((id) => $(id)),
    hand,
    ...boxes.flatMap((id) => [...($(id)?.children ?? [])]),
    ...classes.flatMap((list) => [...list]),
  ].filter((one) => one !== null);
}

/** Milliseconds between two looks at where all that lies. Who begins to speak is seen at once. */
const MEASURE = 250;
const kept = { boxes: [] as Box[], at: Number.NEGATIVE_INFINITY };

function measure() {
  kept.boxes = keptElements().flatMap((one) => {
    const box = one.getBoundingClientRect();
    return box.width && getComputedStyle(one).visibility === 'visible' ? box : [];
  });
}

/** What the interface covers of the farm. Measured once the picture is drawn: in its middle the page would be laid out twice. */
export function keptBoxes(): readonly Box[] {
  const now = performance.now();
  if (now - kept.at > MEASURE) {
    kept.at = now;
    window.setTimeout(measure);
  }
  return kept.boxes;
}

heardNow.after(() => {
  kept.at = Number.NEGATIVE_INFINITY;
});

/** Who is seen whole: the farmer, and whoever else says so. */
export const SEEN_WHOLE: (() => Pos | undefined)[] = [() => player.pos];

/** Metres of a person up to his hat's brim, as the camera sees it from above, and half of his width as a share. */
const PERSON = 2.15;
const SLIM = 0.27;

/** Where somebody who stands there is on the screen; nowhere when that is behind the camera. */
export function bodyAt({ x, z }: Pos): Box | null {
  const { x: middle, y: bottom, ok } = toScreen(x, 0, z);
  const { y: top } = toScreen(x, PERSON, z);
  const half = SLIM * (bottom - top);
  return ok ? { left: middle - half, right: middle + half, top, bottom } : null;
}

const bodies = { boxes: [] as Box[], at: 0 };

/** Where the farmer and who speaks stand on the screen, once for each picture. */
function bodyBoxes(): readonly Box[] {
  const now = performance.now();
  if (now - bodies.at < 8) return bodies.boxes;
  bodies.at = now;
  bodies.boxes = SEEN_WHOLE.flatMap((who) => {
    const at = who();
    return (at && bodyAt(at)) ?? [];
  });
  return bodies.boxes;
}

/** Who speaks stands so low that a line over the tools would cover him. */
export const speakerIsLow = () => bodyBoxes().some(({ bottom }) => bottom > 0.72 * view.H);

/** Words or an arrow, where they lie now. */
interface Sign extends Box {
  /** how far that is from where they belong */
  x: number;
  y: number;
  /** there is no room for them now */
  none: boolean;
  /** they are one of many in a row, which make no room for one another */
  row: boolean;
  /** when a nearer spot was last sought, and when they were last seen, in ms */
  sought: number;
  seen: number;
}
const signs = new Map<string, Sign>();

const newSign = ({ left, top, right, bottom }: Box, row = false): Sign => {
  const seen = performance.now();
  return { left, top, right, bottom, x: 0, y: 0, none: false, row, sought: 0, seen };
};

/** What somebody says comes first: the other words make room for it. */
export const SPEECH = 'fala';

/** Words that can't move, on a board for one: the others make room for them. Call it in each frame. */
export const standsFast = (id: string, at: Box) => void signs.set(id, newSign(at));

/** Milliseconds for which a sign keeps its spot before a nearer one is sought. */
const EVERY = 100;
/** Pixels between a sign and what lies beside it, and from the window's edge. */
const GAP = 6;

const meets = (a: Box, x: number, y: number, b: Box, gap = GAP) =>
  a.left + x < b.right + gap &&
  a.right + x > b.left - gap &&
  a.top + y < b.bottom + gap &&
  a.bottom + y > b.top - gap;

/**
 * How far a sign has to move from where it belongs, in pixels, to cover nothing, nor what it is
 * about; `none`: it finds no room now. One of a row moves `most` pixels: farther away it would speak
 * of its neighbour.
 */
export function freeSpot(
  id: string,
  wants: Box,
  about?: Box,
  most = Infinity,
): { x: number; y: number; none: boolean } {
  const now = performance.now();
  const known = signs.get(id);
  if (known && now - known.sought < EVERY && belongsThere(known, wants)) {
    known.seen = now;
    return known;
  }
  const sign = known ?? newSign(wants, most < Infinity);
  if (!known) signs.set(id, sign);
  const all = [...keptBoxes(), ...bodyBoxes()];
  if (about) all.push(about);
  for (const [key, other] of id === SPEECH ? [] : signs) {
    if (other === sign) continue;
    if (now - other.seen > 2 * EVERY) signs.delete(key);
    else if (!(other.none || (sign.row && other.row)) || key === SPEECH) all.push(other);
  }
  const home = inWindow(wants);
  const taken = all.filter((b) => meets(wants, home.x, home.y, b, GAP + most));
  const free = (x: number, y: number) => !taken.some((b) => meets(wants, x, y, b));
  const stays = sign.none || (within(wants, sign.x, sign.y) && free(sign.x, sign.y));
  if (now - sign.sought > EVERY || !stays) {
    sign.sought = now;
    const last = { x: sign.x, y: sign.y };
    set(sign, nearest(wants, taken, free, last, most));
    if (sign.none && id === SPEECH) set(sign, leastCovered(wants, taken, last));
  }
  sign.seen = now;
  sign.left = wants.left + sign.x;
  sign.right = wants.right + sign.x;
  sign.top = wants.top + sign.y;
  sign.bottom = wants.bottom + sign.y;
  return sign;
}

/** A sign's place in the world is where it was when its spot was found: nothing else moves so fast. */
const belongsThere = (sign: Sign, { left, top, right, bottom }: Box) =>
  Math.abs(sign.left - sign.x - left) < 0.1 &&
  Math.abs(sign.top - sign.y - top) < 0.1 &&
  Math.abs(sign.right - sign.x - right) < 0.1 &&
  Math.abs(sign.bottom - sign.y - bottom) < 0.1;

const within = ({ left, top, right, bottom }: Box, x: number, y: number) =>
  left + x >= GAP && right + x <= view.W - GAP && top + y >= GAP && bottom + y <= view.H - GAP;

/** From where it belongs back into the window. */
const inWindow = ({ left, top, right, bottom }: Box) => ({
  x: clamp(0, GAP - left, view.W - GAP - right),
  y: clamp(0, GAP - top, view.H - GAP - bottom),
});

/** Beside, over or under something that is taken, or where it belongs or was. */
function besideTaken(wants: Box, taken: readonly Box[], last: { x: number; y: number }) {
  const { left, top, right, bottom } = wants;
  const home = inWindow(wants);
  const out = GAP + 1;
  const beside = (b: Box) => [b.left - right - out, b.right - left + out];
  const over = (b: Box) => [b.top - bottom - out, b.bottom - top + out];
  return {
    xs: [last.x, home.x, ...taken.flatMap(beside)],
    ys: [last.y, home.y, ...taken.flatMap(over)],
  };
}

const overlapOf = (a: Box, x: number, y: number, b: Box) =>
  Math.max(0, Math.min(a.right + x, b.right) - Math.max(a.left + x, b.left)) *
  Math.max(0, Math.min(a.bottom + y, b.bottom) - Math.max(a.top + y, b.top));

/** What somebody says is read even where it finds no room: it covers as little as it can, people least of all. */
function leastCovered(wants: Box, taken: readonly Box[], last: { x: number; y: number }) {
  const { xs, ys } = besideTaken(wants, taken, last);
  const all = [...taken, ...bodyBoxes(), ...bodyBoxes()];
  let best = inWindow(wants);
  let cost = Infinity;
  for (const x of xs) {
    for (const y of ys) {
      if (!within(wants, x, y)) continue;
      const covers = all.reduce((sum, b) => sum + overlapOf(wants, x, y, b), 0);
      const far = Math.hypot(x, y) + Math.hypot(x - last.x, y - last.y);
      if (covers + 20 * far >= cost) continue;
      best = { x, y };
      cost = covers + 20 * far;
    }
  }
  return best;
}

/** The shortest way out of all that is taken; it rather stays where it was than jump to and fro. */
function nearest(
  wants: Box,
  taken: readonly Box[],
  free: (x: number, y: number) => boolean,
  last: { x: number; y: number },
  most: number,
) {
  const home = inWindow(wants);
  if (free(home.x, home.y)) return { ...home, none: false };
  const { xs, ys } = besideTaken(wants, taken, last);
  let best = { ...home, none: true };
  let cost = most;
  for (const x of xs) {
    if (Math.abs(x - home.x) >= cost) continue;
    for (const y of ys) {
      if (Math.abs(y - home.y) >= cost) continue;
      const far = Math.hypot(x - home.x, y - home.y) + 0.3 * Math.hypot(x - last.x, y - last.y);
      if (far >= cost || !within(wants, x, y) || !free(x, y)) continue;
      best = { x, y, none: false };
      cost = far;
    }
  }
  return best;
}

/** How large words in the world are, in pixels; asking for it while a picture is drawn would cost a layout. */
const sizes = new WeakMap<Element, { w: number; h: number }>();
const sized = new ResizeObserver((changed) => {
  for (const { target } of changed) {
    const { offsetWidth: w, offsetHeight: h } = target as HTMLElement;
    sizes.set(target, { w, h });
  }
});

/**
 * Lets words float over a point that is in the window, or as near to it as there is room, but for one of
 * a row no farther than `most` pixels. Call it in each frame.
 */
export function floatOver(
  id: string,
  words: HTMLElement,
  { x, y, ok = true }: { x: number; y: number; ok?: boolean },
  most?: number,
): void {
  if (!sizes.has(words)) {
    sizes.set(words, { w: 0, h: 0 });
    sized.observe(words);
  }
  const { w, h } = sizes.get(words) ?? { w: 0, h: 0 };
  const there = ok && w > 0 && x > 0 && x < view.W && y > 0 && y < view.H + h;
  if (!there) {
    words.style.visibility = 'hidden';
    return;
  }
  const left = x - w / 2;
  const top = y - h;
  const by = freeSpot(id, { left, top, right: left + w, bottom: y }, undefined, most);
  words.style.visibility = by.none ? 'hidden' : '';
  words.style.transform = `translate(${left + by.x}px, ${top + by.y}px)`;
}

import { clamp } from '../engine/core/maths';
import { $, view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { set } from '../engine/core/set';
import { toScreen } from '../engine/core/stage';
import { messagesChanged } from '../engine/page/says';
import { player } from '../farm/player';

// Places labels and arrows that belong to a point of the world. They stay as near to it as possible without covering
// controls, messages, the player, the person the player talks to, or one another.

/** A rectangle of the window, in pixels. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const byClass = (name: string) => document.getElementsByClassName(name);
/**
 * Elements that labels must not cover: single elements by id, all children of a container, and everything with a class.
 * They are looked up so often that one selector for all of them would be too slow.
 */
const KEEP_CLEAR = {
  ids: ['hpWrap', 'buffBar', 'netBox', 'taskTip', 'stickBase', 'chat'],
  boxes: ['saysTop', 'saysLow', 'trilha', 'miniMap'],
  classes: [
    byClass('hud-left'),
    byClass('tm-plate'),
    byClass('tm-notice'),
    byClass('hud-btn'),
    byClass('place-bar'),
    byClass('thumb'),
    byClass('tut-card'),
  ],
};

function elementsToKeepClear(): Element[] {
  const { ids, boxes, classes } = KEEP_CLEAR;
  const hand = document.querySelector('#tut > .tut-hand > svg');
  return [
    ...ids.map((id) => $(id)),
    hand,
    ...boxes.flatMap((id) => [...($(id)?.children ?? [])]),
    ...classes.flatMap((list) => [...list]),
  ].filter((one) => one !== null);
}

/** Milliseconds between two measurements of those elements. A new message is measured at once. */
const MEASURE_INTERVAL = 250;
const measured = { boxes: [] as Box[], at: Number.NEGATIVE_INFINITY };

function measureBoxes() {
  measured.boxes = elementsToKeepClear().flatMap((one) => {
    const box = one.getBoundingClientRect();
    return box.width && getComputedStyle(one).visibility === 'visible' ? box : [];
  });
}

/**
 * Returns the rectangles that the interface covers. They are measured after the frame: in the middle of it, the browser
 * would have to compute the layout twice.
 */
export function interfaceBoxes(): readonly Box[] {
  const now = performance.now();
  if (now - measured.at > MEASURE_INTERVAL) {
    measured.at = now;
    window.setTimeout(measureBoxes);
  }
  return measured.boxes;
}

messagesChanged.after(() => {
  measured.at = Number.NEGATIVE_INFINITY;
});

/** Functions that return the people whom labels must not cover: the player, and those that other modules add. */
export const PEOPLE_TO_KEEP_CLEAR: (() => Pos | undefined)[] = [() => player.pos];

/** Height of a person up to the hat's brim, in metres, as seen from the camera above. */
const PERSON_HEIGHT = 2.15;
/** Half of a person's width, as a share of that height. */
const HALF_WIDTH_SHARE = 0.27;

/** Returns the rectangle of a person at this point on the screen, or null if the point is behind the camera. */
export function personBox({ x, z }: Pos): Box | null {
  const { x: middle, y: bottom, ok } = toScreen(x, 0, z);
  const { y: top } = toScreen(x, PERSON_HEIGHT, z);
  const half = HALF_WIDTH_SHARE * (bottom - top);
  return ok ? { left: middle - half, right: middle + half, top, bottom } : null;
}

const people = { boxes: [] as Box[], at: 0 };

/** Returns the rectangles of the people whom labels must not cover. Computed once a frame. */
function peopleBoxes(): readonly Box[] {
  const now = performance.now();
  if (now - people.at < 8) return people.boxes;
  people.at = now;
  people.boxes = PEOPLE_TO_KEEP_CLEAR.flatMap((who) => {
    const at = who();
    return (at && personBox(at)) ?? [];
  });
  return people.boxes;
}

/** True if one of these people is so low on the screen that a line over the hotbar would cover them. */
export const isSpeakerLow = () => peopleBoxes().some(({ bottom }) => bottom > 0.72 * view.H);

/** A label or an arrow, and its current rectangle. */
interface Sign extends Box {
  /** its offset from where it belongs, in pixels */
  x: number;
  y: number;
  /** whether there is no room for it now */
  none: boolean;
  /** whether it is one of many in a row, which may cover one another */
  row: boolean;
  /** when a nearer spot was last searched, and when it was last updated, in ms */
  sought: number;
  seen: number;
}
const signs = new Map<string, Sign>();

const newSign = ({ left, top, right, bottom }: Box, row = false): Sign => {
  const seen = performance.now();
  return { left, top, right, bottom, x: 0, y: 0, none: false, row, sought: 0, seen };
};

/** Id of the speech bubble: the other signs make room for it. */
export const SPEECH = 'fala';

/** Registers a sign that can't move, such as text on a board: the others make room for it. Call it every frame. */
export const addFixedSign = (id: string, at: Box) => void signs.set(id, newSign(at));

/** Milliseconds for which a sign keeps its spot before a nearer one is searched. */
const SEARCH_INTERVAL = 100;
/** Pixels between a sign and other things, and to the window's edge. */
const GAP = 6;

/** True if `a`, moved by x and y, comes nearer to `b` than the gap. */
const isTooClose = (a: Box, x: number, y: number, b: Box, gap = GAP) =>
  a.left + x < b.right + gap &&
  a.right + x > b.left - gap &&
  a.top + y < b.bottom + gap &&
  a.bottom + y > b.top - gap;

/**
 * Returns how far a sign must move from where it belongs, in pixels, so that it covers nothing, not even `about`, the
 * thing it describes. `none`: there is no room for it now. A sign in a row moves by less than `maxMove` pixels: farther
 * away, it would seem to belong to its neighbour.
 */
export function freeSpot(
  id: string,
  wants: Box,
  about?: Box,
  maxMove = Infinity,
): { x: number; y: number; none: boolean } {
  const now = performance.now();
  const known = signs.get(id);
  if (known && now - known.sought < SEARCH_INTERVAL && hasNotMoved(known, wants)) {
    known.seen = now;
    return known;
  }
  const sign = known ?? newSign(wants, maxMove < Infinity);
  if (!known) signs.set(id, sign);
  const all = [...interfaceBoxes(), ...peopleBoxes()];
  if (about) all.push(about);
  for (const [key, other] of id === SPEECH ? [] : signs) {
    if (other === sign) continue;
    if (now - other.seen > 2 * SEARCH_INTERVAL) signs.delete(key);
    else if (!(other.none || (sign.row && other.row)) || key === SPEECH) all.push(other);
  }
  const home = offsetIntoWindow(wants);
  const taken = all.filter((b) => isTooClose(wants, home.x, home.y, b, GAP + maxMove));
  const free = (x: number, y: number) => !taken.some((b) => isTooClose(wants, x, y, b));
  const stays = sign.none || (isInWindow(wants, sign.x, sign.y) && free(sign.x, sign.y));
  if (now - sign.sought > SEARCH_INTERVAL || !stays) {
    sign.sought = now;
    const last = { x: sign.x, y: sign.y };
    set(sign, nearestFreeOffset(wants, taken, free, last, maxMove));
    if (sign.none && id === SPEECH) set(sign, leastCoveringOffset(wants, taken, last));
  }
  sign.seen = now;
  sign.left = wants.left + sign.x;
  sign.right = wants.right + sign.x;
  sign.top = wants.top + sign.y;
  sign.bottom = wants.bottom + sign.y;
  return sign;
}

/** True if the place where a sign belongs hasn't moved since its spot was found. */
const hasNotMoved = (sign: Sign, { left, top, right, bottom }: Box) =>
  Math.abs(sign.left - sign.x - left) < 0.1 &&
  Math.abs(sign.top - sign.y - top) < 0.1 &&
  Math.abs(sign.right - sign.x - right) < 0.1 &&
  Math.abs(sign.bottom - sign.y - bottom) < 0.1;

const isInWindow = ({ left, top, right, bottom }: Box, x: number, y: number) =>
  left + x >= GAP && right + x <= view.W - GAP && top + y >= GAP && bottom + y <= view.H - GAP;

/** Returns the offset that moves a rectangle back into the window. */
const offsetIntoWindow = ({ left, top, right, bottom }: Box) => ({
  x: clamp(0, GAP - left, view.W - GAP - right),
  y: clamp(0, GAP - top, view.H - GAP - bottom),
});

/**
 * Returns the offsets to try: beside, above and below everything in the way, where the sign belongs, and where it was.
 */
function offsetsToTry(wants: Box, taken: readonly Box[], last: { x: number; y: number }) {
  const { left, top, right, bottom } = wants;
  const home = offsetIntoWindow(wants);
  const out = GAP + 1;
  const beside = (b: Box) => [b.left - right - out, b.right - left + out];
  const over = (b: Box) => [b.top - bottom - out, b.bottom - top + out];
  return {
    xs: [last.x, home.x, ...taken.flatMap(beside)],
    ys: [last.y, home.y, ...taken.flatMap(over)],
  };
}

const overlapArea = (a: Box, x: number, y: number, b: Box) =>
  Math.max(0, Math.min(a.right + x, b.right) - Math.max(a.left + x, b.left)) *
  Math.max(0, Math.min(a.bottom + y, b.bottom) - Math.max(a.top + y, b.top));

/**
 * Returns the best offset for speech that finds no room: it must be readable, so it covers as little as possible,
 * people least of all.
 */
function leastCoveringOffset(wants: Box, taken: readonly Box[], last: { x: number; y: number }) {
  const { xs, ys } = offsetsToTry(wants, taken, last);
  const all = [...taken, ...peopleBoxes(), ...peopleBoxes()];
  let best = offsetIntoWindow(wants);
  let cost = Infinity;
  for (const x of xs) {
    for (const y of ys) {
      if (!isInWindow(wants, x, y)) continue;
      const covers = all.reduce((sum, b) => sum + overlapArea(wants, x, y, b), 0);
      const far = Math.hypot(x, y) + Math.hypot(x - last.x, y - last.y);
      if (covers + 20 * far >= cost) continue;
      best = { x, y };
      cost = covers + 20 * far;
    }
  }
  return best;
}

/**
 * Returns the shortest offset to a free spot. Staying near the last one counts, too, so that signs don't jump to and
 * fro.
 */
function nearestFreeOffset(
  wants: Box,
  taken: readonly Box[],
  free: (x: number, y: number) => boolean,
  last: { x: number; y: number },
  maxMove: number,
) {
  const home = offsetIntoWindow(wants);
  if (free(home.x, home.y)) return { ...home, none: false };
  const { xs, ys } = offsetsToTry(wants, taken, last);
  let best = { ...home, none: true };
  let cost = maxMove;
  for (const x of xs) {
    if (Math.abs(x - home.x) >= cost) continue;
    for (const y of ys) {
      if (Math.abs(y - home.y) >= cost) continue;
      const far = Math.hypot(x - home.x, y - home.y) + 0.3 * Math.hypot(x - last.x, y - last.y);
      if (far >= cost || !isInWindow(wants, x, y) || !free(x, y)) continue;
      best = { x, y, none: false };
      cost = far;
    }
  }
  return best;
}

/** Sizes of labels, in pixels. They are observed, since reading them while a frame is drawn would force a layout. */
const sizes = new WeakMap<Element, { w: number; h: number }>();
const sizeObserver = new ResizeObserver((changed) => {
  for (const { target } of changed) {
    const { offsetWidth: w, offsetHeight: h } = target as HTMLElement;
    sizes.set(target, { w, h });
  }
});

/**
 * Places a label above a point of the window, or as near to it as there is room; one in a row is moved by less than
 * `maxMove` pixels. Call it every frame.
 */
export function floatLabel(
  id: string,
  words: HTMLElement,
  { x, y, ok = true }: { x: number; y: number; ok?: boolean },
  maxMove?: number,
): void {
  if (!sizes.has(words)) {
    sizes.set(words, { w: 0, h: 0 });
    sizeObserver.observe(words);
  }
  const { w, h } = sizes.get(words) ?? { w: 0, h: 0 };
  const there = ok && w > 0 && x > 0 && x < view.W && y > 0 && y < view.H + h;
  if (!there) {
    words.style.visibility = 'hidden';
    return;
  }
  const left = x - w / 2;
  const top = y - h;
  const by = freeSpot(id, { left, top, right: left + w, bottom: y }, undefined, maxMove);
  words.style.visibility = by.none ? 'hidden' : '';
  words.style.transform = `translate(${left + by.x}px, ${top + by.y}px)`;
}

import { clamp } from '../engine/core/maths';
import { $, view } from '../engine/core/page';
import type { Pos } from '../engine/core/points';
import { setFields } from '../engine/core/set';
import { toScreen } from '../engine/core/stage';
import { messagesChanged } from '../engine/page/messages';
import { player } from '../farm/player';

// Places labels and arrows that belong to a point of the world. They stay as near to that point as possible without
// covering controls, messages, the player, the person the player talks to, or one another. In this file, "label" also
// means arrows and speech bubbles.

/** A rectangle of the window, in pixels. */
export interface ScreenRect {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const elementsWithClass = (name: string) => document.getElementsByClassName(name);
/**
 * Elements that labels must not cover: single elements by id, all children of some containers, and all elements with
 * some classes. They are looked up so often that a single selector for all of them would be too slow.
 */
const ELEMENTS_TO_KEEP_CLEAR = {
  // the player's health, effects of food, the multiplayer room, the next task, the joystick and the chat
  elementIds: ['hpWrap', 'buffBar', 'netBox', 'taskTip', 'stickBase', 'chat'],
  // messages at the top and the bottom of the screen, missions and the small map
  containerIds: ['saysTop', 'saysLow', 'trilha', 'miniMap'],
  elementLists: [
    elementsWithClass('hud-left'),
    elementsWithClass('tm-plate'), // the players of the group
    elementsWithClass('tm-notice'), // what they do
    elementsWithClass('hud-btn'),
    elementsWithClass('place-bar'),
    elementsWithClass('thumb'),
    elementsWithClass('tut-card'),
  ],
};

function elementsToKeepClear(): Element[] {
  const { elementIds, containerIds, elementLists } = ELEMENTS_TO_KEEP_CLEAR;
  const tutorialHand = document.querySelector('#tut > .tut-hand > svg');
  return [
    ...elementIds.map((id) => $(id)),
    tutorialHand,
    ...containerIds.flatMap((id) => [...($(id)?.children ?? [])]),
    ...elementLists.flatMap((list) => [...list]),
  ].filter((element) => element !== null);
}

/** Milliseconds between two measurements of the interface. A new message triggers a measurement at once. */
const MEASURE_INTERVAL = 250;
const lastMeasurement = { rects: [] as ScreenRect[], time: Number.NEGATIVE_INFINITY };

function measureInterface() {
  lastMeasurement.rects = elementsToKeepClear().flatMap((element) => {
    const rect = element.getBoundingClientRect();
    return rect.width && getComputedStyle(element).visibility === 'visible' ? rect : [];
  });
}

/**
 * Returns the rectangles that the interface covers. They are measured after the frame: in the middle of it, the browser
 * would have to compute the layout twice.
 */
export function interfaceRects(): readonly ScreenRect[] {
  const now = performance.now();
  if (now - lastMeasurement.time > MEASURE_INTERVAL) {
    lastMeasurement.time = now;
    window.setTimeout(measureInterface);
  }
  return lastMeasurement.rects;
}

messagesChanged.after(() => {
  lastMeasurement.time = Number.NEGATIVE_INFINITY;
});

/** Functions that return the positions of people whom labels must not cover. Other modules add theirs. */
export const PEOPLE_TO_KEEP_CLEAR: (() => Pos | undefined)[] = [() => player.pos];

/** Height of a person up to the hat's brim, in metres, as seen from the camera above. */
const PERSON_HEIGHT = 2.15;
/** Half of a person's width, as a share of their height. */
const HALF_WIDTH_SHARE = 0.27;

/** Returns the part of the screen that a person at this point covers, or null if the point is behind the camera. */
export function personRect({ x, z }: Pos): ScreenRect | null {
  const { x: middle, y: bottom, isInFront } = toScreen(x, 0, z);
  const { y: top } = toScreen(x, PERSON_HEIGHT, z);
  const halfWidth = HALF_WIDTH_SHARE * (bottom - top);
  return isInFront ? { left: middle - halfWidth, right: middle + halfWidth, top, bottom } : null;
}

const lastPeopleMeasurement = { rects: [] as ScreenRect[], time: 0 };

/** Returns the rectangles of the people whom labels must not cover. Computed once a frame. */
function peopleRects(): readonly ScreenRect[] {
  const now = performance.now();
  if (now - lastPeopleMeasurement.time < 8) return lastPeopleMeasurement.rects;
  lastPeopleMeasurement.time = now;
  lastPeopleMeasurement.rects = PEOPLE_TO_KEEP_CLEAR.flatMap((getPosition) => {
    const position = getPosition();
    return (position && personRect(position)) ?? [];
  });
  return lastPeopleMeasurement.rects;
}

/**
 * True if the player, or somebody the player talks to, is so low on the screen that a message above the hotbar would
 * cover them.
 */
export const isAnybodyLowOnScreen = () =>
  peopleRects().some(({ bottom }) => bottom > 0.72 * view.height);

/** A label and its current rectangle, which includes the offset (`x`, `y`). */
interface PlacedLabel extends ScreenRect {
  /** offset from the label's ideal position, in pixels */
  x: number;
  y: number;
  /** true while there is no room for the label */
  hasNoRoom: boolean;
  /** true for labels in a row, such as those along a fence: they may cover one another */
  isInRow: boolean;
  /** when a better position was last searched for, and when the label was last updated, in ms */
  searchedAt: number;
  updatedAt: number;
}
const placedLabels = new Map<string, PlacedLabel>();

const createPlacedLabel = (
  { left, top, right, bottom }: ScreenRect,
  isInRow = false,
): PlacedLabel => {
  const updatedAt = performance.now();
  return {
    left,
    top,
    right,
    bottom,
    x: 0,
    y: 0,
    hasNoRoom: false,
    isInRow,
    searchedAt: 0,
    updatedAt,
  };
};

/** Id of the speech bubble. The other labels make room for it. */
export const SPEECH_LABEL_ID = 'fala';

/** Registers a label that can't move, such as text on a board. The others make room for it. Call it every frame. */
export const addFixedLabel = (id: string, rect: ScreenRect) =>
  void placedLabels.set(id, createPlacedLabel(rect));

/** Milliseconds between two searches for a better position of the same label. */
const SEARCH_INTERVAL = 100;
/** Minimum distance, in pixels, between a label and other things or the window's edge. */
const MIN_GAP = 6;

/** True if `rect`, moved by x and y, comes nearer to `other` than `gap` pixels. */
const isTooClose = (rect: ScreenRect, x: number, y: number, other: ScreenRect, gap = MIN_GAP) =>
  rect.left + x < other.right + gap &&
  rect.right + x > other.left - gap &&
  rect.top + y < other.bottom + gap &&
  rect.bottom + y > other.top - gap;

/**
 * Returns how far a label must move from `wantedRect`, in pixels, so that it covers nothing, not even `subjectRect`,
 * the thing that it describes. A label in a row moves by less than `maxMove` pixels: farther away, it would seem to
 * belong to its neighbour. `hasNoRoom`: there is no free position, so the label should be hidden.
 */
export function offsetToAvoidOverlap(
  id: string,
  wantedRect: ScreenRect,
  subjectRect?: ScreenRect,
  maxMove = Infinity,
): { x: number; y: number; hasNoRoom: boolean } {
  const now = performance.now();
  const existingLabel = placedLabels.get(id);
  if (
    existingLabel &&
    now - existingLabel.searchedAt < SEARCH_INTERVAL &&
    hasNotMoved(existingLabel, wantedRect)
  ) {
    existingLabel.updatedAt = now;
    return existingLabel;
  }
  const label = existingLabel ?? createPlacedLabel(wantedRect, maxMove < Infinity);
  if (!existingLabel) placedLabels.set(id, label);
  const obstacles = [...interfaceRects(), ...peopleRects()];
  if (subjectRect) obstacles.push(subjectRect);
  for (const [key, other] of id === SPEECH_LABEL_ID ? [] : placedLabels) {
    if (other === label) continue;
    if (now - other.updatedAt > 2 * SEARCH_INTERVAL) placedLabels.delete(key);
    else if (!(other.hasNoRoom || (label.isInRow && other.isInRow)) || key === SPEECH_LABEL_ID)
      obstacles.push(other);
  }
  const startOffset = offsetIntoWindow(wantedRect);
  const nearObstacles = obstacles.filter((b) =>
    isTooClose(wantedRect, startOffset.x, startOffset.y, b, MIN_GAP + maxMove),
  );
  const isFree = (x: number, y: number) =>
    !nearObstacles.some((b) => isTooClose(wantedRect, x, y, b));
  const canStay =
    label.hasNoRoom || (isInWindow(wantedRect, label.x, label.y) && isFree(label.x, label.y));
  if (now - label.searchedAt > SEARCH_INTERVAL || !canStay) {
    label.searchedAt = now;
    const lastOffset = { x: label.x, y: label.y };
    setFields(label, nearestFreeOffset(wantedRect, nearObstacles, isFree, lastOffset, maxMove));
    if (label.hasNoRoom && id === SPEECH_LABEL_ID)
      setFields(label, leastCoveringOffset(wantedRect, nearObstacles, lastOffset));
  }
  label.updatedAt = now;
  label.left = wantedRect.left + label.x;
  label.right = wantedRect.right + label.x;
  label.top = wantedRect.top + label.y;
  label.bottom = wantedRect.bottom + label.y;
  return label;
}

/**
 * True if a label's ideal position is still the same as when the label was last placed. That earlier ideal position is
 * the label's rectangle without its offset (`x`, `y`).
 */
const hasNotMoved = (label: PlacedLabel, { left, top, right, bottom }: ScreenRect) =>
  Math.abs(label.left - label.x - left) < 0.1 &&
  Math.abs(label.top - label.y - top) < 0.1 &&
  Math.abs(label.right - label.x - right) < 0.1 &&
  Math.abs(label.bottom - label.y - bottom) < 0.1;

const isInWindow = ({ left, top, right, bottom }: ScreenRect, x: number, y: number) =>
  left + x >= MIN_GAP &&
  right + x <= view.width - MIN_GAP &&
  top + y >= MIN_GAP &&
  bottom + y <= view.height - MIN_GAP;

/** Returns the offset that moves a rectangle back into the window. */
const offsetIntoWindow = ({ left, top, right, bottom }: ScreenRect) => ({
  x: clamp(0, MIN_GAP - left, view.width - MIN_GAP - right),
  y: clamp(0, MIN_GAP - top, view.height - MIN_GAP - bottom),
});

/**
 * Returns the offsets to try: the ideal position, the last one, and those beside, above and below each obstacle.
 */
function offsetsToTry(
  wantedRect: ScreenRect,
  obstacles: readonly ScreenRect[],
  lastOffset: { x: number; y: number },
) {
  const { left, top, right, bottom } = wantedRect;
  const startOffset = offsetIntoWindow(wantedRect);
  const distance = MIN_GAP + 1;
  const leftAndRightOf = (b: ScreenRect) => [b.left - right - distance, b.right - left + distance];
  const aboveAndBelow = (b: ScreenRect) => [b.top - bottom - distance, b.bottom - top + distance];
  return {
    xOffsets: [lastOffset.x, startOffset.x, ...obstacles.flatMap(leftAndRightOf)],
    yOffsets: [lastOffset.y, startOffset.y, ...obstacles.flatMap(aboveAndBelow)],
  };
}

const overlapArea = (rect: ScreenRect, x: number, y: number, other: ScreenRect) =>
  Math.max(0, Math.min(rect.right + x, other.right) - Math.max(rect.left + x, other.left)) *
  Math.max(0, Math.min(rect.bottom + y, other.bottom) - Math.max(rect.top + y, other.top));

/**
 * Returns the best offset for a speech bubble that finds no free position. It must stay readable, so it covers as
 * little as possible, and people least of all.
 */
function leastCoveringOffset(
  wantedRect: ScreenRect,
  obstacles: readonly ScreenRect[],
  lastOffset: { x: number; y: number },
) {
  const { xOffsets, yOffsets } = offsetsToTry(wantedRect, obstacles, lastOffset);
  const weightedObstacles = [...obstacles, ...peopleRects(), ...peopleRects()];
  let bestOffset = offsetIntoWindow(wantedRect);
  let lowestCost = Infinity;
  for (const x of xOffsets) {
    for (const y of yOffsets) {
      if (!isInWindow(wantedRect, x, y)) continue;
      const coveredArea = weightedObstacles.reduce(
        (sum, b) => sum + overlapArea(wantedRect, x, y, b),
        0,
      );
      const distance = Math.hypot(x, y) + Math.hypot(x - lastOffset.x, y - lastOffset.y);
      if (coveredArea + 20 * distance >= lowestCost) continue;
      bestOffset = { x, y };
      lowestCost = coveredArea + 20 * distance;
    }
  }
  return bestOffset;
}

/**
 * Returns the shortest offset to a free position. Offsets near the last one are preferred, so that labels don't jump
 * back and forth.
 */
function nearestFreeOffset(
  wantedRect: ScreenRect,
  obstacles: readonly ScreenRect[],
  isFree: (x: number, y: number) => boolean,
  lastOffset: { x: number; y: number },
  maxMove: number,
) {
  const startOffset = offsetIntoWindow(wantedRect);
  if (isFree(startOffset.x, startOffset.y)) return { ...startOffset, hasNoRoom: false };
  const { xOffsets, yOffsets } = offsetsToTry(wantedRect, obstacles, lastOffset);
  let bestOffset = { ...startOffset, hasNoRoom: true };
  let lowestCost = maxMove;
  for (const x of xOffsets) {
    if (Math.abs(x - startOffset.x) >= lowestCost) continue;
    for (const y of yOffsets) {
      if (Math.abs(y - startOffset.y) >= lowestCost) continue;
      const cost =
        Math.hypot(x - startOffset.x, y - startOffset.y) +
        0.3 * Math.hypot(x - lastOffset.x, y - lastOffset.y);
      if (cost >= lowestCost || !isInWindow(wantedRect, x, y) || !isFree(x, y)) continue;
      bestOffset = { x, y, hasNoRoom: false };
      lowestCost = cost;
    }
  }
  return bestOffset;
}

/** Sizes of labels, in pixels. They are observed, since reading them while a frame is drawn would force a layout. */
const labelSizes = new WeakMap<Element, { width: number; height: number }>();
const sizeObserver = new ResizeObserver((changed) => {
  for (const { target } of changed) {
    const { offsetWidth: width, offsetHeight: height } = target as HTMLElement;
    labelSizes.set(target, { width, height });
  }
});

/**
 * Places a label above a point of the window, or as near to that point as there is room. Call this every frame.
 * `maxMove` is for labels in a row, such as those along a fence: they are moved by less than that many pixels.
 */
export function placeLabelNear(
  id: string,
  label: HTMLElement,
  { x, y, isInFront = true }: { x: number; y: number; isInFront?: boolean },
  maxMove?: number,
): void {
  if (!labelSizes.has(label)) {
    labelSizes.set(label, { width: 0, height: 0 });
    sizeObserver.observe(label);
  }
  const { width, height } = labelSizes.get(label) ?? { width: 0, height: 0 };
  const isInWindowNow =
    isInFront && width > 0 && x > 0 && x < view.width && y > 0 && y < view.height + height;
  if (!isInWindowNow) {
    label.style.visibility = 'hidden';
    return;
  }
  const left = x - width / 2;
  const top = y - height;
  const offset = offsetToAvoidOverlap(
    id,
    { left, top, right: left + width, bottom: y },
    undefined,
    maxMove,
  );
  label.style.visibility = offset.hasNoRoom ? 'hidden' : '';
  label.style.transform = `translate(${left + offset.x}px, ${top + offset.y}px)`;
}

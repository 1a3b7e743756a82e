import { view } from '../../engine/core/page';
import { distanceBetween, type Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { toScreen } from '../../engine/core/stage';
import { placement } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { glance } from '../../shell/camera';
import { type Box, interfaceBoxes } from '../../shell/free-spot';
import type { TutMark } from './tut';

// Toolbars, buttons and the tutorial's own card may cover the place that its text is about. The camera then moves to
// show it, until the player walks.

/** Margin around a point that must be visible, in pixels. */
const POINT_MARGIN = 10;

/** True if a point is inside the window. */
const isInWindow = ({ x, y, ok }: ReturnType<typeof toScreen>) =>
  ok &&
  x >= POINT_MARGIN &&
  y >= POINT_MARGIN &&
  x <= view.W - POINT_MARGIN &&
  y <= view.H - POINT_MARGIN;

/**
 * True if a point is inside the window and not covered by controls or texts. The gap above a card at the top counts as
 * covered, too.
 */
export function isSeen(at: ReturnType<typeof toScreen>): boolean {
  const { x, y } = at;
  const covers = ({ left, right, top, bottom }: Box) =>
    x - POINT_MARGIN < right &&
    x + POINT_MARGIN > left &&
    y - POINT_MARGIN < bottom &&
    (y + POINT_MARGIN > top || top < view.H / 3);
  return isInWindow(at) && !interfaceBoxes().some(covers);
}

/** Seconds for which nothing may move before the camera does: only then is it certain what is covered. */
const STILL_SECONDS = 0.7;
/** Shares of the way from the player to a covered place at which the camera may look. */
const CAMERA_SHARES = Array.from({ length: 20 }, (_, n) => (n + 1) / 20);
/** Lowest height of an arrow above its place, in metres. */
const MIN_ARROW_HEIGHT = 0.9;
/** Length of the arrow that must be visible, in metres. */
const VISIBLE_ARROW_LENGTH = 0.4;
/** Height of the player's waist, in metres. Waist or hat must stay visible: a phone's screen is too low for both. */
const WAIST_HEIGHT = 1;
/** Height of the player's hat, in metres. */
const HAT_HEIGHT = 2;

/** The camera's target, the mark it is for, whether the camera has moved for it, and seconds since anything moved. */
const cameraState = { at: null as Pos | null, mark: null as Pos | null, done: false, still: 0 };

/** Distance behind a building's centre, in metres, at which the ground appears as high on the screen as the roof. */
const ROOF_OFFSET = 3.5;

/**
 * Moves the camera, each frame, so that no marked place is covered. Returns it to the player when they walk, or when
 * there are no marks.
 */
export function uncoverMarks(marked: readonly TutMark[], dt: number): void {
  const { now } = placement;
  const ghost = now ? [now.z, now.z - ROOF_OFFSET].map((z) => ({ x: now.x, z, h: 0 })) : [];
  const marks = [...ghost, ...marked];
  const [first = null] = marks;
  if (!first || player.moveAmt > 0.15) {
    if (cameraState.at && glance.at === cameraState.at) glance.at = null;
    set(cameraState, { at: null, mark: null, done: false, still: 0 });
    return;
  }
  if (!cameraState.mark || distanceBetween(first, cameraState.mark) > 1) cameraState.done = false; // another mark
  cameraState.mark = first;
  cameraState.still = player.act || now?.drag ? 0 : cameraState.still + dt;
  if (
    cameraState.still < STILL_SECONDS ||
    (cameraState.done && isSeen(toScreen(first.x, 0, first.z)))
  )
    return;
  // a card may appear later: from then on only the first mark counts, or the camera would move back and forth
  const at = findCameraTarget(cameraState.done ? [first] : marks);
  set(cameraState, { done: true, still: 0 });
  if (at) glance.at = cameraState.at = at;
}

/**
 * Returns where the camera has to look so that the player and all marks in the window are visible, or at least the
 * first covered one; as near to the player as possible. Null if no mark is covered, or if moving the camera won't help.
 */
function findCameraTarget(marks: readonly TutMark[]): Pos | null {
  const now = glance.at ?? player.pos;
  /** true if a point would be visible with the camera looking at `to` */
  const isPointVisible = (to: Pos, { x, z }: Pos, y: number) =>
    isSeen(toScreen(x - to.x + now.x, y, z - to.z + now.z));
  const isMarkVisible = (to: Pos, mark: TutMark) =>
    isPointVisible(to, mark, 0) &&
    isPointVisible(to, mark, mark.h && MIN_ARROW_HEIGHT + VISIBLE_ARROW_LENGTH);
  const near = marks.filter(({ x, z }) => isInWindow(toScreen(x, 0, z)));
  const hidden = near.find((mark) => !isMarkVisible(now, mark));
  if (!hidden) return null;
  const playerPos = player.pos;
  const targets = CAMERA_SHARES.map((share) => ({
    x: playerPos.x + share * (hidden.x - playerPos.x),
    z: playerPos.z + share * (hidden.z - playerPos.z),
  })).filter(
    (to) =>
      isPointVisible(to, playerPos, WAIST_HEIGHT) || isPointVisible(to, playerPos, HAT_HEIGHT),
  );
  return (
    targets.find((to) => near.every((mark) => isMarkVisible(to, mark))) ??
    targets.find((to) => isMarkVisible(to, hidden)) ??
    targets.find((to) => isPointVisible(to, hidden, 0)) ??
    null
  );
}

/** Height at which an arrow over a mark is visible; undefined if it would be covered and seem to point at a control. */
export const arrowHeight = ({ x, z, h, bare, grows }: TutMark): number | undefined => {
  if (grows || !isSeen(toScreen(x, 0, z))) return undefined;
  if (isSeen(toScreen(x, h, z))) return h;
  return bare ? undefined : Math.min(h, MIN_ARROW_HEIGHT);
};

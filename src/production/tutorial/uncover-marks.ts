import { view } from '../../engine/core/page';
import { distanceBetween, type Pos } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { isOnScreen, toScreen } from '../../engine/core/stage';
import { placingMode } from '../../farm/building/placing';
import { player } from '../../farm/player';
import { cameraOverride } from '../../shell/camera';
import { interfaceRects, type ScreenRect } from '../../shell/label-placement';
import type { TutMark } from './state';

// Toolbars, buttons and the tutorial's own card may cover the place that the text is about. The camera then moves so
// that the place is visible, until the player walks.

/** Margin around a point that must be visible, in pixels. */
const POINT_MARGIN = 10;

/**
 * True if a point is inside the window and not covered by controls or texts. The gap above a card at the top counts as
 * covered, too, because players overlook what is visible there.
 */
export function isScreenPointVisible(point: ReturnType<typeof toScreen>): boolean {
  const { x, y } = point;
  const covers = ({ left, right, top, bottom }: ScreenRect) =>
    x - POINT_MARGIN < right &&
    x + POINT_MARGIN > left &&
    y - POINT_MARGIN < bottom &&
    (y + POINT_MARGIN > top || top < view.height / 3);
  return isOnScreen(point, POINT_MARGIN) && !interfaceRects().some(covers);
}

/** Seconds for which the player must do nothing before the camera moves. By then, view and texts stand still. */
const CAMERA_MOVE_DELAY = 0.7;
/** Points at which the camera may look, on the line from the player (0) to the covered place (1). */
const CAMERA_TARGET_SHARES = Array.from({ length: 20 }, (_, n) => (n + 1) / 20);
/** Lowest height of an arrow above its place, in metres. */
const MIN_ARROW_HEIGHT = 0.9;
/** Length of the arrow that must be visible, in metres. */
const VISIBLE_ARROW_LENGTH = 0.4;
/**
 * Height of the player's waist, in metres. When the camera moves to a mark, the player's waist or hat must stay
 * visible. On small phones, there isn't always room for both.
 */
const WAIST_HEIGHT = 1;
/** Height of the player's hat, in metres. */
const HAT_HEIGHT = 2;

const cameraState = {
  /** Where the camera looks instead of at the player; null if it follows the player. */
  target: null as Pos | null,
  /** The mark that has to be visible. */
  mark: null as Pos | null,
  /** True once the camera has moved for this mark. */
  hasMoved: false,
  /** Seconds for which the player has done nothing. */
  playerIdleSeconds: 0,
};

/**
 * Distance behind a building's centre, in metres, at which the ground appears as high on the screen as the roof. The
 * camera keeps that point visible, and so the roof.
 */
const ROOF_MARK_OFFSET = 3.5;

/**
 * Called each frame. Moves the camera so that no marked place is covered, and back to the player when they walk or when
 * there are no marks.
 */
export function uncoverMarks(markedPlaces: readonly TutMark[], dt: number): void {
  const { current: placing } = placingMode;
  const placingMarks = placing
    ? [placing.z, placing.z - ROOF_MARK_OFFSET].map((z) => ({ x: placing.x, z, arrowHeight: 0 }))
    : [];
  const marks = [...placingMarks, ...markedPlaces];
  const [firstMark = null] = marks;
  if (!firstMark || player.walkAnimationStrength > 0.15) {
    if (cameraState.target && cameraOverride.target === cameraState.target)
      cameraOverride.target = null;
    setFields(cameraState, { target: null, mark: null, hasMoved: false, playerIdleSeconds: 0 });
    return;
  }
  if (!cameraState.mark || distanceBetween(firstMark, cameraState.mark) > 1)
    cameraState.hasMoved = false; // the mark has changed, so the camera may move again
  cameraState.mark = firstMark;
  cameraState.playerIdleSeconds =
    player.act || placing?.drag ? 0 : cameraState.playerIdleSeconds + dt;
  if (
    cameraState.playerIdleSeconds < CAMERA_MOVE_DELAY ||
    (cameraState.hasMoved && isScreenPointVisible(toScreen(firstMark.x, 0, firstMark.z)))
  )
    return;
  // once the camera has moved, only the first mark must stay visible: if a card that appears later covered
  // another mark, the camera would move back and forth between the two
  const target = findCameraTarget(cameraState.hasMoved ? [firstMark] : marks);
  setFields(cameraState, { hasMoved: true, playerIdleSeconds: 0 });
  if (target) cameraOverride.target = cameraState.target = target;
}

/**
 * Returns where the camera has to look so that the player and all marks in the window are visible. If that is
 * impossible, only the player and the first covered mark will be. Of several such positions, returns the one nearest to
 * the player. Null if no mark is covered, or if moving the camera won't help.
 */
function findCameraTarget(marks: readonly TutMark[]): Pos | null {
  const currentTarget = cameraOverride.target ?? player.pos;
  /** true if a point would be visible with the camera looking at `cameraTarget` */
  const isPointVisible = (cameraTarget: Pos, { x, z }: Pos, y: number) =>
    isScreenPointVisible(
      toScreen(x - cameraTarget.x + currentTarget.x, y, z - cameraTarget.z + currentTarget.z),
    );
  const isMarkVisible = (cameraTarget: Pos, mark: TutMark) =>
    isPointVisible(cameraTarget, mark, 0) &&
    isPointVisible(cameraTarget, mark, mark.arrowHeight && MIN_ARROW_HEIGHT + VISIBLE_ARROW_LENGTH);
  const marksInWindow = marks.filter(({ x, z }) => isOnScreen(toScreen(x, 0, z), POINT_MARGIN));
  const coveredMark = marksInWindow.find((mark) => !isMarkVisible(currentTarget, mark));
  if (!coveredMark) return null;
  const playerPos = player.pos;
  const targets = CAMERA_TARGET_SHARES.map((share) => ({
    x: playerPos.x + share * (coveredMark.x - playerPos.x),
    z: playerPos.z + share * (coveredMark.z - playerPos.z),
  })).filter(
    (target) =>
      isPointVisible(target, playerPos, WAIST_HEIGHT) ||
      isPointVisible(target, playerPos, HAT_HEIGHT),
  );
  return (
    targets.find((target) => marksInWindow.every((mark) => isMarkVisible(target, mark))) ??
    targets.find((target) => isMarkVisible(target, coveredMark)) ??
    targets.find((target) => isPointVisible(target, coveredMark, 0)) ??
    null
  );
}

/**
 * Returns the height at which the arrow over a mark is visible. Undefined, for no arrow, while the crop there is still
 * growing, or if the interface covers the arrow, which would then seem to point at a control.
 */
export const visibleArrowHeight = ({
  x,
  z,
  arrowHeight: height,
  isCropRipe,
  isCropGrowing,
}: TutMark): number | undefined => {
  if (isCropGrowing || !isScreenPointVisible(toScreen(x, 0, z))) return undefined;
  if (isScreenPointVisible(toScreen(x, height, z))) return height;
  return isCropRipe ? undefined : Math.min(height, MIN_ARROW_HEIGHT);
};

import type { Pos } from '../../engine/core/points';
import { TILE } from '../../engine/world/landmarks';
import { getTile, isRipe } from '../../farm/beds';
import { toast } from '../../farm/page';
import { CLICK_REACH, distanceToPlayer, player } from '../../farm/player';
import { act } from '../../shell/controls/act';
import { findTarget, type Target } from '../../shell/controls/targets';
import { findUseAction } from '../../shell/controls/use/action-finders';
import { createTileAction } from '../../shell/controls/use/bed';
import { aimTile } from '../../shell/controls/use/field-aim';
import { findMarkAt } from './marks';
import type { TutMark } from './state';

/** The places that the tutorial marks now. */
export const markedPlaces = { marks: [] as readonly TutMark[] };

/** Distance from the edge of a mark's circle, in metres, within which a click still counts as inside. */
const CLICK_MARGIN = 0.4;

const isGround = (target: Target) =>
  target.kind === 'ground' || (target.kind === 'tile' && target.s === 'ground');

// A click on the grass inside a mark's circle uses the marked thing, instead of digging a bed there.
act.wrap((inner) => (target) => {
  const mark =
    isGround(target) &&
    player.tool !== 'espada' &&
    markedPlaces.marks.find(
      ({ x, z, radius }) =>
        radius && Math.hypot(target.x - x, target.z - z) < radius + CLICK_MARGIN,
    );
  if (!mark) inner(target);
  else if (mark.clickTarget) inner(mark.clickTarget);
  else toast('Ande até a marca amarela.');
});

const isOnMarkedBedInReach = (point: Pos) =>
  markedPlaces.marks.some(
    ({ x, z, radius }) =>
      !radius &&
      Math.max(Math.abs(point.x - x), Math.abs(point.z - z)) < TILE / 2 &&
      distanceToPlayer({ x, z }) <= CLICK_REACH,
  );

// A click on a mark's arrow targets the marked thing, not what is visible behind the arrow. But the arrow above a bed
// covers the bed behind it: if that one is marked and in reach, too, the click is meant for it.
findTarget.wrap((inner) => (groundPoint, mouseX, mouseY) => {
  const canTargetMark = mouseX !== undefined && mouseY !== undefined && player.tool !== 'espada';
  const mark = canTargetMark && !isOnMarkedBedInReach(groundPoint) && findMarkAt(mouseX, mouseY);
  if (!mark) return inner(groundPoint, mouseX, mouseY);
  // a mark with a circle but without a target only shows the way: the click must not use whatever stands there
  return mark.clickTarget ?? (mark.radius ? { kind: 'ground', x: mark.x, z: mark.z } : inner(mark));
});

// While ripe crops are marked, the Use action harvests the crop ahead, even if the player stands beside a trough.
findUseAction.wrap((inner) => () => {
  if (!markedPlaces.marks.some(({ isCropRipe }) => isCropRipe)) return inner();
  const { i, j } = aimTile();
  return isRipe(getTile(i, j)) ? createTileAction() : inner();
});

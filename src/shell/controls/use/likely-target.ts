import { nearest } from '../../../engine/core/maths';
import { articleOf, lowerFirst } from '../../../engine/core/texts';
import { type Spot, spots } from '../../../engine/world/spots';
import { findBuilding } from '../../../farm/buildings';
import { toast } from '../../../farm/page';
import { CLICK_REACH, player, REACH } from '../../../farm/player';
import { distanceToMark, parseSpotId, useSpot } from '../../../farm/use';
import { act } from '../act';
import { distTo, mustStepOnGroundMark, spotDist, spotTarget, USE_DISTANCE } from '../targets';
import { touch } from '../touch';
import { findToolTargetName, isPlayerAtBuilding, STANDING_DISTANCE } from './player-position';

/**
 * If Use is pressed with nothing in reach, the player probably meant a thing whose mark on the ground is at most this
 * many metres away.
 */
const MAX_MARK_DISTANCE = 1.6;
/** Extra reach in metres for a thing without a mark, such as a tree, that the player probably meant. */
const EXTRA_REACH = 1.2;
/** True for things that can be used from all sides, except people. */
const isUsableFromAllSides = ({ id, usePoint, semPerto }: Spot) =>
  !usePoint && !semPerto && !parseSpotId(id).kind?.isPerson;

/** True if the player stands at the building that a spot belongs to. */
function isAtItsBuilding({ id }: Spot): boolean {
  const building = findBuilding(Number(id.split(':')[1]));
  return !!building && isPlayerAtBuilding(building);
}

/**
 * Uses the thing that the player probably meant, or tells them to come closer to it. Called when nothing in reach can
 * be used. Returns false if there is no such thing. If the square ahead is tilled (`isTilledAhead`), spots without a
 * mark on the ground are ignored: the player more likely meant the square.
 */
export function useLikelyTarget(isTilledAhead: boolean): boolean {
  if (touch.on && player.tool === 'espada') return false; // the button said "Atacar" (attack)
  // a building site to which the player can deliver something is used from as far away as with a click; any other site
  // (`semPerto`) only from close by, where a message says what is missing
  const siteReach = (spot: Spot) => (spot.semPerto ? 1 : CLICK_REACH);
  const site = spots.find(
    (spot) => spot.id.startsWith('obra:') && distTo(spotTarget(spot)) < siteReach(spot),
  );
  if (site) {
    useSpot(site.id);
    return true;
  }
  const markedSpots = spots.filter((s) => s.usePoint && !s.semPerto);
  const nearestMarkedSpot = (maxDistance: number) =>
    nearest(markedSpots, ({ usePoint }) => (usePoint ? distanceToMark(usePoint) : 99), maxDistance);
  const likelySpot =
    nearestMarkedSpot(STANDING_DISTANCE) ??
    markedSpots.find(isAtItsBuilding) ??
    nearestMarkedSpot(MAX_MARK_DISTANCE) ??
    (isTilledAhead
      ? null
      : nearest(spots.filter(isUsableFromAllSides), spotDist, USE_DISTANCE + EXTRA_REACH));
  const label = likelySpot?.id.startsWith('terreno:') ? 'placa' : (likelySpot?.label ?? '');
  const toolTargetName = findToolTargetName(REACH + EXTRA_REACH);
  const name = toolTargetName || lowerFirst(label.replace(/ · .*|: .*/, ''));
  const target = likelySpot && !toolTargetName ? spotTarget(likelySpot) : null;
  // does what a click would do, if the thing is near enough for that and isn't used from a mark on the ground
  if (target && distTo(target) <= CLICK_REACH && !mustStepOnGroundMark(target)) act(target);
  else if (name) toast(`Chegue mais perto d${articleOf(name)} ${name}.`);
  return !!name;
}

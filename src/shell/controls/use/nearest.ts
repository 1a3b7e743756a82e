import { hook } from '../../../engine/core/hook';
import { nearest } from '../../../engine/core/maths';
import { type Spot, spots } from '../../../engine/world/spots';
import { turnPlayerTo } from '../../../farm/actions';
import { CLICK_REACH } from '../../../farm/player';
import { parseSpotId, useSpot } from '../../../farm/use';
import { spotDist, USE_DISTANCE } from '../targets';
import { findToolTargetName, hasNothingToDo, spotAtMark } from './player-position';
import { createSpotAction, type UseAction } from './spot-use';

/** An animal with something to collect. */
interface ReadyAnimal {
  /** distance from the player in metres, less than `USE_DISTANCE` */
  distance: number;
  collect(): void;
}

/** Returns the nearest animal with something to collect. Implemented by `household/animals.ts`. */
export const findReadyAnimal = hook((): ReadyAnimal | null => null);

/**
 * Returns the action that turns the player to a spot and uses it. `use` is only given on visits to another player's
 * farm, where spots work differently.
 */
export const createTurnAndUseAction = (spot: Spot, use: (id: string) => void = useSpot) =>
  createSpotAction(spot, () => {
    const { id, x, z, usePoint } = spot;
    turnPlayerTo(usePoint?.faceX ?? x, usePoint?.faceZ ?? z);
    use(id);
  });

/** Returns the action for the nearest spot or animal in reach. Spots with nothing to do come last. */
export function findNearestAction(): UseAction | null {
  const readyAnimal = findReadyAnimal();
  const distanceOf = (s: Spot) =>
    parseSpotId(s.id).kind?.givesWayToTool && findToolTargetName(CLICK_REACH)
      ? Infinity
      : spotDist(s);
  const spot = nearest(
    spots,
    (s) => (hasNothingToDo(s) ? Infinity : distanceOf(s)),
    readyAnimal?.distance ?? USE_DISTANCE,
  );
  if (spot) return createTurnAndUseAction(spot);
  if (readyAnimal) return { buttonLabel: 'Pegar', use: () => readyAnimal.collect() };
  const nearestSpot = nearest(spots, distanceOf, USE_DISTANCE);
  if (!nearestSpot) return null;
  // The spot whose mark the player stands on comes first if there is something to do: a trough, for example, before a
  // well that is nearer but useless, because the watering can is full.
  const markedSpot = spotAtMark();
  return createTurnAndUseAction(
    markedSpot && !hasNothingToDo(markedSpot) ? markedSpot : nearestSpot,
  );
}

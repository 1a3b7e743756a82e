import { hook } from '../../../engine/core/hook';
import { nearest } from '../../../engine/core/maths';
import { type Spot, spots } from '../../../engine/world/spots';
import { turnPlayerTo } from '../../../farm/actions';
import { CLICK_REACH } from '../../../farm/player';
import { spotKind, useSpot } from '../../../farm/use';
import { spotDist, USE_DIST } from '../targets';
import { spotUse, type Use } from './spot-use';
import { isIdle, nearbyWorkName, spotAtMark } from './standing';

/** An animal with something to collect. */
interface ReadyAnimal {
  /** distance from the player in metres, less than `USE_DIST` */
  d: number;
  take(): void;
}

/** Returns the nearest animal with something to collect. */
export const readyAnimal = hook((): ReadyAnimal | null => null);

/** Returns the action that turns the player to a spot and uses it. Visitors pass a `use` of their own. */
export const thingUse = (spot: Spot, use: (id: string) => void = useSpot) =>
  spotUse(spot, () => {
    const { id, x, z, u } = spot;
    turnPlayerTo(u?.fx ?? x, u?.fz ?? z);
    use(id);
  });

/** Returns the action for the nearest spot or animal in reach. Spots with nothing to do come last. */
export function nearestUse(): Use | null {
  const animal = readyAnimal();
  const far = (s: Spot) =>
    spotKind(s.id).kind?.yields && nearbyWorkName(CLICK_REACH) ? Infinity : spotDist(s);
  const spot = nearest(spots, (s) => (isIdle(s) ? Infinity : far(s)), animal?.d ?? USE_DIST);
  if (spot) return thingUse(spot);
  if (animal) return { verb: 'Pegar', use: () => animal.take() };
  const resting = nearest(spots, far, USE_DIST);
  if (!resting) return null;
  // if the player stands on another spot's mark, that one comes first: a trough beside the well, when the can is full
  const mark = spotAtMark();
  return thingUse(mark && !isIdle(mark) ? mark : resting);
}

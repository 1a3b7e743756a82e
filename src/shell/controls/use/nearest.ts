import { hook } from '../../../engine/core/hook';
import { nearest } from '../../../engine/core/maths';
import { type Spot, spots } from '../../../engine/world/spots';
import { faceTo } from '../../../farm/actions';
import { PRESS_REACH } from '../../../farm/player';
import { spotKind, useSpot } from '../../../farm/use';
import { spotDist, USE_DIST } from '../targets';
import { spotUse, type Use } from './spot-use';
import { atMark, rests, workAt } from './standing';

/** A finished thing that walks around, and how it is taken. */
interface Ready {
  /** metres from the farmer, less than `USE_DIST` */
  d: number;
  take(): void;
}

/** The nearest animal with something to give. */
export const readyAnimal = hook((): Ready | null => null);

/** Turning to a thing and using it; a visitor does so in his own way. */
export const thingUse = (spot: Spot, use: (id: string) => void = useSpot) =>
  spotUse(spot, () => {
    const { id, x, z, u } = spot;
    faceTo(u?.fx ?? x, u?.fz ?? z);
    use(id);
  });

/** The nearest thing to use, or animal with something to give; at last a thing with nothing to do. */
export function thingHere(): Use | null {
  const animal = readyAnimal();
  const far = (s: Spot) =>
    spotKind(s.id).kind?.yields && workAt(PRESS_REACH) ? Infinity : spotDist(s);
  const spot = nearest(spots, (s) => (rests(s) ? Infinity : far(s)), animal?.d ?? USE_DIST);
  if (spot) return thingUse(spot);
  if (animal) return { verb: 'Pegar', use: () => animal.take() };
  const resting = nearest(spots, far, USE_DIST);
  if (!resting) return null;
  // a full can leaves the well to the trough on whose mark he seems to stand
  const mark = atMark();
  return thingUse(mark && !rests(mark) ? mark : resting);
}

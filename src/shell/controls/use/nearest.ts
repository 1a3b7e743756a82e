import { hook } from '../../../engine/core/hook';
import { nearest } from '../../../engine/core/maths';
import { type Spot, spots } from '../../../engine/world/spots';
import { faceTo } from '../../../farm/actions';
import { strokeHits } from '../../../farm/haunts/sword';
import { PRESS_REACH } from '../../../farm/player';
import { bedtime } from '../../../farm/sleep';
import { spotKind, useSpot } from '../../../farm/use';
import { spotDist, USE_DIST } from '../targets';
import { atMark, rests, workAt } from './standing';
import { spotVerb, type Use } from './verbs';

/** A finished thing that walks around, and how it is taken. */
interface Ready {
  /** metres from the farmer, less than `USE_DIST` */
  d: number;
  take(): void;
}

/** The nearest animal with something to give. */
export const readyAnimal = hook((): Ready | null => null);

/** The nearest thing to use, or animal with something to give. */
function nearby() {
  const animal = readyAnimal();
  const far = (s: Spot) =>
    spotKind(s.id).kind?.yields && workAt(PRESS_REACH) ? Infinity : spotDist(s);
  const within = animal?.d ?? USE_DIST;
  const spot = nearest(spots, (s) => (rests(s) ? Infinity : far(s)), within);
  if (spot || animal) return { animal, spot };
  const resting = nearest(spots, far, within);
  // a full can leaves the well to the trough on whose mark he seems to stand
  const mark = resting && atMark();
  return { animal, spot: mark && !rests(mark) ? mark : resting };
}

export function thingHere(): Use | null {
  const { animal, spot } = nearby();
  if (spot) {
    const { id, x, z, u } = spot;
    const use = () => {
      faceTo(u?.fx ?? x, u?.fz ?? z);
      useSpot(id);
    };
    return { verb: spotVerb(spot), use };
  }
  return animal ? { verb: 'Pegar', use: () => animal.take() } : null;
}

/** What the phone's button names can't be done now: pressed all the same, it tells why. */
export const isIdle = hook((verb: string | null): boolean => {
  if (!verb) return true;
  if (verb === 'Atacar') return !strokeHits(); // the sword then only cuts the air
  if (verb === 'Dormir') return !bedtime();
  const { spot } = nearby();
  return !!spot && spotKind(spot.id).kind?.verb === verb && rests(spot);
});

import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { POND } from '../../engine/world/pond';
import { nearPond } from './pond';

/** A body of water to fish in: its centre, and its radius in metres. */
export interface Water extends Pos {
  radius: number;
  /** shortest and longest wait for a bite after a cast, in seconds; as in the farm's pond if absent */
  firstBiteDelayRange?: [number, number];
  /** shortest and longest wait for the next bite after a fish has escaped, in seconds */
  nextBiteDelayRange?: [number, number];
  /** chooses the fish that bites; as in the pond if absent */
  pickFish?(): string;
}

/** The water that the player can cast into from where they stand; null if there is none. */
export const findWater = hook((): Water | null => (nearPond() ? POND : null));

import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { POND } from '../../engine/world/pond';
import { nearPond } from './pond';

/** A water that one fishes in: its middle and its radius in metres. */
export interface Water extends Pos {
  r: number;
  /** seconds until a fish bites, after a cast and after one that escaped; the farm's if absent */
  wait?: [number, number];
  again?: [number, number];
  /** which one bites; the pond's if absent */
  pick?(): string;
}

/** The water that the farmer reaches with a line from where he stands. */
export const waterHere = hook((): Water | null => (nearPond() ? POND : null));

import { hook } from '../../../engine/core/hook';
import { bedHere, markHere } from './bed';
import { fights } from './fighting';
import { thingHere } from './nearest';
import type { Use } from './verbs';
import { rockHere, treeHere } from './work';

// The Use action: the key E, and the phone's button. What stands at a spot is used by the spot's row
// in `SPOT_KINDS`; everything else has its place here.

const nothing = (): Use | null => null;

/**
 * What the Use action turns to, the first first: each answers what it would do here, if anything.
 * Those that answer nothing yet are filled by rooms further up.
 */
export const USES = {
  /** whatever there is in a house, a mine, a valley: the farm's own things lie elsewhere */
  inside: nothing,
  fire: nothing,
  fishing: nothing,
  /** a piece of fence at his feet that is damaged */
  mending: nothing,
  /** the nearest thing or animal */
  near: thingHere,
  fence: nothing,
  carcass: nothing,
  tree: treeHere,
  rock: rockHere,
  /** the thing on whose mark he seems to stand, if what he holds is of no use on the beds */
  mark: markHere,
  /** always answers: what comes after it would never be asked */
  bed: bedHere,
};

/** The first that finds something to do. */
export function firstOf(finds: readonly (() => Use | null)[]): Use | null {
  for (const find of finds) {
    const found = find();
    if (found) return found;
  }
  return null;
}

const useHere = () => firstOf(Object.values(USES));

/** The Use action: turns to the first thing near the farmer that wants something. */
export const interactNear = hook((): void => useHere()?.use());

/** What the phone's Use button would do now, or null; in a fight it strikes. */
export const nearVerb = hook((): string | null =>
  fights() ? 'Atacar' : (useHere()?.verb ?? null),
);

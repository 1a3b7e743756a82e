import { hook } from '../../../engine/core/hook';
import { bedHere, markHere } from './bed';
import { strokeHere } from './fighting';
import { thingHere } from './nearest';
import type { Use } from './spot-use';
import { rockHere, treeHere } from './work';

// The Use action: the key E, and the phone's button. A thing that stands at a spot needs no place
// here: a row of `SPOT_KINDS` (`farm/use.ts`) says what it does. Whatever else he can turn to has one.

const nothing = (): Use | null => null;

/**
 * What the Use action turns to, the first first: each answers what it would do here, if anything.
 * Whose file knows the thing fills its place: `USES.fishing = () => …`.
 */
export const USES = {
  fishing: nothing,
  /** what his tool is for in a mine or the valley */
  vein: nothing,
  valleyTree: nothing,
  /** a thing in the house, a mine, the valley */
  inside: nothing,
  /** the valley's water, with other things in hand */
  shore: nothing,
  /** in a place of its own it always answers: the farm's things lie elsewhere */
  hint: nothing,
  fire: nothing,
  /** a piece of fence at his feet that is damaged */
  mending: nothing,
  /** the nearest thing at a spot, or animal that gives something */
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

/** What the Use action would do here. */
export const useHere = hook((): Use | null => firstOf(Object.values(USES)));

/** The Use action. */
export const interactNear = hook((): void => useHere()?.use());

/** What the phone's button would do: the same, but in a fight it strikes. */
export const pressHere = (): Use | null => strokeHere() ?? useHere();

/** The word on that button; without one a press may still do something. */
export const nearVerb = (): string | null => pressHere()?.verb ?? null;

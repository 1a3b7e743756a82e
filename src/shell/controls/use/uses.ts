import { hook } from '../../../engine/core/hook';
import { bedUse, markUse } from './bed';
import { attackUse } from './fighting';
import { nearestUse } from './nearest';
import type { Use } from './spot-use';
import { rockUse, treeUse } from './work';

// The Use action: the E key, and the phone's button. A thing at a spot needs no entry here: a row of `SPOT_KINDS`
// (`farm/use.ts`) says what it does. Everything else that can be used has an entry.

const nothing = (): Use | null => null;

/**
 * Functions that look for something to use, in order of priority. Each returns what it would do here, or null. The
 * module that knows the thing fills in its entry: `USES.fishing = () => …`.
 */
export const USES = {
  fishing: nothing,
  /** what the held tool is for, in a mine or the valley */
  vein: nothing,
  valleyTree: nothing,
  /** things in the house, a mine or the valley */
  inside: nothing,
  /** the valley's water, with any other item in hand */
  shore: nothing,
  /** always returns something in places beyond the farm, so that the farm's things below are skipped */
  hint: nothing,
  fire: nothing,
  /** a damaged piece of fence beside the player */
  mending: nothing,
  /** the nearest spot, or animal with something to collect */
  near: nearestUse,
  fence: nothing,
  carcass: nothing,
  tree: treeUse,
  rock: rockUse,
  /** the thing on whose mark the player stands, if the held item is useless on the field */
  mark: markUse,
  /** always returns something, so it must be last */
  bed: bedUse,
};

/** Returns the first action that is found, or null. */
export function firstUse(finds: readonly (() => Use | null)[]): Use | null {
  for (const find of finds) {
    const found = find();
    if (found) return found;
  }
  return null;
}

/** Returns what the Use action would do here. */
export const currentUse = hook((): Use | null => firstUse(Object.values(USES)));

/** Runs the Use action. */
export const interactNear = hook((): void => currentUse()?.use());

/** Returns what the phone's button would do: the same, but in a fight it attacks. */
export const buttonUse = (): Use | null => attackUse() ?? currentUse();

/** Returns the button's label. Without one, pressing it may still do something. */
export const nearVerb = (): string | null => buttonUse()?.verb ?? null;

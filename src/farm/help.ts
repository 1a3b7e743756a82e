import { hook } from '../engine/core/hook';

// What somebody who visits the farm does for its owner: it happens on the visitor's screen, its owner
// is told, and on his farm it is done again. Each thing that can be helped with says so itself.

/** What a message of help says besides its key. */
export interface HelpDetail {
  m?: number | undefined;
  p?: string | undefined;
  c?: string | undefined;
  n?: number | string | undefined;
  b?: string | undefined;
}

interface Effect {
  /**
   * Does it on the farm as it is now: how much came of it, 0 when it no longer fits. `gain` gives
   * goods to the owner.
   */
  apply(key: string, gain: (item: string, n: number) => void, detail: HelpDetail): number;
  /** "3 canteiros regados", as the owner reads it; or he reads what he has gained */
  told: 'goods' | ((n: number) => string);
}

/** One kind of help. */
export interface Help extends Effect {
  kind: string;
}

/** How a visitor uses a spot that works otherwise for him. */
export interface VisitorsUse {
  use(ref: string): void;
  /** the Use action turns to it now */
  wanted(ref: string): boolean;
  /** a ring on the ground shows it; as long as it is wanted, if absent */
  ring?(): boolean;
}

const kinds = new Map<string, Help>();
export const helpOf = (kind: string) => kinds.get(kind);

/**
 * Something that a visitor can do for the owner: `help('regar', { apply, told })`. Its name travels,
 * with a key that says which bed, tree or building it was, as `apply` reads it; at a spot it is what
 * follows the colon of the spot's id. The same key counts once until the owner has had it.
 */
export function help(kind: string, effect: Effect): Help {
  if (kinds.has(kind)) throw new Error(`Two kinds of help are called ${kind}.`);
  const whole = { kind, ...effect };
  kinds.set(kind, whole);
  return whole;
}

/** The player has done such a thing: a visitor's help is told to the farm's owner. */
export const helped = hook((_help: Help, _key: string | number, _detail?: HelpDetail): void => {});

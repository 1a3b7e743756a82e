import { hook } from '../engine/core/hook';

// Visitors can do some work for a farm's owner, such as watering beds. The code calls this help. The visitor sees the
// result at once. The work is then sent to the owner, and repeated on the owner's farm. Each kind of help is defined in
// the module for that work.

/** Details of the help, as sent to the farm's owner. */
export interface HelpDetail {
  /** number of materials */
  m?: number | undefined;
  /** item: a product or a fish */
  p?: string | undefined;
  /** crop */
  c?: string | undefined;
  /** number of crops; for help with construction work, the name of what is built */
  n?: number | string | undefined;
  /** type of building */
  b?: string | undefined;
}

/** What a kind of help does on the owner's farm, and what the owner reads about it. */
interface HelpEffect {
  /**
   * Repeats the visitor's help on the owner's farm. Returns the amount, such as the number of harvested crops, or 0 if
   * the help is no longer possible. `giveToOwner` gives items to the owner.
   */
  apply(
    key: string,
    giveToOwner: (item: string, count: number) => void,
    detail: HelpDetail,
  ): number;
  /** returns the message for the owner, e.g. "3 canteiros regados"; 'goods' if it lists the gained items */
  ownerMessage: 'goods' | ((count: number) => string);
}

/** A kind of work that visitors can do for the farm's owner, such as watering beds. */
export interface VisitorHelp extends HelpEffect {
  /** name of the kind, which is sent */
  kind: string;
}

/**
 * What happens when a visitor uses a spot, if it isn't the same as for the owner. `idSuffix` is the part of the spot's
 * id after the colon.
 */
export interface VisitorUse {
  use(idSuffix: string): void;
  /** true if the Use action should choose this spot now, and a ring on the ground marks it */
  isOffered(idSuffix: string): boolean;
}

const helpKinds = new Map<string, VisitorHelp>();
export const findVisitorHelp = (kind: string) => helpKinds.get(kind);

/**
 * Defines something that visitors can do for the owner: `defineVisitorHelp('regar', { apply, ownerMessage })`. When a
 * visitor has done it, call `reportVisitorHelp`; for the `visitorAccess` of a spot, this happens by itself.
 */
export function defineVisitorHelp(kind: string, effect: HelpEffect): VisitorHelp {
  if (helpKinds.has(kind)) throw new Error(`Two kinds of help are called ${kind}.`);
  const newHelp = { kind, ...effect };
  helpKinds.set(kind, newHelp);
  return newHelp;
}

/**
 * Tells the farm's owner what a visitor has done for them. Does nothing on the player's own farm. With `key`, `apply`
 * finds the bed, tree or building. For a spot, `key` is the part of the spot's id after the colon. Help with the same
 * key counts only once until the owner has received it.
 */
export const reportVisitorHelp = hook(
  (_help: VisitorHelp, _key: string | number, _detail?: HelpDetail): void => {},
);

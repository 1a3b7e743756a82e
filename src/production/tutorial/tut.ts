import type { Pos } from '../../engine/core/points';
import type { Tree } from '../../engine/world/trees';
import { tutorialOn } from '../../farm/page';
import type { Target } from '../../shell/controls/targets';

/** A place in the world that the tutorial points at. */
export interface TutMark {
  x: number;
  z: number;
  /** radius of its circle; a square bed without it */
  r?: number;
  /** height of the arrow over it */
  h: number;
  /** what a press on its circle is meant for; without it, that one should go there */
  means?: Target | undefined;
  /** it comes by itself: no way leads there */
  comes?: true;
  /** it bears a mark of its own: one is only led there when it is covered */
  marked?: true;
  /** there is nothing to do yet but to look: no arrow asks for it */
  grows?: true;
  /** one looks at what stands there: no arrow hangs lower than that */
  bare?: true;
}

/** What must be in the hand, by its item's key. */
export interface TutTool {
  is(k: string): boolean;
  /** an item of the farm that would do */
  find(): string | undefined;
  title: string;
  text(): string;
}

/** A control that is highlighted: nothing else can be pressed. */
interface TutSpot {
  hole(): Element | null | undefined;
  /** what the arrow points at, if not the whole of it, and what it says there */
  arrow?(): Element | null | undefined;
  label?(): string;
  /** keys that still work, by their names */
  keys: readonly string[];
}

/** A lesson, or a part of one. */
export interface TutStep {
  id: string;
  /** it goes on with the lesson before: the player counts them as one */
  part?: true;

  // --- what the player sees: asked whenever it is drawn, so these only look ---

  icon: string | (() => string);
  title: string | (() => string);
  text: string | (() => string);
  /** it is a question with one answer */
  dialog?: { icons: readonly string[]; button: string; xp?: number };
  tool?: TutTool;
  spot?: TutSpot;
  /** the panel in which it takes place */
  panel?: string;
  /** a control that is ringed while everything works */
  soft?(): Element | null | undefined;
  /** which button over the world still works */
  allow?: 'buildHud' | 'bagHud';
  progress?(): readonly [now: number, most: number, label?: string] | null;
  marks?(): TutMark[];

  // --- when it ends: these only look, too ---

  /** only a dialog can do without: its answer then ends it */
  done?(): boolean;
  /** the step to go back to, when the player has undone what this one needs */
  back?(): string | null;

  // --- what it does itself ---

  /**
   * each time it begins, even if it is done at once, and as a saved farm is loaded: takes down what
   * its end is measured by, chooses what it marks
   */
  enter?(): void;
  /** in each frame, before it is asked whether it is done: keeps up with the player */
  follow?(): void;
}

/**
 * What it shows now. modal: a question; select: the tool to take; spot: the control to press; world:
 * places on the farm; indoors: the door; hidden: nothing, until the player comes back to it.
 */
export type TutPhase = 'off' | 'modal' | 'indoors' | 'hidden' | 'select' | 'spot' | 'world';

/** The present step. */
interface Present {
  /** its place in `TUT_STEPS` */
  i: number;
  /** its dialog was answered */
  ok: boolean;
  /** what it counts from: water, coins, feed, haunts */
  base: number;
  /** seconds of the day that pass in one, once he is ready for the night */
  hurry: number;
  /** the tree to fell */
  tree: Tree | null;
  /** where the building would fit, and what it was last looked for */
  green: Pos | null;
  greenFor: string;
}

/**
 * What stays, whichever step comes back, until the farm is loaded anew. What must outlive that `done`
 * reads off the farm or the profile.
 */
interface Unsaved {
  fed: boolean;
  sold: boolean;
  bought: boolean;
  /** the squares to till */
  beds: readonly { i: number; j: number }[] | null;
}

const nothing = (): Unsaved => ({ fed: false, sold: false, bought: false, beds: null });

/** A newcomer on his way. */
export const tut = {
  /** none for who has learned it all, or is a guest */
  now: null as Present | null,
  unsaved: nothing(),
  /** what the page shows of it: `tutPhase` as the last frame found it */
  phase: 'off' as TutPhase,
  /** the step that it shows, and since when, in ms of the page: since it came up, or was pressed */
  shown: undefined as TutStep | undefined,
  since: 0,
};

tutorialOn.answer(() => tut.now !== null);

/** Nobody is on his way. */
export function tutForget(): void {
  tut.now = null;
  tut.unsaved = nothing();
}

import type { Pos } from '../../engine/core/points';
import type { Tree } from '../../engine/world/trees';
import { tutorialOn } from '../../farm/page';
import type { Target } from '../../shell/controls/targets';

/** A place in the world that the tutorial marks. */
export interface TutMark {
  x: number;
  z: number;
  /** radius of the circle around it, in metres; a square bed is marked if absent */
  r?: number;
  /** height of the arrow above it, in metres */
  h: number;
  /** target of a click inside the circle; if absent, the player is told to walk there */
  means?: Target | undefined;
  /** it comes to the player, so they aren't led there */
  comes?: true;
  /** the game marks it already: the tutorial only shows where it is while it isn't visible */
  marked?: true;
  /** there is nothing to do yet, so no arrow points at it */
  grows?: true;
  /** the player should see what stands there, so its arrow never hangs lower than `h` */
  bare?: true;
}

/** The item that the player must hold during a step. */
export interface TutTool {
  /** true for the key of an item that will do */
  is(k: string): boolean;
  /** key of an item that the player has and that will do */
  find(): string | undefined;
  title: string;
  text(): string;
}

/** A highlighted control. No other control can be pressed. */
interface TutSpot {
  /** the control */
  hole(): Element | null | undefined;
  /** the part of the control that the arrow points at; all of it if absent */
  arrow?(): Element | null | undefined;
  /** text beside the arrow */
  label?(): string;
  /** names of the keys that still work */
  keys: readonly string[];
}

/** A step of the tutorial: a lesson, or a part of one. */
export interface TutStep {
  id: string;
  /** it continues the lesson before, under the same number */
  part?: true;

  // --- what the player sees. Called for every redraw, so these functions must not change anything ---

  icon: string | (() => string);
  title: string | (() => string);
  text: string | (() => string);
  /** shows a dialog with a single button */
  dialog?: { icons: readonly string[]; button: string; xp?: number };
  /** the item that the player must hold */
  tool?: TutTool;
  /** the control that the player must press */
  spot?: TutSpot;
  /** id of the panel in which the step takes place */
  panel?: string;
  /** a control that is highlighted while all others still work */
  soft?(): Element | null | undefined;
  /** id of the HUD button that isn't locked */
  allow?: 'buildHud' | 'bagHud';
  progress?(): readonly [now: number, most: number, label?: string] | null;
  /** places to mark in the world */
  marks?(): TutMark[];

  // --- when the step ends. These functions must not change anything either ---

  /** true if the step is complete; only a dialog may lack it, and then ends with its answer */
  done?(): boolean;
  /** id of the step to return to, if the player has undone what this one needs */
  back?(): string | null;

  // --- what the step does ---

  /**
   * called whenever the step begins, even if it is complete at once, and when a saved game is loaded: stores the value
   * that progress is counted from, and chooses what to mark
   */
  enter?(): void;
  /** called in each frame before `done`, to keep track of the player */
  follow?(): void;
}

/**
 * What the tutorial shows now. modal: a dialog; select: the item to take in hand; spot: the control to press; world:
 * places on the farm; indoors: the way to the door; hidden: nothing, until the player returns to the step.
 */
export type TutPhase = 'off' | 'modal' | 'indoors' | 'hidden' | 'select' | 'spot' | 'world';

/** State of the current step. */
interface CurrentStep {
  /** index in `TUT_STEPS` */
  i: number;
  /** true once its dialog was answered */
  ok: boolean;
  /** value from which its progress is counted: water, coins, feed or haunts driven away */
  base: number;
  /** seconds of the day that pass in one second, once the player is ready for the night */
  hurry: number;
  /** the tree to chop down */
  tree: Tree | null;
  /** a position where the building would fit */
  green: Pos | null;
  /** the building and position for which it was searched */
  greenFor: string;
}

/**
 * Progress that the steps share but that isn't saved. What has to survive loading, `done` reads from the farm or the
 * profile.
 */
interface UnsavedProgress {
  fed: boolean;
  sold: boolean;
  bought: boolean;
  /** the squares that were chosen for tilling */
  beds: readonly { i: number; j: number }[] | null;
}

const noProgress = (): UnsavedProgress => ({ fed: false, sold: false, bought: false, beds: null });

/** State of the tutorial. */
export const tut = {
  /** the current step; null if the player has finished the tutorial, or is a guest */
  now: null as CurrentStep | null,
  unsaved: noProgress(),
  /** what the page showed in the last frame */
  phase: 'off' as TutPhase,
  /** the step that is shown */
  shown: undefined as TutStep | undefined,
  /** when it appeared, or last reacted to a key, in ms of the page's clock */
  since: 0,
};

tutorialOn.answer(() => tut.now !== null);

/** Resets the tutorial to having no current step. */
export function tutForget(): void {
  tut.now = null;
  tut.unsaved = noProgress();
}

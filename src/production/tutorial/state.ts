import type { Pos } from '../../engine/core/points';
import type { Tree } from '../../engine/world/trees';
import { isTutorialOn } from '../../farm/page';
import type { Target } from '../../shell/controls/targets';

/** A place in the world that the tutorial marks. */
export interface TutMark {
  x: number;
  z: number;
  /** radius of the circle around the place, in metres; if absent, the mark is a square around a bed */
  radius?: number;
  /** height of the arrow above the place, in metres */
  arrowHeight: number;
  /** target of a click inside the circle; if absent, a message tells the player to walk there */
  clickTarget?: Target | undefined;
  /** the marked creature comes to the player by itself, so no gate on the way to it is marked */
  isApproachingPlayer?: true;
  /** the game already marks this target, so the tutorial only shows an arrow while it isn't visible */
  isMarkedByGame?: true;
  /** the crop isn't ripe yet and there is nothing to do, so no arrow points at it */
  isCropGrowing?: true;
  /** the crop is ripe. The player should see it, so its arrow never hangs lower than `arrowHeight` */
  isCropRipe?: true;
}

/** The item that the player must hold during a step. */
export interface RequiredItem {
  /** true if the player can do the step with this item */
  accepts(item: string): boolean;
  /** key of a suitable item that the player has */
  findItem(): string | undefined;
  title: string;
  text(): string;
}

/** A highlighted control. No other control can be pressed. */
interface RequiredControl {
  control(): Element | null | undefined;
  /** the part of the control that the arrow points at; all of it if absent */
  arrowTarget?(): Element | null | undefined;
  /** text beside the arrow */
  label?(): string;
  /** names of the keys that still work */
  allowedKeys: readonly string[];
}

/** A step of the tutorial: a lesson, or a part of one. */
export interface TutStep {
  id: string;
  /** the step continues the lesson before, under the same number */
  continuesLesson?: true;

  // --- what the player sees. Called for every redraw, so these functions must not change anything ---

  icon: string | (() => string);
  title: string | (() => string);
  text: string | (() => string);
  /** shows a dialog with a single button */
  dialog?: { icons: readonly string[]; button: string; xp?: number };
  /** the item that the player must hold */
  tool?: RequiredItem;
  /** the control that the player must press */
  requiredControl?: RequiredControl;
  /** id of the panel in which the step takes place */
  panelId?: string;
  /** a control that is highlighted while all others still work */
  optionalControl?(): Element | null | undefined;
  /** id of the HUD button that isn't locked */
  allowedButton?: 'buildHud' | 'bagHud';
  progress?(): readonly [currentValue: number, goal: number, unit?: string] | null;
  /** places to mark in the world */
  marks?(): TutMark[];

  // --- when the step ends. These functions must not change anything either ---

  /** true if the step is complete; only a dialog may lack it, and then ends with its answer */
  isDone?(): boolean;
  /** returns the id of an earlier step if the player has undone what this step needs */
  stepToRepeat?(): string | null;

  // --- what the step does ---

  /**
   * called whenever the step begins, even if it is complete at once, and when a saved game is loaded: stores the value
   * that progress is counted from, and chooses what to mark
   */
  onStart?(): void;
  /** called in each frame before `isDone`: notes what the player has achieved, or chooses what to mark */
  onFrame?(): void;
}

/**
 * What the tutorial shows now. modal: a dialog; select: the item to take in hand; spot: the control to press; world:
 * places on the farm; indoors: the way to the door; hidden: nothing, while a panel or message is open that isn't part
 * of the step; off: nothing, because there is no step, or the player sleeps or is on the start screen.
 */
export type TutPhase = 'off' | 'modal' | 'indoors' | 'hidden' | 'select' | 'spot' | 'world';

/** State of the current step. */
interface StepState {
  /** index in `TUT_STEPS` */
  index: number;
  /** true once its dialog was answered */
  isDialogAnswered: boolean;
  /** what the player had when the step began: water, coins or feed */
  amountAtStart: number;
  /** seconds of the day that pass in one second, once the player is ready for the night */
  clockSpeed: number;
  /** the tree to chop down */
  tree: Tree | null;
  /** a free position for the building that the player is placing where it doesn't fit */
  freeBuildingPos: Pos | null;
  /** the building, its position and the number of trees when `freeBuildingPos` was last searched */
  lastPosSearchKey: string;
}

/**
 * Progress that the steps share but that isn't saved. After loading, their `isDone` functions see from the farm and the
 * profile what the player has already achieved.
 */
interface UnsavedProgress {
  hasFedChickens: boolean;
  hasSoldCrops: boolean;
  hasBoughtFeed: boolean;
  /** the squares that were chosen for tilling */
  chosenBeds: readonly { i: number; j: number }[] | null;
}

const noProgress = (): UnsavedProgress => ({
  hasFedChickens: false,
  hasSoldCrops: false,
  hasBoughtFeed: false,
  chosenBeds: null,
});

/** State of the tutorial. */
export const tut = {
  /** state of the current step; null if the player has finished the tutorial, or is a guest */
  stepState: null as StepState | null,
  unsavedProgress: noProgress(),
  /** what the tutorial shows; updated each frame */
  phase: 'off' as TutPhase,
  /** the step that is shown */
  shownStep: undefined as TutStep | undefined,
  /** when the player began to read what is shown, in ms: when it appeared, or when they last confirmed it with a key */
  readingStartTime: 0,
};

isTutorialOn.answer(() => tut.stepState !== null);

/** Resets the tutorial to having no current step. */
export function resetTutorial(): void {
  tut.stepState = null;
  tut.unsavedProgress = noProgress();
}

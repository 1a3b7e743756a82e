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

export interface TutStep {
  id: string;
  /** its number among those that the player counts */
  n?: number;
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
  /** takes down what its end is measured by */
  enter?(): void;
  done?(): boolean;
  /** the step to go back to, when the player has undone what this one needs */
  back?(): string | null;
}

/** A newcomer on his way. */
interface Run {
  /** the present step */
  i: number;
  /** its dialog was answered */
  ok: boolean;
  /** what it counts from */
  base: number;
  /** the tree to fell */
  tree: Tree | null;
  /** squares to till, chosen once */
  spots: { i: number; j: number }[] | null;
  /** done for good, whatever step comes back */
  fed: boolean;
  sold: boolean;
  bought: boolean;
}

export const tut = { now: null as Run | null };

export const newRun = (i: number): Run => ({
  i,
  ok: false,
  base: 0,
  tree: null,
  spots: null,
  fed: false,
  sold: false,
  bought: false,
});

tutorialOn.answer(() => tut.now !== null);

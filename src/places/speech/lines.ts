import type { Object3D } from 'three';
import type { Pos } from '../../engine/core/points';
import { inside } from '../../farm/player';

/** A voice's texts, by line id. */
export type Lines = Readonly<Record<string, string>>;

/**
 * Texts of all spoken lines, by voice and line id. The recording of a line is `audio/<voice>/<id>.mp3`. Modules add
 * their lines when they are loaded.
 */
export const FALAS: Record<string, Record<string, string>> = {};

/** Adds lines to a voice. */
export function addLines(voice: string, lines: Lines): void {
  FALAS[voice] = { ...FALAS[voice], ...lines };
}

export const lineText = (voice: string, id: string): string | undefined =>
  Object.hasOwn(FALAS, voice) && Object.hasOwn(FALAS[voice] ?? {}, id)
    ? FALAS[voice]?.[id]
    : undefined;

/** A character who can speak. */
export interface Speaker {
  /** key in `FALAS` */
  voz: string;
  /** name above the bubble */
  nome: string;
  /** current position */
  at(): Pos;
  /** height of the bubble's tip, in metres */
  headY: number;
  /** false if the character is out of sight, which ends the line */
  seen(): boolean;
}

/** A line that is being spoken. */
export interface FalaLine {
  w: Speaker;
  id: string;
  text: string;
  /** seconds since the text began to appear, and seconds spent waiting for the recording */
  t: number;
  wait: number;
  /** seconds that the recording lasts; until it is loaded, an estimate from the text's length */
  dur: number;
  /** called when the line was spoken completely */
  then?: (() => void) | undefined;
  /** called when the line ends, even if it was interrupted */
  fin?: (() => void) | undefined;
  /** seconds of the recording that have been played, by the audio clock */
  heard?: () => number;
  /** stops the recording */
  hush: (() => void) | null;
  started: boolean;
  ended: boolean;
  /** seconds since the line ended */
  fade: number;
  /** played without a position, as in a panel */
  ui: boolean;
  /** shown in a bubble */
  bub: boolean;
}

/** Returns a function that tells whether a figure is visible, with all groups around it. */
export const visibilityCheck = (root: Object3D) => (): boolean => {
  for (let node: Object3D | null = root; node; node = node.parent) if (!node.visible) return false;
  return true;
};

/** The same for characters beyond the farm: their figures stay visible when the player has gone home. */
export const awayVisibilityCheck = (root: Object3D) => {
  const shown = visibilityCheck(root);
  return () => inside.inMine && shown();
};

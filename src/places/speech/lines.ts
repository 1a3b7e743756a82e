import type { Object3D } from 'three';
import type { Pos } from '../../engine/core/points';
import { inside } from '../../farm/player';

/** The text of each line, by its id. */
export type Lines = Readonly<Record<string, string>>;

/**
 * What people say aloud, by their voice: also the folder of its recordings, `audio/<voice>/<id>.mp3`.
 * A line is looked up when it is said, so rooms add voices and lines whenever they load.
 */
export const FALAS: Record<string, Record<string, string>> = {};

/** Adds lines to a voice. */
export function addLines(voice: string, lines: Lines): void {
  FALAS[voice] = { ...FALAS[voice], ...lines };
}

export const lineOf = (voice: string, id: string): string | undefined =>
  Object.hasOwn(FALAS, voice) && Object.hasOwn(FALAS[voice] ?? {}, id)
    ? FALAS[voice]?.[id]
    : undefined;

/** Anybody who can say a line. */
export interface Speaker {
  /** a voice of `FALAS` */
  voz: string;
  /** over the bubble */
  nome: string;
  /** where he stands now */
  at(): Pos;
  /** height of the bubble's tip, in metres */
  headY: number;
  /** he is seen; who isn't falls silent */
  seen(): boolean;
}

/** A line while it is said. */
export interface FalaLine {
  w: Speaker;
  id: string;
  text: string;
  /** seconds since the text began to show, and seconds spent waiting for the voice */
  t: number;
  wait: number;
  /** of the recording; until there is one, as long as the text takes to read */
  dur: number;
  /** after it has run to its end */
  then?: (() => void) | undefined;
  /** after it has ended, cut short or not */
  fin?: (() => void) | undefined;
  /** seconds of its voice that have been heard, by the sound's own clock */
  heard?: () => number;
  /** stops its voice */
  hush: (() => void) | null;
  started: boolean;
  ended: boolean;
  /** seconds since it ended */
  fade: number;
  /** heard flat, from no place */
  ui: boolean;
  /** shown in a bubble */
  bub: boolean;
}

/** Somebody whose figure tells whether he is seen. */
export const byFigure = (root: Object3D) => (): boolean => {
  for (let node: Object3D | null = root; node; node = node.parent) if (!node.visible) return false;
  return true;
};

/** The same for who lives beyond the farm: his figure stays there when the player has gone home. */
export const byFigureThere = (root: Object3D) => {
  const shown = byFigure(root);
  return () => inside.inMine && shown();
};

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

export function addLines(voice: string, lines: Lines): void {
  FALAS[voice] = { ...FALAS[voice], ...lines };
}

export const lineText = (voice: string, id: string): string | undefined =>
  Object.hasOwn(FALAS, voice) && Object.hasOwn(FALAS[voice] ?? {}, id)
    ? FALAS[voice]?.[id]
    : undefined;

/** A character who can say lines. Those who also have conversations with the player are a `ConversationPartner`. */
export interface Speaker {
  /** key in `FALAS` */
  voice: string;
  /** name above the bubble */
  name: string;
  /** returns the current position; a later call may overwrite the returned object */
  getPosition(): Pos;
  /** height of the bubble's tip, in metres */
  bubbleY: number;
  /** false if the character is out of sight, which ends the line */
  isVisible(): boolean;
}

/** A line that is being spoken. */
export interface FalaLine {
  speaker: Speaker;
  id: string;
  text: string;
  /** seconds since the text began to appear */
  timeSinceTextStart: number;
  /** seconds spent waiting for the recording */
  wait: number;
  /** length of the recording in seconds; until it is loaded, an estimate from the text's length */
  duration: number;
  /** called when the line was spoken completely */
  onSpoken?: (() => void) | undefined;
  /** called when the line ends, even if it was interrupted */
  onEnd?: (() => void) | undefined;
  /** returns how many seconds of the recording have been played */
  getPlayedTime?: () => number;
  stopSound: (() => void) | null;
  /** true once the text has begun to appear */
  hasTextStarted: boolean;
  /** true once the line was spoken completely or interrupted */
  ended: boolean;
  /** seconds since the line ended */
  fade: number;
  /** the recording is equally loud everywhere, because the speaker is in a panel or beyond the farm */
  isNonPositional: boolean;
  /** false if the line can only be heard */
  hasBubble: boolean;
}

/** Returns a function that returns true while a figure and all groups that contain it are visible. */
export const makeVisibilityCheck = (root: Object3D) => (): boolean => {
  for (let node: Object3D | null = root; node; node = node.parent) if (!node.visible) return false;
  return true;
};

/**
 * Returns a visibility check for characters beyond the farm. It also checks that the player isn't on the farm, because
 * these characters' models aren't hidden when the player goes home.
 */
export const makeAwayVisibilityCheck = (root: Object3D) => {
  const isFigureVisible = makeVisibilityCheck(root);
  return () => inside.inMine && isFigureVisible();
};

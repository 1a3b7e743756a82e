import type { Rect } from './land';

interface SolidFlags {
  /** the cell whose sale sign it is */
  sign?: string;
  /** a broken piece of fence: walkers pass */
  broken?: boolean;
}

export interface Circle extends SolidFlags {
  x: number;
  z: number;
  r: number;
}

export interface Box extends Rect, SolidFlags {
  rect: true;
}

/** What nobody walks through. */
export type Obstacle = Circle | Box;

/** Fixed things, the farm's fence, and buildings. */
export const obstacles: Obstacle[] = [];
export const fenceObs: Box[] = [];
export const buildObs: Box[] = [];

import type { Object3D } from 'three';
import type { Box } from '../engine/world/solid';

/** A finished building. */
export interface Building {
  id: number;
  /** a row of the catalogue */
  type: string;
  x: number;
  z: number;
  /** quarter turns */
  rot: number;
  /** its trough is filled, and for how many seconds */
  fed: boolean;
  fedT: number;
  /** where the trough stands, and the feed that lies in it */
  feeder?: { x: number; z: number };
  food?: Object3D;
  lvl: number;
  obs: Box[];
}

/** A place where something is being built. */
export interface Site {
  id: number;
  type: string;
  x: number;
  z: number;
  rot: number;
  /** materials brought so far */
  got: Record<string, number>;
}

export const buildings: Building[] = [];
export const sites: Site[] = [];
/** Squares of the crop grid that are stone path, by their bed key. */
export const paths = new Set<string>();

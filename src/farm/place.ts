import type { Scene, Vector3 } from 'three';
import type { Pos } from '../engine/core/points';
import type { Spot } from '../engine/world/spots';

/** A position and the direction to face there. */
export interface Stand extends Pos {
  yaw: number;
}

/** A scene other than the farm: the room of the house, a mine, a port, a valley. */
export interface Place {
  /** 1: the house, 2: an area beyond the farm. Saved and sent, like `area`. */
  where: 1 | 2;
  /** permanent number of the area; 0 for the house */
  area: number;
  scene(): Scene;
  /** where the player arrives */
  entrance(): Stand;
  /** Returns true if the place is loaded. Otherwise loads it; the player waits for the promise. */
  ready?(): true | Promise<void>;
  /** message if it can't be loaded */
  shut?: string;
  /** called when the player arrives */
  enter?(): void;
  /** called when the player leaves */
  leave?(): void;
  /** spots that can be used there */
  spots(): readonly Spot[];
  /** message if the Use action finds nothing nearby */
  hint: string;
  /** Keeps a body of radius r within the walls. Moves a player who walks through an exit to where it leads. */
  walls(pos: Pos, r: number): void;
  /** true outdoors: what would hide the player is cut open, as on the farm */
  open?: boolean;
  /** Writes position and target of the camera, `k` times its usual distance away. As on the farm if absent. */
  camera?(at: Vector3, look: Vector3, k: number): void;
  /** Lights the scene for a share of night and of evening, each 0 to 1. */
  light?(night: number, eve: number): void;
  /** animates the scene; only called while it is visible */
  frame?(dt: number): void;
}

/** Functions that return a place by its `area`, under their `where`. */
export const PLACES: Record<number, (area: number) => Place | null> = {};

/** Returns the place with these numbers, or null if there is none. */
export const placeAt = (where: number, area: number) => PLACES[where]?.(area) ?? null;

import type { Scene, Vector3 } from 'three';
import type { Pos } from '../engine/core/points';
import type { Spot } from '../engine/world/spots';

/** A position, and the direction in which the player faces there. */
export interface PosAndYaw extends Pos {
  /** direction in radians: atan2(dx, dz) */
  yaw: number;
}

/** Anywhere the player can be other than the farm: the room of the house, a mine, a port, a valley. */
export interface Place {
  /** 1 for the house, 2 for an area beyond the farm. The number is saved and sent, like `areaIndex`. */
  placeType: 1 | 2;
  /** index among the areas beyond the farm, which never changes; 0 for the house */
  areaIndex: number;
  getScene(): Scene;
  /** returns where the player arrives */
  getEntrance(): PosAndYaw;
  /** Returns true if the place has loaded. Otherwise loads it and returns a promise, for which the player waits. */
  ensureLoaded?(): true | Promise<void>;
  /** message for the player if the place can't be loaded */
  loadErrorText?: string;
  /** called when the player arrives, before their model appears in the scene */
  onEnter?(): void;
  /** called when the player leaves */
  onLeave?(): void;
  /** returns the spots that the player can use there */
  getSpots(): readonly Spot[];
  /** message for a player who presses Use with nothing nearby */
  nothingNearbyText: string;
  /**
   * Keeps a body with this radius within the walls. If the player walks through an exit, moves them to where it leads.
   */
  keepInside(pos: Pos, radius: number): void;
  /** true if the place is outdoors. Holes are then cut into leaves that would hide the player, as on the farm. */
  isOutdoors?: boolean;
  /**
   * Sets the camera's position and the point that it looks at. `distanceFactor` is a factor on its usual distance. If
   * absent, the camera moves as on the farm.
   */
  placeCamera?(position: Vector3, target: Vector3, distanceFactor: number): void;
  /** Sets the scene's lights. `night` and `evening` say how dark and how red the daylight is, 0 to 1. */
  updateLight?(night: number, evening: number): void;
  /** animates the scene; only called while it is visible */
  animate?(dt: number): void;
}

/**
 * Functions that return a place by its `areaIndex`, one for each `placeType`. The modules that define places add them.
 */
export const PLACE_GETTERS: Record<number, (areaIndex: number) => Place | null> = {};

/** Returns the place with this type and index, or null if there is none. */
export const placeAt = (placeType: number, areaIndex: number) =>
  PLACE_GETTERS[placeType]?.(areaIndex) ?? null;

import type { Object3D } from 'three';
import type { BoxCollider } from '../engine/world/colliders';
import type { Rect } from '../engine/world/land';

/** A finished building. */
export interface Building {
  id: number;
  /** key in `BUILDS` */
  type: string;
  x: number;
  z: number;
  /** rotation, in quarter turns */
  quarterTurns: number;
  /** true if its trough is filled */
  fed: boolean;
  /** seconds since its trough was filled; for a beehive, since its bees were fed */
  fedT: number;
  /** position of its trough */
  troughPosition?: { x: number; z: number };
  /** model of the feed in the trough */
  feedModel?: Object3D;
  /** level, from 1; 0 for buildings without levels */
  lvl: number;
  /** colliders of the building */
  obs: BoxCollider[];
  /** model in the scene */
  model?: Object3D;
  /** area in which its animals walk; `obstacles` are the trough and the huts, which they avoid */
  yard?: Rect & { obstacles: Rect[] };
  pond?: { x: number; z: number; radius: number };
  /** point where workers enter and leave */
  door?: { x: number; z: number };
}

/** A construction site. */
export interface Site {
  id: number;
  type: string;
  x: number;
  z: number;
  quarterTurns: number;
  /** materials delivered so far */
  delivered: Record<string, number>;
}

export const buildings: Building[] = [];
export const sites: Site[] = [];
/** Squares of the crop grid with stone path, by tile key. */
export const paths = new Set<string>();

/** Buildings and construction sites share one series of ids. `nextId` is the next free one. */
export const buildingIdCounter = { nextId: 1 };

/** Returns an id for a new building or site: the given one if it is free, else the next one. */
export function reserveId(wantedId = buildingIdCounter.nextId): number {
  const isTaken = [buildings, sites].some((records) => records.some(({ id }) => id === wantedId));
  const id = isTaken ? buildingIdCounter.nextId : wantedId;
  buildingIdCounter.nextId = Math.max(buildingIdCounter.nextId, id + 1);
  return id;
}

/** Returns how many buildings of a type the farm has, including construction sites. */
export const countBuildings = (type: string) =>
  [...buildings, ...sites].filter((building) => building.type === type).length;

export const findBuilding = (id: number) => buildings.find((building) => building.id === id);

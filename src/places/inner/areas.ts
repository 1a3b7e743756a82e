import type { Group } from 'three';
import type { Pos } from '../../engine/core/points';
import type { Rect } from '../../engine/world/land';
import type { Obstacle } from '../../engine/world/solid';
import type { Spot } from '../../engine/world/spots';
import type { Place, Stand } from '../../farm/place';

// All places beyond the farm share one scene, the inner world. They are side by side, far away from the farm.

/** Origin of the first place, in metres. */
export const MIN = { x: 400, z: 400 };
/** Distance between the origins of neighbouring places, in metres. */
const AREA_DX = 140;

/** Numbers of the places. They must never change: saved games and veins of ore refer to a place by its number. */
export const AREA = {
  nivel1: 0,
  nivel2: 1,
  nivel3: 2,
  nivel4: 3,
  bosque: 4,
  porto: 5,
  cais: 6,
  ilha: 7,
  nivel5: 8,
  nivel6: 9,
  nivel7: 10,
  vale: 11,
} as const;

/** h: hall, t: tunnel from north to south, e: tunnel from east to west, s: stairs down, x: exit */
type RoomKind = 'h' | 't' | 'e' | 's' | 'x';

/** A rectangle on which the player can walk. Overlapping rooms are connected. */
export interface AreaRoom extends Rect {
  t: RoomKind;
}

/** Models, obstacles and spots of a place, created when it is first needed. */
export interface Ground {
  /** positioned at the place's origin, so its children use the place's own coordinates */
  group: Group;
  /** in coordinates of the inner world, like the spots */
  obs: Obstacle[];
  spots: Spot[];
}

/** Picture of a place from above, for the small map. */
export interface AreaPicture {
  image: HTMLCanvasElement;
  /** north-west corner of the image, in the place's coordinates */
  x0: number;
  z0: number;
  /** pixels per metre */
  perMetre: number;
  /** metres from the middle of the small map to its edge */
  reach: number;
  /** colour beyond the image */
  around: string;
}

/** Definition of a place. Points and rectangles are in metres from its own origin: x to the east, z to the south. */
export interface AreaDef {
  /** levels of the mine have two parts: "Nível 1 · Galeria da entrada" */
  name: string;
  /** shown below the name on the first visit */
  tip?: string;
  /** factor for the hardness of the ore */
  mul: number;
  /** colour of sky and fog */
  bg: number;
  floor?: number;
  walls?: readonly number[];
  rooms: AreaRoom[];
  /** z of the stairs down */
  down?: number;
  /** single veins of ore */
  ores?: readonly (readonly [kind: string, x: number, z: number])[];
  /** rows of veins along the walls of a room: its index, letters of the kinds in turn, distance between veins, start */
  rings?: readonly (readonly [room: number, kinds: string, step: number, from?: number])[];
  /** number of crystal clusters */
  crystals?: number;
  /** true if the place is outdoors, not in the mine */
  open?: boolean;
  fog?: readonly [near: number, far: number];
  hemi?: readonly [sky: number, ground: number, strength: number];
  /** colour of the point lights */
  lightC?: number;
  /** factor for the intensity of the lamp that follows the player */
  lamp?: number;
  /** the player leaves the place beyond this z; never if null */
  exitZ?: number | null;
  /** numbers of the levels above and below, and depth from 0; by default they follow from the place's own number */
  up?: number;
  downTo?: number;
  depth?: number;
  /** where the player arrives; by default just inside the exit */
  arrival?: Stand;
  /** message if the Use action finds nothing nearby */
  hint?: () => string;
  /**
   * Builds the place, once. Its code is loaded on demand:
   * `async () => (await loadModule(() => import('./port'))).build(…)`.
   */
  build(ground: Ground, area: number): void | Promise<void>;
  /** message if the place can't be loaded; by default mist blocks the way */
  shut?: string;
  /** Called when the player enters, also when they resume a game here. */
  enter?(): void;
  /** Replaces the usual way out, which leads up one level or back to the farm. */
  onExit?(): void;
  /** Sets the camera, see `Place`; in coordinates of the inner world. */
  camera?: Place['camera'];
  /** Keeps a body inside the place. By default it is kept in the rooms. */
  collide?(pos: Pos, r: number): void;
  /** shown on the small map instead of the rooms */
  picture?: AreaPicture;
  /** colour around the rooms on the small map, for an outdoor place that isn't by the sea */
  beyond?: number;
  /** Adapts the colours to night and evening, both 0 to 1. */
  light?(night: number, eve: number): void;
  /** Animates the place; called in every frame while it is visible. */
  frame?(dt: number): void;
}

/** All places by number. A place is missing if its module isn't loaded. */
export const AREAS: (AreaDef | undefined)[] = [];

export const rr = (
  x0: number,
  x1: number,
  z0: number,
  z1: number,
  t: RoomKind = 'h',
): AreaRoom => ({
  x0,
  x1,
  z0,
  z1,
  t,
});
/**
 * Returns the room at a cave's exit. Rooms must overlap by a metre: the player can't pass where the overlap is narrower
 * than they are.
 */
export const exitRoom = () => rr(-1.3, 1.3, 7, 9.6, 'x');
/** Returns the room at the stairs down. */
export const stairsRoom = (z: number) => rr(-1.3, 1.3, z - 2.6, z + 1, 's');

/** Returns the origin of a place in the inner world. */
export const originOf = (a: number): Pos => ({ x: MIN.x + a * AREA_DX, z: MIN.z });

/** Converts a point of a place to coordinates of the inner world. */
export const toInnerWorld = (a: number, x: number, z: number): Pos => ({
  x: originOf(a).x + x,
  z: originOf(a).z + z,
});

export const mineUp = (a: number) => AREAS[a]?.up ?? a - 1;
export const mineDown = (a: number) => AREAS[a]?.downTo ?? a + 1;
/** Returns the depth of a level, from 0. */
export const mineFundo = (a: number) => AREAS[a]?.depth ?? a;

/** Returns the number of the place at a point of the inner world; -1 on the farm. */
export const areaAt = ({ x }: Pos) =>
  x < MIN.x - AREA_DX / 2 ? -1 : Math.min(AREAS.length - 1, Math.round((x - MIN.x) / AREA_DX));

/** True if the point is inside the rectangle, enlarged by `m` metres on each side. */
export const inRect = (x: number, z: number, { x0, x1, z0, z1 }: Rect, m = 0) =>
  x > x0 - m && x < x1 + m && z > z0 - m && z < z1 + m;

/** True if the point is inside a room of the place, enlarged by `m` metres on each side. */
export const mineIn = (x: number, z: number, m: number, a: number) =>
  AREAS[a]?.rooms.some((room) => inRect(x, z, room, m)) ?? false;

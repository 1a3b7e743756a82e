import type { Group } from 'three';
import type { Pos } from '../../engine/core/points';
import type { Obstacle } from '../../engine/world/colliders';
import { containsPoint, type Rect } from '../../engine/world/land';
import type { Spot } from '../../engine/world/spots';
import type { Place, PosAndYaw } from '../../farm/place';

// All places beyond the farm share one 3D scene, the "inner world". They are side by side, far away from the farm.

/** Origin of the first place, in metres. */
export const MIN = { x: 400, z: 400 };
/** Distance between the origins of neighbouring places, in metres. */
const AREA_DX = 140;

/**
 * Numbers of the places; `nivel1` to `nivel7` are the levels of the mine. They must never change: saved games and veins
 * of ore refer to a place by its number.
 */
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

/** Kind of a room. h: hall, t: tunnel from north to south, e: tunnel from east to west, s: stairs down, x: exit */
type RoomKind = 'h' | 't' | 'e' | 's' | 'x';

/** A rectangle on which the player can walk. Overlapping rooms are connected. */
export interface AreaRoom extends Rect {
  kind: RoomKind;
}

/** Models, obstacles and spots of a place, created when it is first needed. */
export interface AreaContents {
  /** positioned at the place's origin, so its children use the place's own coordinates */
  group: Group;
  /** obstacles, in coordinates of the inner world, like the spots */
  obs: Obstacle[];
  spots: Spot[];
}

/** Picture of a place from above, for the small map. */
export interface AreaPicture {
  image: HTMLCanvasElement;
  /** x of the image's north-west corner, in the place's coordinates */
  x0: number;
  /** z of the image's north-west corner, in the place's coordinates */
  z0: number;
  /** pixels per metre */
  pixelsPerMetre: number;
  /** metres from the middle of the small map to its edge */
  viewRadius: number;
  /** colour of the small map beyond the image */
  backgroundColour: string;
}

/** Definition of a place. Points and rectangles are in metres from its own origin: x to the east, z to the south. */
export interface AreaDef {
  /** name shown to the player; that of a mine level has two parts: "Nível 1 · Galeria da entrada" */
  name: string;
  /** shown below the name on the first visit */
  tip?: string;
  /** factor for the hardness of the ore */
  oreHardness: number;
  /** colour of sky and fog */
  skyColour: number;
  /** colour of the floor */
  floor?: number;
  /** colours of the rocks along the walls */
  walls?: readonly number[];
  rooms: AreaRoom[];
  /** z of the stairs down */
  stairsZ?: number;
  /** single veins of ore */
  ores?: readonly (readonly [kind: string, x: number, z: number])[];
  /**
   * Rows of veins along the walls of a room: the room's index, the veins' kinds, the distance between veins, and the
   * distance of the first vein from the north-west corner. Each kind is a letter, the first of its name, such as "pc"
   * for stone ("pedra") and copper ("cobre") in turn.
   */
  rings?: readonly (readonly [roomIndex: number, kinds: string, spacing: number, start?: number])[];
  /** number of crystal clusters */
  crystals?: number;
  /** true if the place is outdoors, not in the mine */
  open?: boolean;
  /** distances in metres at which the fog begins and is complete */
  fog?: readonly [near: number, far: number];
  /** hemisphere light: its two colours and its intensity */
  hemi?: readonly [sky: number, ground: number, strength: number];
  /** colour of the point lights */
  lightColour?: number;
  /** factor for the intensity of the lamp that follows the player */
  lamp?: number;
  /** z of the exit: the player leaves when they walk further south. By default 9.1; null if there is no such exit. */
  exitZ?: number | null;
  /** number of the level above; by default one less than the level's own */
  levelAbove?: number;
  /** number of the level below; by default one more than the level's own */
  levelBelow?: number;
  /** number of levels above this one; by default the level's own number */
  depth?: number;
  /** where the player arrives; by default just inside the exit */
  arrivalPos?: PosAndYaw;
  /** message if the Use action finds nothing nearby */
  nothingNearbyText?: () => string;
  /** Loads the function that builds the place, when it is first needed. */
  loadBuilder(): Promise<AreaBuilder>;
  /** message if the place can't be loaded; by default it says that mist blocks the way */
  loadErrorText?: string;
  /** Called when the player enters, also when they resume a game here. */
  onEnter?(): void;
  /** Replaces the usual way out, which leads up one level or back to the farm. */
  onExit?(): void;
  /** Places the camera, see `Place`; in coordinates of the inner world. */
  placeCamera?: Place['placeCamera'];
  /** Replaces the usual collisions, which keep the player in the rooms and let them leave at the exits. */
  keepInside?(pos: Pos, radius: number): void;
  /** shown on the small map instead of the outlines of the rooms */
  picture?: AreaPicture;
  /** colour around the rooms on the small map, for an outdoor place that isn't by the sea */
  mapBackgroundColour?: number;
  /** Adapts the colours to the time of day: `night` and `evening` say how much it is night and evening, 0 to 1. */
  updateLight?(night: number, evening: number): void;
  /** Animates the place; called in every frame while it is visible. */
  animate?(dt: number): void;
}

/** The fields of a place's definition that are set once the place is built. */
export type BuiltArea = Pick<AreaDef, 'updateLight' | 'animate' | 'picture'>;
/** Adds a place's models, obstacles and spots to `areaContents`. */
type AreaBuilder = (
  areaContents: AreaContents,
  areaIndex: number,
) => BuiltArea | Promise<BuiltArea>;

/** All places by number. A place is missing if its module isn't loaded. */
export const AREAS: (AreaDef | undefined)[] = [];

/** Creates a room, a hall if `kind` is absent, from its western, eastern, northern and southern edge in metres. */
export const rr = (
  x0: number,
  x1: number,
  z0: number,
  z1: number,
  kind: RoomKind = 'h',
): AreaRoom => ({
  x0,
  x1,
  z0,
  z1,
  kind,
});
/**
 * Returns the room at a cave's exit. The next room must reach south to z = 8 or further, so that the two overlap by at
 * least a metre. Through a smaller overlap the player can't pass.
 */
export const exitRoom = () => rr(-1.3, 1.3, 7, 9.6, 'x');
/** Returns the room at the stairs down. */
export const stairsRoom = (z: number) => rr(-1.3, 1.3, z - 2.6, z + 1, 's');

/** Returns the origin of a place in the inner world. */
export const originOf = (areaIndex: number): Pos => ({ x: MIN.x + areaIndex * AREA_DX, z: MIN.z });

/** Converts a point from a place's own coordinates to those of the scene that all places share. */
export const areaToWorld = (areaIndex: number, x: number, z: number): Pos => ({
  x: originOf(areaIndex).x + x,
  z: originOf(areaIndex).z + z,
});

/** Returns the number of the level of the mine above this one. */
export const mineUp = (areaIndex: number) => AREAS[areaIndex]?.levelAbove ?? areaIndex - 1;
/** Returns the number of the level of the mine below this one. */
export const mineDown = (areaIndex: number) => AREAS[areaIndex]?.levelBelow ?? areaIndex + 1;
/** Returns how many levels of the mine are above this one. */
export const mineFundo = (areaIndex: number) => AREAS[areaIndex]?.depth ?? areaIndex;

/** Returns the number of the place at a point of the inner world; -1 on the farm. */
export const areaIndexAt = ({ x }: Pos) =>
  x < MIN.x - AREA_DX / 2 ? -1 : Math.min(AREAS.length - 1, Math.round((x - MIN.x) / AREA_DX));

/** True if the point is inside a room of the place, enlarged by `margin` metres on each side. */
export const mineIn = (x: number, z: number, margin: number, areaIndex: number) =>
  AREAS[areaIndex]?.rooms.some((room) => containsPoint(room, { x, z }, margin)) ?? false;

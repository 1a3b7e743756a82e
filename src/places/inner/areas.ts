import type { Group } from 'three';
import type { Pos } from '../../engine/core/points';
import type { Rect } from '../../engine/world/land';
import type { Obstacle } from '../../engine/world/solid';
import type { Spot } from '../../engine/world/spots';
import type { Place, Stand } from '../../farm/place';

// Every place beyond the farm lies in one inner world, side by side and far from the farm.

/** Where the inner world begins, and how far apart its places lie, in metres. */
export const MIN = { x: 400, z: 400 };
const AREA_DX = 140;

/** Their numbers are for ever: saved games and veins of ore name a place by it. */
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

/** h hall, t tunnel north to south, e tunnel east to west, s way down, x way out */
type RoomKind = 'h' | 't' | 'e' | 's' | 'x';

/** A piece of ground on which one can walk; where two overlap, one passes from one into the other. */
export interface AreaRoom extends Rect {
  t: RoomKind;
}

/** What is seen, solid and used in a place, made when somebody first sees it. */
export interface Ground {
  /** stands at the place's own origin: children have the place's metres */
  group: Group;
  /** in metres of the inner world, like the spots */
  obs: Obstacle[];
  spots: Spot[];
}

/** A place from above. */
export interface AreaPicture {
  image: HTMLCanvasElement;
  /** its north-west corner in metres of the place, and its pixels for each metre */
  x0: number;
  z0: number;
  perMetre: number;
  /** metres from the middle of the small map to its rim, and the colour of what lies beyond the picture */
  reach: number;
  around: string;
}

/** One place. Points and rectangles are metres from its own origin: x to the east, z to the south. */
export interface AreaDef {
  /** of a mine level: "Nível 1 · Galeria da entrada" */
  name: string;
  /** below the name when somebody first comes down */
  tip?: string;
  /** how much harder its ore is */
  mul: number;
  /** of its sky and fog */
  bg: number;
  floor?: number;
  walls?: readonly number[];
  rooms: AreaRoom[];
  /** z of the stairs down */
  down?: number;
  /** veins of ore: single ones, and rows along the walls of a hall */
  ores?: readonly (readonly [kind: string, x: number, z: number])[];
  rings?: readonly (readonly [room: number, kinds: string, step: number, from?: number])[];
  /** clusters of crystals */
  crystals?: number;
  /** under the open sky: no mine */
  open?: boolean;
  fog?: readonly [near: number, far: number];
  hemi?: readonly [sky: number, ground: number, strength: number];
  /** colour of the room's lights, and strength of the lamp that goes along */
  lightC?: number;
  lamp?: number;
  /** who walks beyond this z leaves; never if null */
  exitZ?: number | null;
  /** the levels above and below, and how deep it lies; its neighbours in the list if absent */
  up?: number;
  downTo?: number;
  depth?: number;
  /** where somebody arrives; before the exit if absent */
  arrival?: Stand;
  /** said when the Use action finds nothing near */
  hint?: () => string;
  /** Makes what there is, once: its code comes with it, `async () => (await fetched(() => import('./port'))).build(…)`. */
  build(ground: Ground, area: number): void | Promise<void>;
  /** said when it can't be reached, if it isn't the mist */
  shut?: string;
  /** The player comes, or goes on where he stopped. */
  enter?(): void;
  /** Leaves it; else one climbs a level, or comes back to the farm. */
  onExit?(): void;
  /** Where the camera belongs, as `Place` has it; in metres of the inner world. */
  camera?: Place['camera'];
  /** Keeps a walker within it, in place of the rooms. */
  collide?(pos: Pos, r: number): void;
  /** what the small map shows in place of the rooms */
  picture?: AreaPicture;
  /** the colour around the rooms there, if an open place doesn't lie by the sea */
  beyond?: number;
  /** colours it by night and evening, 0 to 1 */
  light?(night: number, eve: number): void;
  /** moves on what lives there, while it is seen */
  frame?(dt: number): void;
}

/** Every place by its number; one whose room isn't there is missing. */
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
 * The way out of a cave, and the way down at the stairs. Rooms share a metre with the next one: where
 * it is less than a walker is wide, he can't pass.
 */
export const exitRoom = () => rr(-1.3, 1.3, 7, 9.6, 'x');
export const stairsRoom = (z: number) => rr(-1.3, 1.3, z - 2.6, z + 1, 's');

/** Where a place has its own 0, 0. */
export const originOf = (a: number): Pos => ({ x: MIN.x + a * AREA_DX, z: MIN.z });

/** A point of a place, as the inner world has it. */
export const inWorld = (a: number, x: number, z: number): Pos => ({
  x: originOf(a).x + x,
  z: originOf(a).z + z,
});

export const mineUp = (a: number) => AREAS[a]?.up ?? a - 1;
export const mineDown = (a: number) => AREAS[a]?.downTo ?? a + 1;
/** How deep a level lies, from 0. */
export const mineFundo = (a: number) => AREAS[a]?.depth ?? a;

/** The place in which a point of the inner world lies; -1 on the farm. */
export const areaAt = ({ x }: Pos) =>
  x < MIN.x - AREA_DX / 2 ? -1 : Math.min(AREAS.length - 1, Math.round((x - MIN.x) / AREA_DX));

/** The point lies in a room grown by so many metres. */
export const inRect = (x: number, z: number, { x0, x1, z0, z1 }: Rect, m = 0) =>
  x > x0 - m && x < x1 + m && z > z0 - m && z < z1 + m;

/** The point lies in some room of a place. */
export const mineIn = (x: number, z: number, m: number, a: number) =>
  AREAS[a]?.rooms.some((room) => inRect(x, z, room, m)) ?? false;

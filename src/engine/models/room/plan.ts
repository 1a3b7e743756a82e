import type { Rect } from '../../world/land';

/** Width and height of a window's glass, in metres. */
export const PANE_SIZE = [1.36, 1.06] as const;
/** Height of a window's middle above the floor, in metres. */
export const WINDOW_Y = 1.85;

/** The kinds of furniture and decoration in the room of the farm house. */
export type FurnishingKind =
  | 'bed'
  | 'stove'
  | 'table'
  | 'longTable'
  | 'jars'
  | 'chest'
  | 'rug'
  | 'mat'
  | 'window'
  | 'books'
  | 'sofa'
  | 'lamp'
  | 'picture'
  | 'plant'
  | 'chandelier'
  | 'clock'
  | 'runner'
  | 'bigPlant';

/** A piece of furniture or decoration in the room. */
export interface Furnishing {
  kind: FurnishingKind;
  /** position relative to the room's middle, in metres; the door is on the +z side */
  x: number;
  z: number;
  /** absent if players can walk through it */
  collider?: Rect;
}

/** The wall that a furnishing moves with when the room gets larger; "-" if the furnishing stays where it is. */
type SideWall = 'left' | 'right' | '-';
type EndWall = 'back' | 'front' | '-';

/** An entry in the list of all furnishings: at which levels of the house the room has one, and where. */
interface FurnishingEntry {
  kind: FurnishingKind;
  /** first level of the house at which the room has it */
  minLevel: number;
  /** last level of the house at which the room has it; without this field, it stays */
  maxLevel?: number;
  /** position in a room of 10 × 7 metres, with the wall that it follows in each direction */
  anchor: readonly [x: number, side: SideWall, z: number, end: EndWall];
  /** collider: half its width, half its depth, and its offset from that position */
  colliderSize?: readonly [halfWidth: number, halfDepth: number, dx?: number, dz?: number];
}

const FURNISHINGS: readonly FurnishingEntry[] = [
  { kind: 'bed', minLevel: 1, anchor: [-3.5, 'left', -2.05, 'back'], colliderSize: [0.85, 1.35] },
  { kind: 'stove', minLevel: 1, anchor: [4.1, 'right', -2.9, 'back'], colliderSize: [0.85, 0.5] },
  {
    kind: 'table',
    minLevel: 1,
    maxLevel: 2,
    anchor: [3.2, 'right', 2.35, 'front'],
    colliderSize: [1.15, 0.5],
  },
  {
    kind: 'longTable',
    minLevel: 3,
    maxLevel: 3,
    anchor: [0.6, '-', -0.7, '-'],
    colliderSize: [1.3, 1.2],
  },
  { kind: 'longTable', minLevel: 4, anchor: [0.6, '-', -0.7, '-'], colliderSize: [1.6, 1.2] },
  { kind: 'jars', minLevel: 1, anchor: [1.4, 'right', -3.35, 'back'] },
  {
    kind: 'chest',
    minLevel: 1,
    anchor: [-4.55, 'left', 2.75, 'front'],
    colliderSize: [0.45, 0.72, 0, 0.03],
  },
  { kind: 'rug', minLevel: 1, anchor: [0, '-', 1.5, 'front'] },
  { kind: 'mat', minLevel: 1, anchor: [0, '-', 3.15, 'front'] },
  { kind: 'window', minLevel: 1, anchor: [-1.2, '-', -3.5, 'back'] },
  { kind: 'window', minLevel: 3, anchor: [-3.5, 'left', -3.5, 'back'] },
  {
    kind: 'books',
    minLevel: 3,
    anchor: [-4.72, 'left', -0.6, 'front'],
    colliderSize: [0.42, 1, 0.2],
  },
  {
    kind: 'sofa',
    minLevel: 3,
    anchor: [4.1, 'right', 1.8, 'front'],
    colliderSize: [0.62, 1.15, 0.02, -0.05],
  },
  { kind: 'lamp', minLevel: 3, anchor: [4.3, 'right', 0.2, 'front'] },
  { kind: 'picture', minLevel: 3, anchor: [1.05, 'right', -3.5, 'back'] },
  { kind: 'picture', minLevel: 3, anchor: [-3, '-', -3.5, 'back'] },
  { kind: 'plant', minLevel: 3, anchor: [-4.4, 'left', 1.55, 'front'] },
  { kind: 'plant', minLevel: 3, anchor: [4.3, 'right', 3.1, 'front'] },
  { kind: 'chandelier', minLevel: 4, anchor: [0.6, '-', 0.9, '-'] },
  {
    kind: 'clock',
    minLevel: 4,
    anchor: [-2.2, 'left', -3.2, 'back'],
    colliderSize: [0.4, 0.25, 0, 0.05],
  },
  { kind: 'runner', minLevel: 4, anchor: [0, '-', -0.7, 'front'] },
  { kind: 'bigPlant', minLevel: 4, anchor: [4.45, 'right', -2.9, 'front'] },
];

/** Converts a position in a room of 10 × 7 metres to one in a room of another size. */
export function positionInRoom(
  [x, side, z, end]: FurnishingEntry['anchor'],
  [halfWidth, halfDepth]: readonly [halfWidth: number, halfDepth: number],
): { x: number; z: number } {
  const extraWidth = halfWidth - 5;
  const extraDepth = halfDepth - 3.5;
  return {
    x: x + (side === 'left' ? -extraWidth : side === 'right' ? extraWidth : 0),
    z: z + (end === 'back' ? -extraDepth : end === 'front' ? extraDepth : 0),
  };
}

/** Returns the furnishings of the room at a house level, with their positions and colliders. */
export const roomFurnishings = (
  level: number,
  halfSize: readonly [halfWidth: number, halfDepth: number],
): Furnishing[] =>
  FURNISHINGS.filter(({ minLevel, maxLevel = 4 }) => level >= minLevel && level <= maxLevel).map(
    ({ kind, anchor, colliderSize }) => {
      const { x, z } = positionInRoom(anchor, halfSize);
      if (!colliderSize) return { kind, x, z };
      const [colliderHalfWidth, colliderHalfDepth, dx = 0, dz = 0] = colliderSize;
      const centerX = x + dx;
      const centerZ = z + dz;
      return {
        kind,
        x,
        z,
        collider: {
          x0: centerX - colliderHalfWidth,
          x1: centerX + colliderHalfWidth,
          z0: centerZ - colliderHalfDepth,
          z1: centerZ + colliderHalfDepth,
        },
      };
    },
  );

import type { Rect } from '../../world/land';

/** Width and height of a window's glass, and the height of its middle, in metres. */
export const PANE_SIZE = [1.36, 1.06] as const;
export const WINDOW_Y = 1.85;

/** The kinds of furniture and decoration in the room of the farm house. */
export type PieceKind =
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

export interface Piece {
  kind: PieceKind;
  /** position relative to the room's middle, in metres; the door is on the +z side */
  x: number;
  z: number;
  /** the piece's collider */
  solid?: Rect;
}

/** The wall from which a piece keeps its distance when the room gets larger; "-" for none. */
type SideWall = 'left' | 'right' | '-';
type EndWall = 'back' | 'front' | '-';

interface PieceRow {
  kind: PieceKind;
  /** first and last level of the house at which the room has the piece */
  from: number;
  to?: number;
  /** position in a room of 10 × 7 metres, with the wall that the piece follows in each direction */
  at: readonly [x: number, side: SideWall, z: number, end: EndWall];
  /** collider: half its width, half its depth, and its offset from the piece's position */
  solid?: readonly [hx: number, hz: number, dx?: number, dz?: number];
}

const PIECE_ROWS: readonly PieceRow[] = [
  { kind: 'bed', from: 1, at: [-3.5, 'left', -2.05, 'back'], solid: [0.85, 1.35] },
  { kind: 'stove', from: 1, at: [4.1, 'right', -2.9, 'back'], solid: [0.85, 0.5] },
  { kind: 'table', from: 1, to: 2, at: [3.2, 'right', 2.35, 'front'], solid: [1.15, 0.5] },
  { kind: 'longTable', from: 3, to: 3, at: [0.6, '-', -0.7, '-'], solid: [1.3, 1.2] },
  { kind: 'longTable', from: 4, at: [0.6, '-', -0.7, '-'], solid: [1.6, 1.2] },
  { kind: 'jars', from: 1, at: [1.4, 'right', -3.35, 'back'] },
  {
    kind: 'chest',
    from: 1,
    at: [-4.55, 'left', 2.75, 'front'],
    solid: [0.45, 0.72, 0, 0.03],
  },
  { kind: 'rug', from: 1, at: [0, '-', 1.5, 'front'] },
  { kind: 'mat', from: 1, at: [0, '-', 3.15, 'front'] },
  { kind: 'window', from: 1, at: [-1.2, '-', -3.5, 'back'] },
  { kind: 'window', from: 3, at: [-3.5, 'left', -3.5, 'back'] },
  { kind: 'books', from: 3, at: [-4.72, 'left', -0.6, 'front'], solid: [0.42, 1, 0.2] },
  { kind: 'sofa', from: 3, at: [4.1, 'right', 1.8, 'front'], solid: [0.62, 1.15, 0.02, -0.05] },
  { kind: 'lamp', from: 3, at: [4.3, 'right', 0.2, 'front'] },
  { kind: 'picture', from: 3, at: [1.05, 'right', -3.5, 'back'] },
  { kind: 'picture', from: 3, at: [-3, '-', -3.5, 'back'] },
  { kind: 'plant', from: 3, at: [-4.4, 'left', 1.55, 'front'] },
  { kind: 'plant', from: 3, at: [4.3, 'right', 3.1, 'front'] },
  { kind: 'chandelier', from: 4, at: [0.6, '-', 0.9, '-'] },
  { kind: 'clock', from: 4, at: [-2.2, 'left', -3.2, 'back'], solid: [0.4, 0.25, 0, 0.05] },
  { kind: 'runner', from: 4, at: [0, '-', -0.7, 'front'] },
  { kind: 'bigPlant', from: 4, at: [4.45, 'right', -2.9, 'front'] },
];

/** Converts a position in the room of 10 × 7 metres to one in a room that extends hw and hd metres from its middle. */
export function positionInRoom(
  [x, side, z, end]: PieceRow['at'],
  [hw, hd]: readonly [hw: number, hd: number],
): { x: number; z: number } {
  const wider = hw - 5;
  const deeper = hd - 3.5;
  return {
    x: x + (side === 'left' ? -wider : side === 'right' ? wider : 0),
    z: z + (end === 'back' ? -deeper : end === 'front' ? deeper : 0),
  };
}

/** Returns the pieces of the room at a house level, with their positions and colliders. */
export const roomPlan = (level: number, size: readonly [hw: number, hd: number]): Piece[] =>
  PIECE_ROWS.filter(({ from, to = 4 }) => level >= from && level <= to).map(
    ({ kind, at, solid }) => {
      const { x, z } = positionInRoom(at, size);
      if (!solid) return { kind, x, z };
      const [hx, hz, dx = 0, dz = 0] = solid;
      const cx = x + dx;
      const cz = z + dz;
      return { kind, x, z, solid: { x0: cx - hx, x1: cx + hx, z0: cz - hz, z1: cz + hz } };
    },
  );

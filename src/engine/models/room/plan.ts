import type { Rect } from '../../world/land';

/** Width and height of a window's glass, and the height of its middle, in metres. */
export const PANE = [1.36, 1.06] as const;
export const WINDOW_Y = 1.85;

/** What can stand in the house's room. */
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
  /** from the room's middle, in metres; the door looks to +z */
  x: number;
  z: number;
  /** what nobody walks through */
  solid?: Rect;
}

/** The wall that a piece keeps its distance to while the room grows; "-" is none. */
type Side = 'left' | 'right' | '-';
type End = 'back' | 'front' | '-';

interface Row {
  kind: PieceKind;
  /** the levels of the house that have it */
  from: number;
  to?: number;
  /** in the room of 10 × 7 metres */
  at: readonly [x: number, side: Side, z: number, end: End];
  /** half width, half depth, and how far its middle lies off the piece's */
  solid?: readonly [hx: number, hz: number, dx?: number, dz?: number];
}

const ROWS: readonly Row[] = [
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

/** Moves a point of the 10 × 7 m room with the walls of one that reaches hw and hd from its middle. */
export function inRoom(
  [x, side, z, end]: Row['at'],
  [hw, hd]: readonly [hw: number, hd: number],
): { x: number; z: number } {
  const wider = hw - 5;
  const deeper = hd - 3.5;
  return {
    x: x + (side === 'left' ? -wider : side === 'right' ? wider : 0),
    z: z + (end === 'back' ? -deeper : end === 'front' ? deeper : 0),
  };
}

/** What stands where in the room of a house level. */
export const roomPlan = (level: number, size: readonly [hw: number, hd: number]): Piece[] =>
  ROWS.filter(({ from, to = 4 }) => level >= from && level <= to).map(({ kind, at, solid }) => {
    const { x, z } = inRoom(at, size);
    if (!solid) return { kind, x, z };
    const [hx, hz, dx = 0, dz = 0] = solid;
    const cx = x + dx;
    const cz = z + dz;
    return { kind, x, z, solid: { x0: cx - hx, x1: cx + hx, z0: cz - hz, z1: cz + hz } };
  });

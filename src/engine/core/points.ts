/** A place on the ground, in metres. */
export interface Pos {
  x: number;
  z: number;
}

/** A point of the world. */
export interface Point extends Pos {
  y: number;
}

/** The point y metres over a place on the ground. */
export const over = ({ x, z }: Pos, y: number): Point => ({ x, y, z });

/** Less than `within` metres apart. The first test spares most of the roots. */
export const near = (a: Pos, x: number, z: number, within: number) =>
  Math.abs(a.x - x) < within && Math.hypot(a.x - x, a.z - z) < within;

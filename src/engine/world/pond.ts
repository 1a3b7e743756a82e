/** Position and radius of the fish pond, in metres. */
export const POND = { x: -16, z: 22, r: 4.6 };

/** True if a point is in the pond, or less than `pad` metres from it. */
export const inPond = (x: number, z: number, pad = 0): boolean =>
  Math.hypot(x - POND.x, z - POND.z) < POND.r + pad;

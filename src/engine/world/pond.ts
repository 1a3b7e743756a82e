/** Position and radius of the fish pond, in metres. */
export const POND = { x: -16, z: 22, radius: 4.6 };

/** True if a point is in the pond, or less than `margin` metres from it. */
export const inPond = (x: number, z: number, margin = 0): boolean =>
  Math.hypot(x - POND.x, z - POND.z) < POND.radius + margin;

/** Where the fish pond lies. */
export const POND = { x: -16, z: 22, r: 4.6 };

/** Less than `pad` metres from the pond's water, or in it. */
export const inPond = (x: number, z: number, pad = 0): boolean =>
  Math.hypot(x - POND.x, z - POND.z) < POND.r + pad;

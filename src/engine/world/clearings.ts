import { CELL } from './land';
import { HOUSE, MARKET } from './landmarks';

/** Coordinates of the lines along which the farm's fences run, or will run once more land is bought. */
const FENCE_LINES = [-1.5 * CELL, -0.5 * CELL, 0.5 * CELL, 1.5 * CELL];

/** True where no tree or rock may be: within `margin` metres of a fence line, and around house and market. */
export const inClearing = (x: number, z: number, margin: number) =>
  FENCE_LINES.some((line) => Math.abs(x - line) < margin || Math.abs(z - line) < margin) ||
  (Math.abs(x - HOUSE.x) < 5 && z > HOUSE.z - 4 && z < HOUSE.z + 7) ||
  Math.hypot(x - MARKET.x, z - MARKET.z) < 7 ||
  // the road from the house to the market
  (Math.abs(x) < 4 && z > 8 && z < 30);

import { CELL } from './land';
import { HOUSE, MARKET } from './landmarks';

/** Lines along which fences run, or will run. */
const EDGES = [-1.5 * CELL, -0.5 * CELL, 0.5 * CELL, 1.5 * CELL];

/** Where no tree and no rock may stand: `pad` metres along the fences, around house and market. */
export const inClearing = (x: number, z: number, pad: number) =>
  EDGES.some((b) => Math.abs(x - b) < pad || Math.abs(z - b) < pad) ||
  (Math.abs(x - HOUSE.x) < 5 && z > HOUSE.z - 4 && z < HOUSE.z + 7) ||
  Math.hypot(x - MARKET.x, z - MARKET.z) < 7 ||
  // the road between them
  (Math.abs(x) < 4 && z > 8 && z < 30);

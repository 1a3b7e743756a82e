import { hook } from '../../../engine/core/hook';
import { TILE } from '../../../engine/world/landmarks';
import { getTile, isRipe, tileIJ } from '../../../farm/beds';
import { whyNotUse } from '../../../farm/field-work';
import { itemOf } from '../../../farm/items';
import { player } from '../../../farm/player';
import { isTileTool } from '../../hotbar';

/** Returns how useful an item is on a square of the crop grid; 0 if it can do nothing there. */
export const aimValue = hook((i: number, j: number, item: string): number => {
  const tile = getTile(i, j);
  if (isRipe(tile)) return RIPE_VALUE;
  const wanted = itemOf(item)?.bed?.wanted?.(tile) ?? 1;
  return wanted && isTileTool(item) && !whyNotUse(item, i, j) ? wanted : 0;
});

/** Value of a ripe crop, the highest there is. */
const RIPE_VALUE = 2;
/** Reach of the Use action on the field, in metres. */
const FIELD_REACH = 2.4;
/** Penalty for a square behind the player: anything useful in front comes first. */
const BEHIND_PENALTY = 10;
/** Penalty for a square where nothing can be done: it is only chosen to tell the player why. */
const USELESS_PENALTY = 100;

/**
 * Returns the square that the Use action works on. It is near, in front of the player rather than to the side, and
 * useful for the held item. If there is none, it is a tilled square in front, or else the square ahead.
 */
export function aimTile(): { i: number; j: number } {
  const { pos, yaw, tool } = player;
  const fx = Math.sin(yaw);
  const fz = Math.cos(yaw);
  const here = tileIJ(pos.x, pos.z);
  let best = tileIJ(pos.x + 1.4 * fx, pos.z + 1.4 * fz);
  let least = Infinity;
  for (let j = here.j - 2; j <= here.j + 2; j++) {
    for (let i = here.i - 2; i <= here.i + 2; i++) {
      const dx = i * TILE - pos.x;
      const dz = j * TILE - pos.z;
      const d = Math.hypot(dx, dz);
      const ahead = d < 0.35 ? 1 : (dx * fx + dz * fz) / d;
      const behind = ahead < -0.55 && d > 1.1;
      const cost = d * (1.5 - 0.6 * ahead) + (behind ? BEHIND_PENALTY : 0);
      if (d > FIELD_REACH || cost - 0.25 * RIPE_VALUE >= least) continue; // not the best, even with a ripe crop
      const isBed = getTile(i, j)?.soil;
      const value = behind && !isBed ? 0 : aimValue(i, j, tool);
      // the hoe needs untilled ground
      if (!value && (!isBed || ahead <= 0 || tool === 'enxada')) continue;
      const score = value ? cost - 0.25 * value : cost + USELESS_PENALTY;
      if (score >= least) continue;
      least = score;
      best = { i, j };
    }
  }
  return best;
}

import { hook } from '../../../engine/core/hook';
import { TILE } from '../../../engine/world/landmarks';
import { getTile, isRipe, tileIJ } from '../../../farm/beds';
import { whyNotUse } from '../../../farm/field-work';
import { itemDefOf } from '../../../farm/items';
import { player } from '../../../farm/player';
import { isTileTool } from '../../hotbar';

/** Returns how useful an item is on a square of the crop grid; 0 if it can do nothing there. */
export const aimValue = hook((i: number, j: number, item: string): number => {
  const tile = getTile(i, j);
  if (isRipe(tile)) return RIPE_VALUE;
  const value = itemDefOf(item)?.tileWork?.aimPriority?.(tile) ?? 1;
  return value && isTileTool(item) && !whyNotUse(item, i, j) ? value : 0;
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
  const forwardX = Math.sin(yaw);
  const forwardZ = Math.cos(yaw);
  const playerSquare = tileIJ(pos.x, pos.z);
  let bestSquare = tileIJ(pos.x + 1.4 * forwardX, pos.z + 1.4 * forwardZ);
  let leastCost = Infinity;
  for (let j = playerSquare.j - 2; j <= playerSquare.j + 2; j++) {
    for (let i = playerSquare.i - 2; i <= playerSquare.i + 2; i++) {
      const dx = i * TILE - pos.x;
      const dz = j * TILE - pos.z;
      const distance = Math.hypot(dx, dz);
      const cosToForward = distance < 0.35 ? 1 : (dx * forwardX + dz * forwardZ) / distance;
      const isBehind = cosToForward < -0.55 && distance > 1.1;
      const positionCost = distance * (1.5 - 0.6 * cosToForward) + (isBehind ? BEHIND_PENALTY : 0);
      // out of reach, or not the best square even with a ripe crop
      if (distance > FIELD_REACH || positionCost - 0.25 * RIPE_VALUE >= leastCost) continue;
      const isTilled = getTile(i, j)?.isTilled;
      const value = isBehind && !isTilled ? 0 : aimValue(i, j, tool);
      // a square where nothing can be done is chosen only if it's tilled and in front, and never for the hoe
      if (!value && (!isTilled || cosToForward <= 0 || tool === 'enxada')) continue;
      const totalCost = value ? positionCost - 0.25 * value : positionCost + USELESS_PENALTY;
      if (totalCost >= leastCost) continue;
      leastCost = totalCost;
      bestSquare = { i, j };
    }
  }
  return bestSquare;
}

import { hook } from '../../../engine/core/hook';
import { seedOf } from '../../../engine/world/crop-kinds';
import { TILE } from '../../../engine/world/landmarks';
import { have } from '../../../farm/bag';
import { getTile, isRipe, tileIJ } from '../../../farm/beds';
import { itemOf } from '../../../farm/items';
import { player } from '../../../farm/player';
import { inSeason } from '../../../farm/seasons';

/** How much an item is wanted on a square of the crop grid; 0 where it can do nothing. */
export const aimValue = hook((i: number, j: number, item: string): number => {
  const tile = getTile(i, j);
  if (isRipe(tile)) return RIPE_FIRST;
  const bed = itemOf(item)?.bed;
  if (bed) {
    const wanted = bed.wanted?.(tile) ?? 1;
    return wanted && !bed.whyNot(i, j, tile) ? wanted : 0;
  }
  const seed = seedOf(item);
  // what has run out never hides a ripe crop
  return seed && tile?.soil && !tile.crop && have(item) > 0 && inSeason(seed) ? 1 : 0;
});

/** The highest value there is. */
const RIPE_FIRST = 2;
/** How far the farmer works with the Use action, in metres. */
const FAR = 2.4;
/** What a bed behind his back comes after: anything useful before him. */
const BEHIND = 10;

/**
 * The square that the Use action works on: near, before the farmer rather than beside him, and of
 * use for what he holds. Without one it is such a bed behind him, then the one before him, about
 * which he is told why nothing is to be done there, and at last the square ahead.
 */
export function aimTile(): { i: number; j: number } {
  const { pos, yaw, tool } = player;
  const fx = Math.sin(yaw);
  const fz = Math.cos(yaw);
  const here = tileIJ(pos.x, pos.z);
  let best = tileIJ(pos.x + 1.4 * fx, pos.z + 1.4 * fz);
  let least = Infinity;
  let toBed = tool === 'enxada' ? 0 : Infinity; // a hoe wants new ground
  for (let j = here.j - 2; j <= here.j + 2; j++) {
    for (let i = here.i - 2; i <= here.i + 2; i++) {
      const dx = i * TILE - pos.x;
      const dz = j * TILE - pos.z;
      const d = Math.hypot(dx, dz);
      const ahead = d < 0.35 ? 1 : (dx * fx + dz * fz) / d;
      const behind = ahead < -0.55 && d > 1.1;
      // what a bed behind him wants is done where nothing before him wants it
      if (d > FAR || (behind && !(getTile(i, j)?.soil && aimValue(i, j, tool)))) continue;
      const way = d * (1.5 - 0.6 * ahead) + (behind ? BEHIND : 0);
      if (way - 0.25 * RIPE_FIRST >= least) continue; // whatever grows there
      const value = aimValue(i, j, tool);
      const score = way - 0.25 * value;
      if (!value && least === Infinity && ahead > 0 && way < toBed && getTile(i, j)?.soil) {
        toBed = way;
        best = { i, j };
      }
      if (!value || score >= least) continue;
      least = score;
      best = { i, j };
    }
  }
  return best;
}

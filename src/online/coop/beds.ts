import * as v from 'valibot';
import { lenientList } from '../../engine/core/schemas';
import {
  applyBed,
  bedSchema,
  bedToRow,
  removeTile,
  savedGridIndex,
  type Tile,
  tiles,
} from '../../farm/beds';

// Sends the guests the crop beds that have changed. There are many beds, but few change at once.

/** Message about crop beds. `s`: beds with their present state. `d`: squares of the grid that are no longer beds. */
export const bedNews = v.object({
  s: lenientList(bedSchema),
  d: lenientList(v.tuple([savedGridIndex, savedGridIndex])),
});

/** Returns a text that changes when a bed has to be sent: not while its crop grows within the same stage. */
const changeKey = (tile: Tile) => bedToRow(tile, tile.crop?.stage ?? 0).join();

/** Beds as they were last sent, in the form of `changeKey`. */
const lastSent = new Map<string, string>();

/**
 * Returns the beds that have changed since the last call, or null if there are none. `includeAll` returns every bed.
 */
export function collectBedChanges(includeAll = false): { s: unknown[]; d: number[][] } | null {
  const changed: unknown[] = [];
  for (const [key, tile] of tiles) {
    if (!tile.isTilled) continue;
    const stateText = changeKey(tile);
    if (!includeAll && lastSent.get(key) === stateText) continue;
    lastSent.set(key, stateText);
    changed.push(bedToRow(tile));
  }
  const removed: number[][] = [];
  for (const key of lastSent.keys()) {
    if (tiles.get(key)?.isTilled) continue;
    lastSent.delete(key);
    removed.push(key.split(',').map(Number));
  }
  return includeAll || changed.length || removed.length ? { s: changed, d: removed } : null;
}

/** Applies the host's beds to this device's farm. `includeAll` removes every bed that isn't among them. */
export function applyBeds(
  { s: changed, d: removed }: v.InferOutput<typeof bedNews>,
  includeAll: boolean,
): void {
  const received = new Set(changed.map(applyBed));
  for (const tile of [...tiles.values()]) {
    const isRemoved = removed.some(([i, j]) => i === tile.i && j === tile.j);
    if (isRemoved || (includeAll && tile.isTilled && !received.has(tile))) removeTile(tile);
  }
}

import * as v from 'valibot';
import { listSkippingInvalid } from '../../engine/core/schemas';
import {
  applyBed,
  bedSchema,
  bedToRow,
  removeTile,
  savedGridIndexSchema,
  type Tile,
  tiles,
} from '../../farm/beds';

// Sends the guests the crop beds that have changed. There are many beds, but few change at once.

/** Message about crop beds. `s`: beds with their present state. `d`: squares of the grid that are no longer beds. */
export const bedChangesSchema = v.object({
  s: listSkippingInvalid(bedSchema),
  d: listSkippingInvalid(v.tuple([savedGridIndexSchema, savedGridIndexSchema])),
});

/**
 * Returns a bed's state as text. If the text has changed, the bed is sent again. Growth within the same stage doesn't
 * change it.
 */
const bedStateText = (tile: Tile) => bedToRow(tile, tile.crop?.stage ?? 0).join();

/** Beds as they were last sent, in the form of `bedStateText`. */
const lastSentBeds = new Map<string, string>();

/**
 * Returns the beds that have changed since the last call, or null if there are none. `includeAll` returns every bed.
 */
export function collectBedChanges(includeAll = false): { s: unknown[]; d: number[][] } | null {
  const changedBeds: unknown[] = [];
  for (const [key, tile] of tiles) {
    if (!tile.isTilled) continue;
    const stateText = bedStateText(tile);
    if (!includeAll && lastSentBeds.get(key) === stateText) continue;
    lastSentBeds.set(key, stateText);
    changedBeds.push(bedToRow(tile));
  }
  const removedSquares: number[][] = [];
  for (const key of lastSentBeds.keys()) {
    if (tiles.get(key)?.isTilled) continue;
    lastSentBeds.delete(key);
    removedSquares.push(key.split(',').map(Number));
  }
  return includeAll || changedBeds.length || removedSquares.length
    ? { s: changedBeds, d: removedSquares }
    : null;
}

/** Applies the host's beds to this device's farm. `isCompleteList`: beds that aren't among them are removed. */
export function applyBeds(
  { s: changedBeds, d: removedSquares }: v.InferOutput<typeof bedChangesSchema>,
  isCompleteList: boolean,
): void {
  const receivedBeds = new Set(changedBeds.map(applyBed));
  for (const tile of [...tiles.values()]) {
    const isRemoved = removedSquares.some(([i, j]) => i === tile.i && j === tile.j);
    if (isRemoved || (isCompleteList && tile.isTilled && !receivedBeds.has(tile))) removeTile(tile);
  }
}

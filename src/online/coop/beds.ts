import * as v from 'valibot';
import { lenientList } from '../../engine/core/outside';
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

/** `s`: beds with their present state. `d`: squares of the grid that are no beds any more. */
export const bedNews = v.object({
  s: lenientList(bedSchema),
  d: lenientList(v.tuple([savedGridIndex, savedGridIndex])),
});

/** Returns a text that changes when a bed has to be sent: not while its crop grows within the same stage. */
const changeKey = (tile: Tile) => bedToRow(tile, tile.crop?.stage ?? 0).join();

/** Beds as they were last sent, in the form of `changeKey`. */
const lastSent = new Map<string, string>();

/** Returns the beds that have changed since the last call, or null if there are none; with `all`, returns every bed. */
export function collectBedChanges(all = false): { s: unknown[]; d: number[][] } | null {
  const s: unknown[] = [];
  for (const [key, tile] of tiles) {
    if (!tile.soil) continue;
    const mark = changeKey(tile);
    if (!all && lastSent.get(key) === mark) continue;
    lastSent.set(key, mark);
    s.push(bedToRow(tile));
  }
  const d: number[][] = [];
  for (const key of lastSent.keys()) {
    if (tiles.get(key)?.soil) continue;
    lastSent.delete(key);
    d.push(key.split(',').map(Number));
  }
  return all || s.length || d.length ? { s, d } : null;
}

/** Applies the host's beds to this device's farm; with `all`, removes every bed that isn't among them. */
export function applyBeds({ s, d }: v.InferOutput<typeof bedNews>, all: boolean): void {
  const told = new Set(s.map(applyBed));
  for (const tile of [...tiles.values()]) {
    const gone = d.some(([i, j]) => i === tile.i && j === tile.j);
    if (gone || (all && tile.soil && !told.has(tile))) removeTile(tile);
  }
}

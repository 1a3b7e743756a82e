import * as v from 'valibot';
import { rows } from '../../engine/core/outside';
import { bedRow, dropTile, savedBed, square, type Tile, takeBed, tiles } from '../../farm/beds';

// Sends the guests the crop beds that have changed. There are many beds, but few change at once.

/** `s`: beds with their present state. `d`: squares of the grid that are no beds any more. */
export const bedNews = v.object({ s: rows(savedBed), d: rows(v.tuple([square, square])) });

/** Returns a text that changes when a bed has to be sent: not while its crop grows within the same stage. */
const markOf = (tile: Tile) => bedRow(tile, tile.crop?.stage ?? 0).join();

/** Beds as they were last sent, in the form of `changeKey`. */
const known = new Map<string, string>();

/** Returns the beds that have changed since the last call, or null if there are none; with `all`, returns every bed. */
export function newsOfBeds(all = false): { s: unknown[]; d: number[][] } | null {
  const s: unknown[] = [];
  for (const [key, tile] of tiles) {
    if (!tile.soil) continue;
    const mark = markOf(tile);
    if (!all && known.get(key) === mark) continue;
    known.set(key, mark);
    s.push(bedRow(tile));
  }
  const d: number[][] = [];
  for (const key of known.keys()) {
    if (tiles.get(key)?.soil) continue;
    known.delete(key);
    d.push(key.split(',').map(Number));
  }
  return all || s.length || d.length ? { s, d } : null;
}

/** Applies the host's beds to this device's farm; with `all`, removes every bed that isn't among them. */
export function takeBeds({ s, d }: v.InferOutput<typeof bedNews>, all: boolean): void {
  const told = new Set(s.map(takeBed));
  for (const tile of [...tiles.values()]) {
    const gone = d.some(([i, j]) => i === tile.i && j === tile.j);
    if (gone || (all && tile.soil && !told.has(tile))) dropTile(tile);
  }
}

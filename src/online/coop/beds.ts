import * as v from 'valibot';
import { rows } from '../../engine/core/outside';
import { bedRow, dropTile, savedBed, square, type Tile, takeBed, tiles } from '../../farm/beds';

// Beds are many, and few of them change at once, so only those travel.

/** Beds as they are now, and squares that are no beds any more. */
export const bedNews = v.object({ s: rows(savedBed), d: rows(v.tuple([square, square])) });

/** What of a bed must be told at once; how far a plant has grown within its form can wait. */
const markOf = (tile: Tile) => bedRow(tile, tile.crop?.stage ?? 0).join();

const known = new Map<string, string>();

/** What changed among the beds since the last call, or null; with `all`, every bed. */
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

/** Lays the host's beds over this device's own; with `all`, what isn't among them is no bed. */
export function takeBeds({ s, d }: v.InferOutput<typeof bedNews>, all: boolean): void {
  const told = new Set(s.map(takeBed));
  for (const tile of [...tiles.values()]) {
    const gone = d.some(([i, j]) => i === tile.i && j === tile.j);
    if (gone || (all && tile.soil && !told.has(tile))) dropTile(tile);
  }
}

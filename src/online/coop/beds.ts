import * as v from 'valibot';
import { flag, or, real, rows, whole } from '../../engine/core/outside';
import { type CropKey, isCrop } from '../../engine/world/crop-kinds';
import {
  cropStage,
  dropTile,
  getTile,
  makeTile,
  plant,
  refreshCrop,
  removeCrop,
  setFert,
  setSoil,
  setWet,
  type Tile,
  tiles,
} from '../../farm/beds';

// Beds are many, and few of them change at once, so only those travel.

const square = whole(-100, 100);

/** [i, j, watered, crop or 0, seconds grown, fertilised] */
const bed = v.tuple([
  square,
  square,
  or(flag, false),
  or(v.union([v.custom<CropKey>(isCrop), v.literal(0)]), 0),
  or(real(0), 0),
  or(flag, false),
]);

/** Beds as they are now, and squares that are no beds any more. */
export const bedNews = v.object({ s: rows(bed), d: rows(v.tuple([square, square])) });

const rowOf = ({ i, j, wet, crop, fert }: Tile) => [
  i,
  j,
  wet ? 1 : 0,
  crop?.type ?? 0,
  Math.round(crop?.g ?? 0),
  fert ? 1 : 0,
];

/** What of a bed must be told at once; how far a plant has grown within its form can wait. */
const markOf = ({ wet, crop, fert }: Tile) =>
  `${wet ? 1 : 0}${fert ? 1 : 0}${crop ? crop.type + crop.stage : ''}`;

const known = new Map<string, string>();

/** What changed among the beds since the last call, or null; with `all`, every bed. */
export function newsOfBeds(all = false): { s: unknown[]; d: number[][] } | null {
  const s: unknown[] = [];
  for (const [key, tile] of tiles) {
    if (!tile.soil) continue;
    const mark = markOf(tile);
    if (!all && known.get(key) === mark) continue;
    known.set(key, mark);
    s.push(rowOf(tile));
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
  const told = new Set<Tile>();
  for (const [i, j, wet, type, g, fert] of s) {
    const tile = getTile(i, j) ?? makeTile(i, j);
    told.add(tile);
    if (!tile.soil) setSoil(tile, true);
    if (tile.wet !== wet) setWet(tile, wet);
    if (!!tile.fert !== fert) setFert(tile, fert);
    if (!type) removeCrop(tile);
    else if (tile.crop?.type !== type) plant(tile, type, g);
    else {
      tile.crop.g = g;
      if (cropStage(tile.crop) !== tile.crop.stage) refreshCrop(tile);
    }
  }
  for (const tile of [...tiles.values()]) {
    const gone = d.some(([i, j]) => i === tile.i && j === tile.j);
    if (gone || (all && tile.soil && !told.has(tile))) dropTile(tile);
  }
}

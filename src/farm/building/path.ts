import type { Group } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import { lenientList, text } from '../../engine/core/outside';
import type { Pos } from '../../engine/core/points';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { buildPathTile } from '../../engine/models/stone-path';
import { clearSquare } from '../../engine/world/greenery';
import { TILE } from '../../engine/world/landmarks';
import { parseTileKey, tileIJ, tileKey } from '../beds';
import { paths } from '../buildings';
import { SHARED, shared } from '../shared';

/** Returns the key of the grid square that contains a point. */
export function tileKeyAt({ x, z }: Pos): string {
  const { i, j } = tileIJ(x, z);
  return tileKey(i, j);
}

const pathModels = new Map<string, Group>();

/** Returns the model of the path on a square. */
export const pathModelOn = (key: string) => pathModels.get(key);

/** Adds stone path on a square of the crop grid. */
export function addPath(i: number, j: number): void {
  const key = tileKey(i, j);
  if (paths.has(key)) return;
  const stone = buildPathTile(Math.abs(31 * i + 17 * j));
  stone.position.set(i * TILE, 0, j * TILE);
  scene.add(stone);
  pathModels.set(key, stone);
  paths.add(key);
  clearSquare(stone.position, true);
}

export const removePath = hook((key: string): void => {
  const stone = pathModels.get(key);
  if (!stone) return;
  stone.removeFromParent();
  clearSquare(stone.position, false);
  pathModels.delete(key);
  paths.delete(key);
});

/** Schema for a list of square keys from untrusted data. */
const tileKeysSchema = lenientList(v.pipe(text(12), v.regex(/^-?\d+,-?\d+$/)));

export const pathsSection = section({
  read: tileKeysSchema,
  write: () => [...paths],
  clear: () => {
    for (const key of [...paths]) removePath(key);
  },
  load: (saved = []) => {
    for (const key of saved) {
      const { i, j } = parseTileKey(key);
      if (Math.abs(i) < 100 && Math.abs(j) < 100) addPath(i, j);
    }
  },
});

/** True while this player is moving path: the host's version must not overwrite it then. */
export const isMovingPath = hook((): boolean => false);

SHARED.pa = shared({
  now: () => [...paths].sort(),
  read: tileKeysSchema,
  take: (list) => {
    if (isMovingPath()) return;
    const wanted = new Set(list);
    for (const key of [...paths]) if (!wanted.has(key)) removePath(key);
    for (const key of wanted) {
      const { i, j } = parseTileKey(key);
      addPath(i, j);
    }
  },
});

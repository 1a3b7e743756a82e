import type { Group } from 'three';
import * as v from 'valibot';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { listSkippingInvalid, text } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { scene } from '../../engine/core/stage';
import { buildPathTile } from '../../engine/models/stone-path';
import { setSquareGrassHidden } from '../../engine/world/greenery';
import { TILE } from '../../engine/world/landmarks';
import { parseTileKey, tileIJ, tileKey } from '../beds';
import { paths } from '../buildings';
import { defineSyncedState, STATES_BY_MESSAGE_KEY } from '../shared';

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
  const tileModel = buildPathTile(Math.abs(31 * i + 17 * j));
  tileModel.position.set(i * TILE, 0, j * TILE);
  scene.add(tileModel);
  pathModels.set(key, tileModel);
  paths.add(key);
  setSquareGrassHidden(tileModel.position, true);
}

export const removePath = hook((key: string): void => {
  const tileModel = pathModels.get(key);
  if (!tileModel) return;
  tileModel.removeFromParent();
  setSquareGrassHidden(tileModel.position, false);
  pathModels.delete(key);
  paths.delete(key);
});

/** Schema for a list of square keys from untrusted data. */
const tileKeysSchema = listSkippingInvalid(v.pipe(text(12), v.regex(/^-?\d+,-?\d+$/)));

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

/**
 * True while this player is moving something on the farm. The host's list of paths is ignored then, because it could
 * remove the square of stone path that the player is moving. Implemented by the module for moving things.
 */
export const isMovingThing = hook((): boolean => false);

/** Synchronises the squares with stone path. */
STATES_BY_MESSAGE_KEY.pa = defineSyncedState({
  getState: () => [...paths].sort(),
  schema: tileKeysSchema,
  applyState: (hostKeys) => {
    if (isMovingThing()) return;
    const hostKeySet = new Set(hostKeys);
    for (const key of [...paths]) if (!hostKeySet.has(key)) removePath(key);
    for (const key of hostKeySet) {
      const { i, j } = parseTileKey(key);
      addPath(i, j);
    }
  },
});

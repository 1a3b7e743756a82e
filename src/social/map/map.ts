import { loadModule } from '../../farm/load-module';
import type { Person } from '../wire';

export { type MapHouse, mapa } from './state';

/** The module that builds and draws the map, loaded when the first map is needed. */
let sceneModule: typeof import('./scene') | null = null;
/**
 * Number of the latest call of `mwMonta` or `mwLimpa`. If it changes while `mwMonta` loads the map's code, that call no
 * longer builds its map.
 */
let latestMapRequestNumber = 0;

/**
 * Builds the map of these people's farms in `MUNDO.mapLayer`; false if it can't be drawn. Throws if its code can't be
 * loaded.
 */
export async function mwMonta(people: readonly Person[]): Promise<boolean> {
  const requestNumber = ++latestMapRequestNumber;
  sceneModule ??= await loadModule(() => import('./scene'));
  try {
    return requestNumber === latestMapRequestNumber && sceneModule.buildMap(people);
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Removes the map and frees its WebGL context. Also cancels a map whose code is still loading. */
export function mwLimpa(): void {
  latestMapRequestNumber++;
  sceneModule?.disposeRenderer();
}

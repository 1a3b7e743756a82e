import { loadModule } from '../../farm/load-module';
import type { Person } from '../wire';

export { type MapHouse, mapa } from './state';

/** The module that builds and draws the map, loaded when the first map is needed. */
let sceneModule: typeof import('./scene') | null = null;
/** Number of the latest request to build or clear the map: older ones are dropped. */
let latestRequestNumber = 0;

/**
 * Builds the map of these people's farms in `MUNDO.mapLayer`; false if it can't be drawn. Throws if its code can't be
 * loaded.
 */
export async function mwMonta(people: readonly Person[]): Promise<boolean> {
  const requestNumber = ++latestRequestNumber;
  sceneModule ??= await loadModule(() => import('./scene'));
  try {
    return requestNumber === latestRequestNumber && sceneModule.buildMap(people);
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Frees everything that the map uses. */
export function mwLimpa(): void {
  latestRequestNumber++;
  sceneModule?.disposeRenderer();
}

import { loadModule } from '../../farm/fetched';
import type { Person } from '../wire';

export { type MapHouse, mapa } from './state';

/** The modules that build and draw the map, loaded with the first one. */
let modules: typeof import('./scene') | null = null;
/** Number of the latest request to build or clear the map: older ones are dropped. */
let latestRequest = 0;

/**
 * Builds the map of these people's farms in `MUNDO.mapa`; false if it can't be drawn. Throws if its code can't be
 * loaded.
 */
export async function mwMonta(people: readonly Person[]): Promise<boolean> {
  const own = ++latestRequest;
  modules ??= await loadModule(() => import('./scene'));
  try {
    return own === latestRequest && modules.buildMap(people);
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Frees everything that the map uses. */
export function mwLimpa(): void {
  latestRequest++;
  modules?.closePicture();
}

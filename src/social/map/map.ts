import { fetched } from '../../farm/fetched';
import type { Person } from '../wire';

export { type MapHouse, mapa } from './state';

/** The rooms that build and draw it come when the first map is wanted. */
let rooms: typeof import('./scene') | null = null;
/** How many have been wanted or cleared away: an old one isn't built any more. */
let wanted = 0;

/** Builds the map of these people's farms in `MUNDO.mapa`; false where it can't be drawn. Fails without its code. */
export async function mwMonta(people: readonly Person[]): Promise<boolean> {
  const own = ++wanted;
  rooms ??= await fetched(() => import('./scene'));
  try {
    return own === wanted && rooms.buildMap(people);
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** Gives back what the map took. */
export function mwLimpa(): void {
  wanted++;
  rooms?.closePicture();
}

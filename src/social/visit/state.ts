import type { Person } from '../wire';

/** State of the player's visit to another farm. */
export const visita = {
  on: false,
  /** true while a farm is being loaded to begin or end a visit; stays true if the player's own farm fails to load */
  isLoadingFarm: false,
  owner: null as Person | null,
  /** the player has liked this farm today */
  hasLiked: false,
};

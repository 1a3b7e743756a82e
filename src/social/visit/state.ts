import type { Person } from '../wire';

/** State of the player's visit to another farm. */
export const visita = {
  on: false,
  /** another farm is being loaded; stays true if the player's own farm fails to load */
  isLoadingFarm: false,
  owner: null as Person | null,
  /** the player has liked this farm today */
  hasLiked: false,
};

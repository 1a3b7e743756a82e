/** The number of this published version. */
export const GAME_BUILD = 98;

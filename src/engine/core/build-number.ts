/** The number of this version, as the build has counted it (`tools/version.mjs`). */
export const GAME_BUILD = Number(import.meta.env.VITE_BUILD || 98);

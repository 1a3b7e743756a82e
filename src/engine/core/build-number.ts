/**
 * The number of this version, as the build has counted it (`tools/version.mjs`). Whoever builds the page
 * and its server apart gives both the same `VITE_BUILD`: else no page gets into a room.
 */
export const GAME_BUILD = Number(import.meta.env.VITE_BUILD || 98);

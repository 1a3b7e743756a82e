/**
 * The build number of this version. `tools/version.mjs` raises it when the game has changed, and passes it on as
 * `VITE_BUILD`. Players can only connect to a server with the same number as their page. So if page and server are
 * built separately, give both the same `VITE_BUILD`.
 */
export const GAME_BUILD = Number(import.meta.env.VITE_BUILD || 98);

/**
 * The build number of this version, which `tools/version.mjs` raises and passes on as `VITE_BUILD`. If the page and its
 * server are built separately, both need the same one: the server lets no page of another version into a room.
 */
export const GAME_BUILD = Number(import.meta.env.VITE_BUILD || 98);

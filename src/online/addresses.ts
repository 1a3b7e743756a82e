// Where the game's server and its other places are. What is published elsewhere than beside its
// server names them when it is built.

const env = import.meta.env;
const { origin, host, protocol, hostname } = location;

/** Of the server's requests, with no slash at the end. */
export const API_BASE: string = env.VITE_API_BASE || `${origin}/api`;

/** Of the connection to the room of a shared farm. */
export const WS_URL: string =
  env.VITE_WS_URL || `${protocol === 'https:' ? 'wss' : 'ws'}://${host}/api/relay`;

/** Where an invitation's link leads; ends in "/". */
export const INV_BASE: string = env.VITE_INV_BASE || `${origin}/`;

/** The phone's package; empty where there is none. */
export const APK_LINK: string = env.VITE_APK_LINK || '';

/** The game's page in the phone's store, where players tell what they think of it. */
export const PLAY_PAGE: string = env.VITE_PLAY_PAGE || '';

/** The page runs in the desktop's shell; in a shell at all. */
export const IN_PC = hostname === (env.VITE_PC_HOST || 'pc.tralvina.invalid');
export const IN_APP = IN_PC || hostname === (env.VITE_APP_HOST || 'app.tralvina.invalid');

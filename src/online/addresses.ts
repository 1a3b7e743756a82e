// Addresses of the game's server and its web pages. By default, both are on the host that this page came from. If the
// server is on another host, environment variables set its addresses when the page is built.

const env = import.meta.env;
const { origin, host, protocol, hostname } = location;

/** URL of the server's HTTP requests, without a slash at the end. */
export const API_BASE: string = env.VITE_API_BASE || `${origin}/api`;

/** URL of the WebSocket connection for multiplayer rooms. */
export const WS_URL: string =
  env.VITE_WS_URL || `${protocol === 'https:' ? 'wss' : 'ws'}://${host}/api/relay`;

/** URL of the page that invite links open; ends in "/". */
export const INV_BASE: string = env.VITE_INV_BASE || `${origin}/`;

/** URL of the Android package; empty if there is none. */
export const APK_LINK: string = env.VITE_APK_LINK || '';

/** URL of the game's page on Google Play, where players can rate the game; empty if there is none. */
export const GOOGLE_PLAY_URL: string = env.VITE_PLAY_PAGE || '';

/** True if the page runs in the desktop app. */
export const IN_PC = hostname === (env.VITE_PC_HOST || 'pc.tralvina.invalid');
/** True if the page runs in the desktop app or in the phone app. */
export const IN_APP = IN_PC || hostname === (env.VITE_APP_HOST || 'app.tralvina.invalid');

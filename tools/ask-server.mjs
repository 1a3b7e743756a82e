// Lets tests in the browser send requests to the real game server.
import { startServer } from './game-server.mjs';

const QUICK = new URL('../tests/quick-passwords.mjs', import.meta.url).href;

let game;

/** Returns the server's response and its port. The first request starts the server; it stops with the tests. */
export async function askServer(_, method, path, headers, body) {
  // this imitation of the app store confirms every purchase
  const TRALVINA_STORE = 'data:application/json,{"pago":true}';
  const NODE_OPTIONS = `--import=${QUICK}`;
  game ??= startServer({ TRALVINA_DATA: ':memory:', TRALVINA_STORE, NODE_OPTIONS });
  const { port, letGo } = await game;
  letGo();
  const reply = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  return { status: reply.status, text: await reply.text(), port };
}

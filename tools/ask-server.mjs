// Lets a test in a browser speak with the game's own server.
import { startServer } from './game-server.mjs';

const QUICK = new URL('../tests/quick-passwords.mjs', import.meta.url).href;

let game;

/** What the server answers to a request, and where it is; it begins with the first one, and ends with the tests. */
export async function askServer(_, method, path, headers, body) {
  // to its store everything is paid for
  const TRALVINA_STORE = 'data:application/json,{"pago":true}';
  const NODE_OPTIONS = `--import=${QUICK}`;
  game ??= startServer({ TRALVINA_DATA: ':memory:', TRALVINA_STORE, NODE_OPTIONS });
  const { port, letGo } = await game;
  letGo();
  const reply = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  return { status: reply.status, text: await reply.text(), port };
}

// Lets tests in the browser send requests to the real game server.
import { startServer } from './game-server.mjs';

const QUICK_PASSWORDS = new URL('../tests/quick-passwords.mjs', import.meta.url).href;

let runningServer;

/** Returns the server's response and its port. The first request starts the server; it stops with the tests. */
export async function askServer(_, method, path, headers, body) {
  // this imitation of the app store confirms every purchase
  const TRALVINA_STORE = 'data:application/json,{"pago":true}';
  const NODE_OPTIONS = `--import=${QUICK_PASSWORDS}`;
  runningServer ??= startServer({ TRALVINA_DATA: ':memory:', TRALVINA_STORE, NODE_OPTIONS });
  const { port, detach } = await runningServer;
  detach();
  const response = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  return { status: response.status, text: await response.text(), port };
}

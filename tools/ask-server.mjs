// Lets tests in the browser send requests to the real game server.
import { startServer } from './game-server.mjs';

const FAST_HASHING_MODULE = new URL('../tests/quick-passwords.mjs', import.meta.url).href;

let runningServer;

/** Sends a request and returns the response and the server's port. The first request starts the server. */
export async function askServer(_, method, path, headers, body) {
  // stands in for the service that checks purchases, and confirms every purchase
  const TRALVINA_STORE = 'data:application/json,{"pago":true}';
  const NODE_OPTIONS = `--import=${FAST_HASHING_MODULE}`;
  runningServer ??= startServer({ TRALVINA_DATA: ':memory:', TRALVINA_STORE, NODE_OPTIONS });
  const { port, unref } = await runningServer;
  unref(); // lets the tests end without waiting for the server, which then stops, too
  const response = await fetch(`http://127.0.0.1:${port}/api${path}`, { method, headers, body });
  return { status: response.status, text: await response.text(), port };
}

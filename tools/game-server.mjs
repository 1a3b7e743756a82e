// How others begin the game's server, and how a page on another port reaches it.
import { fork } from 'node:child_process';
import { join } from 'node:path';
import { root } from './ready.mjs';

/** Begins the server on a free port of this machine; `env` holds its settings. It ends with whoever began it. */
export async function startServer(env = {}) {
  const server = fork(join(root, 'tools', 'server.mjs'), {
    env: { ...process.env, TRALVINA_PORT: '0', ...env },
  });
  const port = await new Promise((done, fail) => {
    server.once('message', (told) => done(told.port));
    server.once('exit', () => fail(new Error("The game's server did not start.")));
  });
  /** resolves to its exit status; null when a signal ended it */
  const ended = new Promise((done) => server.once('exit', done));
  return {
    port,
    pid: server.pid,
    ended,
    /** whoever began it no longer waits for its end */
    letGo() {
      server.unref();
      server.channel?.unref();
    },
    stop() {
      server.disconnect();
      return ended;
    },
  };
}

/** Begins the server, and begins it again on the same port whenever it falls. */
export async function keepServer() {
  const first = await startServer();
  const watch = async (server) => {
    if ((await server.ended) === 0) return;
    console.error("The game's server fell, and begins again.");
    let next;
    while (!next) {
      await new Promise((done) => setTimeout(done, 1000));
      next = await startServer({ TRALVINA_PORT: first.port }).catch(console.error);
    }
    await watch(next);
  };
  watch(first);
  return first;
}

/** For Vite: what the page asks of its own address goes on to the server on that port. */
export const toServer = (port) =>
  port
    ? {
        '^/(api/|health$)': { target: `http://127.0.0.1:${port}`, xfwd: true, ws: true },
      }
    : undefined;

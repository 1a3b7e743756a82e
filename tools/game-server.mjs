// How others begin the game's server, and how a page on another port reaches it.
import { fork } from 'node:child_process';
import { join } from 'node:path';
import { root } from './ready.mjs';

/** The server's program as `vite build` leaves it. */
export const builtServer = join(root, 'dist-server', 'main.js');

async function start(program, env) {
  const server = fork(program, { env: { ...process.env, ...env } });
  const told = await new Promise((done, fail) => {
    server.once('message', done);
    server.once('exit', () => fail(new Error("The game's server did not start.")));
  });
  /** resolves to its exit status; null when a signal ended it */
  const ended = new Promise((done) => server.once('exit', done));
  return {
    port: told.port,
    host: told.host,
    /** where it keeps its data */
    file: told.file,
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

/** Begins the server on a free port of this machine; `env` holds its settings. It ends with whoever began it. */
export const startServer = (env = {}) =>
  start(join(root, 'tools', 'server.mjs'), { TRALVINA_PORT: '0', ...env });

/** Begins the built server, which serves the built page, too. */
export const startGame = (env = {}) =>
  start(builtServer, { TRALVINA_PORT: '0', TRALVINA_PAGE: join(root, 'dist'), ...env });

/** Begins a server in one of these ways, and begins it again on the same port whenever it falls. */
export async function keep(begin, env = {}) {
  const first = await begin(env);
  const watch = async (server) => {
    if ((await server.ended) === 0) return;
    console.error("The game's server fell, and begins again.");
    let next;
    while (!next) {
      await new Promise((done) => setTimeout(done, 1000));
      next = await begin({ ...env, TRALVINA_PORT: first.port }).catch(console.error);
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

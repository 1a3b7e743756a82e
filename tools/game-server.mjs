// Starts the game server for other tools, and connects a page on another port with it.
import { fork } from 'node:child_process';
import { join } from 'node:path';
import { root } from './ready.mjs';

/** The server as built by `vite build`. */
export const builtServer = join(root, 'dist-server', 'main.js');

const whyFallen = (status, signal) => {
  // on a server that nobody touches, only a lack of memory causes this
  if (signal === 'SIGKILL') return 'SIGKILL: did the machine run out of memory?';
  if (signal) return signal;
  return status ? 'it has said why' : '';
};

async function start(program, env) {
  const server = fork(program, { env: { ...process.env, ...env } });
  const told = await new Promise((done, fail) => {
    server.once('message', done);
    server.once('exit', () => fail(new Error("The game's server did not start.")));
  });
  /** resolves when the server has ended: to the reason of a crash, or to '' if it was told to stop */
  const ended = new Promise((done) =>
    server.once('exit', (status, signal) => done(whyFallen(status, signal))),
  );
  return {
    port: told.port,
    host: told.host,
    /** path of its database */
    file: told.file,
    pid: server.pid,
    ended,
    /** lets this process end without waiting for the server, which then stops, too */
    letGo() {
      server.unref();
      server.channel?.unref();
    },
    stop() {
      if (server.connected) server.disconnect();
      return ended;
    },
  };
}

/** Starts the server from its sources on a free port. `env` has its settings. It stops together with this process. */
export const startServer = (env = {}) =>
  start(join(root, 'tools', 'server.mjs'), { TRALVINA_PORT: '0', ...env });

/** Starts the built server, which also serves the built page. */
export const startGame = (env = {}) =>
  start(builtServer, { TRALVINA_PORT: '0', TRALVINA_PAGE: join(root, 'dist'), ...env });

/** Logs a line with the time. */
export const note = (text) => console.log(new Date().toLocaleString('sv'), text);

/** Starts a server with one of these functions, and restarts it on the same port whenever it crashes. */
export async function keep(begin, env = {}) {
  const first = await begin(env);
  let server = first;
  const watch = async () => {
    const why = await server.ended;
    if (!why) return;
    note(`The game's server fell (${why}) and begins again.`);
    let next;
    while (!next) {
      await new Promise((done) => setTimeout(done, 1000));
      next = await begin({ ...env, TRALVINA_PORT: first.port }).catch(({ message }) =>
        note(message),
      );
    }
    server = next;
    note("The game's server runs again.");
    await watch();
  };
  watch();
  return { ...first, stop: () => server.stop() };
}

/** Calls `end` when npm has ended: npm stops only its own shell, and not the programs in it. */
export function endWithNpm(end) {
  const { ppid } = process;
  const look = () => process.ppid !== ppid && end('npm did');
  if (process.env.npm_lifecycle_event) setInterval(look, 500).unref();
}

/** Returns Vite's proxy settings that forward the page's requests to the server on that port. */
export const toServer = (port) =>
  port
    ? {
        '^/(api/|health$)': { target: `http://127.0.0.1:${port}`, xfwd: true, ws: true },
      }
    : undefined;

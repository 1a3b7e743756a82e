// How others begin the game's server, and how a page on another port reaches it.
import { fork } from 'node:child_process';
import { join } from 'node:path';
import { root } from './ready.mjs';

/** The server's program as `vite build` leaves it. */
export const builtServer = join(root, 'dist-server', 'main.js');

const whyFallen = (status, signal) => {
  // nobody else ends a program so on a machine that is left alone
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
  /** resolves to why it fell; to nothing when it was asked to end */
  const ended = new Promise((done) =>
    server.once('exit', (status, signal) => done(whyFallen(status, signal))),
  );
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
      if (server.connected) server.disconnect();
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

/** A line of the log, with its time. */
export const note = (text) => console.log(new Date().toLocaleString('sv'), text);

/** Begins a server in one of these ways, and begins it again on the same port whenever it falls. */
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

/** npm tells only its own shell to end: once that has gone, this does, too. */
export function endWithNpm(end) {
  const { ppid } = process;
  const look = () => process.ppid !== ppid && end('npm did');
  if (process.env.npm_lifecycle_event) setInterval(look, 500).unref();
}

/** For Vite: what the page asks of its own address goes on to the server on that port. */
export const toServer = (port) =>
  port
    ? {
        '^/(api/|health$)': { target: `http://127.0.0.1:${port}`, xfwd: true, ws: true },
      }
    : undefined;

// Starts the game server for other tools, and forwards requests to it from a page that another server serves.
import { fork } from 'node:child_process';
import { join } from 'node:path';
import { root } from './setup.mjs';

/** Path of the server's script that `vite build` creates. */
export const builtServerFile = join(root, 'dist-server', 'main.js');

const describeExit = (status, signal) => {
  // if nobody has killed the server, only a lack of memory causes this signal
  if (signal === 'SIGKILL') return 'SIGKILL: did the machine run out of memory?';
  if (signal) return signal;
  return status ? 'see the error above' : '';
};

async function startServerProgram(programFile, env) {
  const server = fork(programFile, { env: { ...process.env, ...env } });
  const serverInfo = await new Promise((done, fail) => {
    server.once('message', done);
    server.once('exit', () => fail(new Error("The game's server did not start.")));
  });
  /** resolves when the server has ended: to the reason of a crash, or to '' if it was told to stop */
  const exitReason = new Promise((done) =>
    server.once('exit', (status, signal) => done(describeExit(status, signal))),
  );
  return {
    port: serverInfo.port,
    host: serverInfo.host,
    /** path of the server's database */
    databaseFile: serverInfo.file,
    pid: server.pid,
    exitReason,
    /** lets this process end without waiting for the server, which then stops, too */
    unref() {
      server.unref();
      server.channel?.unref();
    },
    stop() {
      if (server.connected) server.disconnect();
      return exitReason;
    },
  };
}

/** Starts the server from its sources, on a free port, with settings in `env`. It stops together with this process. */
export const startServer = (env = {}) =>
  startServerProgram(join(root, 'tools', 'server.mjs'), { TRALVINA_PORT: '0', ...env });

/** Starts the built server, which also serves the built page. */
export const startGame = (env = {}) =>
  startServerProgram(builtServerFile, {
    TRALVINA_PORT: '0',
    TRALVINA_PAGE: join(root, 'dist'),
    ...env,
  });

/** Logs a line with the time. */
export const logWithTime = (text) => console.log(new Date().toLocaleString('sv'), text);

/** Starts a server with `startServer` or `startGame`, and restarts it on the same port whenever it crashes. */
export async function keepRunning(startAnyServer, env = {}) {
  const firstServer = await startAnyServer(env);
  let server = firstServer;
  const restartAfterCrash = async () => {
    const reason = await server.exitReason;
    if (!reason) return;
    logWithTime(`The game's server has crashed (${reason}) and restarts.`);
    let nextServer;
    while (!nextServer) {
      await new Promise((done) => setTimeout(done, 1000));
      nextServer = await startAnyServer({ ...env, TRALVINA_PORT: firstServer.port }).catch(
        ({ message }) => logWithTime(message),
      );
    }
    server = nextServer;
    logWithTime("The game's server is running again.");
    await restartAfterCrash();
  };
  restartAfterCrash();
  return { ...firstServer, stop: () => server.stop() };
}

/**
 * Calls `onEnd` when npm has ended. npm doesn't stop the programs that it has started, so this program has to notice it
 * itself.
 */
export function onNpmEnd(onEnd) {
  const { ppid } = process;
  const checkParent = () => process.ppid !== ppid && onEnd('npm has ended');
  if (process.env.npm_lifecycle_event) setInterval(checkParent, 500).unref();
}

/** Returns Vite's proxy settings that forward the page's requests to the server on that port. */
export const proxyToServer = (port) =>
  port
    ? {
        '^/(api/|health$)': { target: `http://127.0.0.1:${port}`, xfwd: true, ws: true },
      }
    : undefined;

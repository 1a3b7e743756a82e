// `npm start`: installs missing packages, builds the game and serves it.
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { keepRunning, logWithTime, onNpmEnd, startGame } from './game-server.mjs';
import { build, canBuild, refreshPackages, runOrExit } from './setup.mjs';

/** The game's usual port. It must never change: browsers store farms by address, and would no longer find them. */
const DEFAULT_PORT = '5173';

const options = process.argv.slice(2);
const isForFriends = options.includes('--host');
if (options.some((option) => option !== '--host')) {
  console.error(
    'npm start               the game on this machine\nnpm start -- --host     also for friends in the same network',
  );
  process.exit(1);
}
refreshPackages();
// exits if the game is running already, because its server wouldn't match the newly built page
if (canBuild()) runOrExit('node', [join('tools', 'server.mjs'), 'free']);
build();
// a full disk or a closed terminal stops the log, but mustn't stop the game
for (const outputStream of [process.stdout, process.stderr]) outputStream.on('error', () => {});
const { port, host, databaseFile, stop } = await keepRunning(startGame, {
  TRALVINA_PORT: process.env.TRALVINA_PORT || DEFAULT_PORT,
  ...(isForFriends && { TRALVINA_HOST: '0.0.0.0' }),
}).catch(() => process.exit(1)); // the server has printed the reason

let isEnding = false;
async function endGame(reason) {
  if (isEnding) return;
  isEnding = true;
  await stop();
  logWithTime(`The game has ended (${reason}).`);
  process.exit();
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, endGame);
onNpmEnd(endGame);

const isPublic = host === '0.0.0.0' || host === '[::]';
logWithTime(`Tralvina: http://${isPublic ? '127.0.0.1' : host}:${port}/`);
if (isPublic) {
  const networkAddresses = Object.values(networkInterfaces()).flat();
  for (const { address } of networkAddresses.filter(
    (networkAddress) => networkAddress.family === 'IPv4' && !networkAddress.internal,
  )) {
    console.log(`for friends in this network: http://${address}:${port}/`);
  }
}
console.log(`Accounts and farms are stored in ${databaseFile}`);

// `npm start`: installs missing packages, builds the game and serves it.
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { endWithNpm, keep, note, startGame } from './game-server.mjs';
import { build, canBuild, renewPackages, run } from './ready.mjs';

/** Never change this port: browsers store a farm for the address at which it was played. */
const PORT = '5173';

const asked = process.argv.slice(2);
const forFriends = asked.includes('--host');
if (asked.some((word) => word !== '--host')) {
  console.error(
    'npm start               the game on this machine\nnpm start -- --host     also for friends in the same network',
  );
  process.exit(1);
}
renewPackages();
// fails if the game is running already: its server wouldn't match the new page
if (canBuild()) run('node', [join('tools', 'server.mjs'), 'free']);
build();
// a full disk or a closed terminal stops the log, but mustn't stop the game
for (const log of [process.stdout, process.stderr]) log.on('error', () => {});
const { port, host, file, stop } = await keep(startGame, {
  TRALVINA_PORT: process.env.TRALVINA_PORT || PORT,
  ...(forFriends && { TRALVINA_HOST: '0.0.0.0' }),
}).catch(() => process.exit(1)); // the server has said why

let ending = false;
async function end(why) {
  if (ending) return;
  ending = true;
  await stop();
  note(`The game has ended (${why}).`);
  process.exit();
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, end);
endWithNpm(end);

const everybody = host === '0.0.0.0' || host === '[::]';
note(`Tralvina: http://${everybody ? '127.0.0.1' : host}:${port}/`);
if (everybody) {
  const all = Object.values(networkInterfaces()).flat();
  for (const { address } of all.filter((one) => one.family === 'IPv4' && !one.internal)) {
    console.log(`for friends in this network: http://${address}:${port}/`);
  }
}
console.log(`Accounts and farms are kept in ${file}`);

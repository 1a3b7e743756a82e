import { take } from './care/commands';
import { closeDatabase, openDatabase } from './core/database';
import { settings } from './core/settings';
import { openServer } from './server';

const asked = process.argv.slice(2);
if (asked.length) {
  openDatabase(settings.file);
  const { said, done } = take(asked);
  closeDatabase();
  console.log(said);
  process.exitCode = done ? 0 : 1;
} else {
  const { port, close } = await openServer();
  if (process.send)
    process.send({ port }); // whoever began it waits for this
  else console.log(`O servidor do jogo atende em http://${settings.host}:${port}/api`);

  let ending = false;
  const end = () => {
    if (ending) return;
    ending = true;
    close().then(() => process.exit());
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'disconnect']) process.once(signal, end);
}

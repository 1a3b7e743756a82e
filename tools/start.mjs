// `npm start`: installs what is missing and serves the game, with its server, at a printed address.
import { spawn } from 'node:child_process';
import { keepServer } from './game-server.mjs';
import { installPackages, root } from './ready.mjs';

installPackages();
const { port } = await keepServer();
const page = spawn('npx', ['vite', ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
  shell: process.platform === 'win32',
  env: { ...process.env, GAME_SERVER_PORT: port },
});
page.once('exit', (status) => process.exit(status ?? 1));

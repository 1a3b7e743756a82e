// `npm start`: installs what is missing and serves the game, with its server, at a printed address.
import { startServer } from './game-server.mjs';
import { installPackages, run } from './ready.mjs';

installPackages();
const { port } = await startServer();
run('npx', ['vite', ...process.argv.slice(2)], { GAME_SERVER_PORT: port });

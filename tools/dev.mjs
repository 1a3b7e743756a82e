// `npm run dev`: serves the game as its sources stand, for those who change them; takes Vite's options.
import { keep, startServer } from './game-server.mjs';
import { installPackages } from './ready.mjs';

installPackages();
const { port } = await keep(startServer);
process.env.GAME_SERVER_PORT = port;
await import('../node_modules/vite/bin/vite.js');

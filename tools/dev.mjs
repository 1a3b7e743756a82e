// `npm run dev`: serves the game from its sources, for development. Takes Vite's options.
import { join } from 'node:path';
import { keepRunning, onNpmEnd, startServer } from './game-server.mjs';
import { installPackages, root } from './setup.mjs';

installPackages();
// development has its own database, even if the environment variable names the real game's
const TRALVINA_DATA = join(root, 'data', 'development.sqlite');
const { port } = await keepRunning(startServer, { TRALVINA_DATA }).catch(() => process.exit(1)); // the server has printed the reason
onNpmEnd(() => process.exit());
process.env.GAME_SERVER_PORT = port;
await import('../node_modules/vite/bin/vite.js');

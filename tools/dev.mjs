// `npm run dev`: serves the game as its sources stand, for those who change them; takes Vite's options.
import { join } from 'node:path';
import { endWithNpm, keep, startServer } from './game-server.mjs';
import { installPackages, root } from './ready.mjs';

installPackages();
// never those of the game that others play, whatever the settings name
const TRALVINA_DATA = join(root, 'data', 'development.sqlite');
const { port } = await keep(startServer, { TRALVINA_DATA }).catch(() => process.exit(1)); // it has said why
endWithNpm(() => process.exit());
process.env.GAME_SERVER_PORT = port;
await import('../node_modules/vite/bin/vite.js');

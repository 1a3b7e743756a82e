// The game's server by itself: `npm start` begins it beside the page, the tests and the bench, too.
import { runnerImport } from 'vite';
import { root } from './ready.mjs';

await runnerImport('/server/main.ts', { root, configFile: false, logLevel: 'error' });

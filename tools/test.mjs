// `npm test`: checks types, lint, format and layers, builds the page, then runs the tests of the server, of the page's
// modules in a browser, and of whole games on the built page.
import { findOrInstallBrowser, installPackages, runInParallel, runOrExit } from './setup.mjs';

installPackages();
const env = { BROWSER_PATH: findOrInstallBrowser() };
await runInParallel(
  'npx tsc',
  'npx biome ci --error-on-warnings .',
  'node tools/layers.mjs',
  'npx knip --files', // modules that nothing imports
  'npx vite build --logLevel warn',
);
// all test projects in parallel: while one waits, another can use the processor
runOrExit('npx', ['vitest', 'run'], env);

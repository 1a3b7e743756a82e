// `npm start`: installs what is missing and serves the game at a printed address.
import { installPackages, run } from './ready.mjs';

installPackages();
run('npx', ['vite', ...process.argv.slice(2)]);

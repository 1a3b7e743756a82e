// `npm test`: types, lint and format, the tests in a browser, the finished page and a game on it.
import { build, findBrowser, installPackages, run } from './ready.mjs';

installPackages();
const env = { BROWSER_PATH: findBrowser() };
run('npx', ['tsc']);
run('npx', ['biome', 'ci', '--error-on-warnings', '.']);
run('node', ['tools/floors.mjs']);
run('npx', ['knip', '--files']); // rooms that nothing names
run('npx', ['vitest', 'run', '--project', 'server']);
run('npx', ['vitest', 'run', '--project', 'rooms'], env);
build();
run('npx', ['vitest', 'run', '--project', 'journeys'], env);

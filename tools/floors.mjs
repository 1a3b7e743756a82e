// Each floor of src/ may import from its own and from lower ones, and what extends another room's
// function loads before all upper floors do: `npm test` and `npm run format` look here.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, normalize } from 'node:path';
import { root } from './ready.mjs';

/** From the ground up. */
const FLOORS = [
  'engine',
  'farm',
  'shell',
  'production',
  'online',
  'defence',
  'breeding',
  'places',
  'missions',
  'valley',
  'social',
  'hud',
  'render',
  'live',
  'main',
];

const floorOf = (file) => normalize(file).split(/[\\/]/)[1];
const heightOf = (file) => FLOORS.indexOf(floorOf(file));
const textOf = (file) => readFileSync(join(root, file), 'utf8');

const wrong = [];
const files = readdirSync(join(root, 'src'), { recursive: true }).map((f) => join('src', f));
for (const file of files.filter((f) => f.endsWith('.ts'))) {
  for (const [, path] of textOf(file).matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)) {
    const target = join(file, '..', path);
    if (target.startsWith('src') && heightOf(target) > heightOf(file)) {
      wrong.push(`${file} imports ${target}, a floor above it: ask upwards through a hook.`);
    }
  }
}

// --- who loads later lies outside ---

const IMPORT = /^(?:import|export)\s+(?!type\b)(?:([^'";]*?)from\s+)?'(\.[^']+)';/gm;
const onlyTypes = (names = '') => /^\{\s*(?:type\s+\w+\s*,?\s*)+\}\s*$/.test(names);

const seen = new Set();
let highest = 0;

/** Walks through the rooms in the order in which the page loads them. */
function load(file) {
  if (seen.has(file)) return;
  seen.add(file);
  const text = textOf(file);
  for (const [, names, path] of text.matchAll(IMPORT)) {
    if (onlyTypes(names)) continue;
    const target = join(file, '..', path);
    const found = [target, `${target}.ts`, join(target, 'index.ts')].find(
      (f) => f.endsWith('.ts') && existsSync(join(root, f)),
    );
    if (found) load(found);
  }
  const height = heightOf(file);
  if (height < highest && /\.(?:wrap|after)\(/.test(text)) {
    wrong.push(
      `${file} loads after the floor ${FLOORS[highest]}, so what it extends would lie outside: name it in src/${floorOf(file)}/index.ts.`,
    );
  }
  highest = Math.max(highest, height);
}
load(join('src', 'main', 'boot.ts'));

if (wrong.length) {
  console.error(wrong.join('\n'));
  process.exit(1);
}

// Each floor of src/ may import from its own and from lower ones: `npm test` and `npm run format` look here.
import { readdirSync, readFileSync } from 'node:fs';
import { join, normalize } from 'node:path';
import { root } from './ready.mjs';

/** From the ground up. */
const FLOORS = [
  ...['engine', 'farm', 'shell', 'production', 'online', 'defence', 'breeding', 'places'],
  ...['missions', 'valley', 'social', 'hud', 'render', 'live', 'main'],
];

const heightOf = (file) => FLOORS.indexOf(normalize(file).split(/[\\/]/)[1]);

const wrong = [];
const files = readdirSync(join(root, 'src'), { recursive: true }).map((f) => join('src', f));
for (const file of files.filter((f) => f.endsWith('.ts'))) {
  const text = readFileSync(join(root, file), 'utf8');
  for (const [, path] of text.matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)) {
    const target = join(file, '..', path);
    if (target.startsWith('src') && heightOf(target) > heightOf(file)) {
      wrong.push(`${file} imports ${target}, a floor above it: ask upwards through a hook.`);
    }
  }
}
if (wrong.length) {
  console.error(wrong.join('\n'));
  process.exit(1);
}

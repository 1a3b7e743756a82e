import { existsSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { root } from './ready.mjs';

/** The parts in which the page asks for the game, by their rooms in `src/main`. */
const PARTS = ['index', 'boot', 'floors', 'farm'];

const IMPORT = /^(?:import|export)\s+(?!type\b)(?:([^'";]*?)from\s+)?'(\.[^']+)';/gm;
const onlyTypes = (names = '') => /^\{\s*(?:type\s+\w+\s*,?\s*)+\}\s*$/.test(names);

/** Every room and style that the page opens with, in the order in which they begin, and the part that brings it. */
export function roomsByPart() {
  const rooms = new Map();
  const seen = new Set();
  for (const part of PARTS) load(join('src', 'main', `${part}.ts`), part);
  return rooms;

  function load(file, part) {
    if (seen.has(file)) return;
    seen.add(file);
    const text = file.endsWith('.ts') ? readFileSync(join(root, file), 'utf8') : '';
    for (const [, names, path] of text.matchAll(IMPORT)) {
      if (onlyTypes(names)) continue;
      const target = join(file, '..', path);
      const found = [target, `${target}.ts`, join(target, 'index.ts')].find(
        (f) => /\.(?:ts|css)$/.test(f) && existsSync(join(root, f)),
      );
      if (found) load(found, part);
    }
    rooms.set(file, part);
  }
}

let rooms;

/** The part that brings a room; none for one that is only fetched when it is needed. */
export function partOfRoom(file) {
  rooms ??= roomsByPart();
  return rooms.get(relative(root, file));
}

/** For Vite: where a file goes. The packages, and what Vite itself adds, come with the first part. */
export const partOf = (file) =>
  file.startsWith('\0') || file.includes('node_modules') ? PARTS[0] : partOfRoom(file);

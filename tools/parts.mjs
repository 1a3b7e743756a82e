import { existsSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { root } from './ready.mjs';

/** The parts in which the page loads the game, named after their modules in `src/main`. */
const PARTS = ['index', 'boot', 'floors', 'farm'];

const IMPORT = /^(?:import|export)\s+(?!type\b)(?:([^'";]*?)from\s+)?'(\.[^']+)';/gm;
const onlyTypes = (names = '') => /^\{\s*(?:type\s+\w+\s*,?\s*)+\}\s*$/.test(names);

/** Returns all modules and styles that the page loads at the start, in the order in which they run, with their part. */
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

/** Returns the part that contains a module; undefined if the module is loaded only when needed. */
export function partOfRoom(file) {
  rooms ??= roomsByPart();
  return rooms.get(relative(root, file));
}

/** Returns the part for Vite to put a file into. Packages, and Vite's own modules, belong to the first one. */
export const partOf = (file) =>
  file.startsWith('\0') || file.includes('node_modules') ? PARTS[0] : partOfRoom(file);

import { existsSync, readFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { root } from './setup.mjs';

/** The parts in which the page loads the game, named after their modules in `src/main`. */
const PAGE_PARTS = ['index', 'boot', 'upper-layers', 'farm'];

/** Matches an import or re-export of a module or style of this project, except `import type`. */
const IMPORT_PATTERN = /^(?:import|export)\s+(?!type\b)(?:([^'";]*?)from\s+)?'(\.[^']+)';/gm;
const importsOnlyTypes = (importedNames = '') =>
  /^\{\s*(?:type\s+\w+\s*,?\s*)+\}\s*$/.test(importedNames);

/** Returns all modules and styles that the page loads at the start, in the order in which they run, with their part. */
export function listStartModules() {
  const partByFile = new Map();
  const visited = new Set();
  for (const part of PAGE_PARTS) addWithImports(join('src', 'main', `${part}.ts`), part);
  return partByFile;

  function addWithImports(file, part) {
    if (visited.has(file)) return;
    visited.add(file);
    const text = file.endsWith('.ts') ? readFileSync(join(root, file), 'utf8') : '';
    for (const [, importedNames, path] of text.matchAll(IMPORT_PATTERN)) {
      if (importsOnlyTypes(importedNames)) continue;
      const importPath = join(file, '..', path);
      const importedFile = [importPath, `${importPath}.ts`, join(importPath, 'index.ts')].find(
        (f) => /\.(?:ts|css)$/.test(f) && existsSync(join(root, f)),
      );
      if (importedFile) addWithImports(importedFile, part);
    }
    partByFile.set(file, part);
  }
}

/** Result of `listStartModules`. That reads many files, so it is called only once, when a part is first needed. */
let cachedPartByFile;

/** Returns the part that contains a module of the game; undefined if the module is loaded only when needed. */
export function partOfGameModule(file) {
  cachedPartByFile ??= listStartModules();
  return cachedPartByFile.get(relative(root, file));
}

/** Returns the part into which Vite puts a file. Packages, and Vite's own modules, belong to the first part. */
export const partOfAnyFile = (file) =>
  file.startsWith('\0') || file.includes('node_modules') ? PAGE_PARTS[0] : partOfGameModule(file);

// Checks the layers (the folders of `src`), for `npm test` and `npm run format`: a module may import only from its own
// layer and lower ones, and a module that extends another one's function must load before all modules of higher layers.
import { readdirSync, readFileSync } from 'node:fs';
import { join, normalize } from 'node:path';
import { listStartModules } from './page-parts.mjs';
import { root } from './setup.mjs';

/** The layers, the lowest first. */
const LAYERS = [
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

const layerOf = (file) => normalize(file).split(/[\\/]/)[1];
const layerIndexOf = (file) => LAYERS.indexOf(layerOf(file));
const textOf = (file) => readFileSync(join(root, file), 'utf8');

const problems = [];
const files = readdirSync(join(root, 'src'), { recursive: true }).map((f) => join('src', f));
for (const file of files.filter((f) => f.endsWith('.ts'))) {
  for (const [, path] of textOf(file).matchAll(/(?:from|import)\s*\(?\s*'(\.[^']+)'/g)) {
    const importedFile = join(file, '..', path);
    if (importedFile.startsWith('src') && layerIndexOf(importedFile) > layerIndexOf(file)) {
      problems.push(
        `${file} imports ${importedFile}, which is in a higher layer: call it through a hook instead.`,
      );
    }
  }
}

// --- modules that extend functions load in the order of the layers ---

const startModules = listStartModules();
let highestLayerIndex = 0;
for (const file of startModules.keys()) {
  if (!/\.(?:wrap|after)\(/.test(textOf(file))) continue;
  const layerIndex = layerIndexOf(file);
  if (layerIndex < highestLayerIndex) {
    problems.push(
      `${file} extends a function of another module, but loads after modules of the higher layer ${LAYERS[highestLayerIndex]}: import it in src/${layerOf(file)}/index.ts.`,
    );
  }
  highestLayerIndex = Math.max(highestLayerIndex, layerIndex);
}

// --- check: modules that handle requests from friends' devices must load with the game ---

/** Matches calls of the functions that define such a handler. If one loads late, earlier requests are lost. */
const REQUEST_HANDLER_PATTERN = /(?:= |: |^)(?:deed|onGuestRequest|defineVisitorHelp|onRelay)\(/m;
for (const file of files) {
  if (
    !/(?<!\.test)\.ts$/.test(file) ||
    startModules.has(file) ||
    !REQUEST_HANDLER_PATTERN.test(textOf(file))
  )
    continue;
  problems.push(
    `${file} handles requests from friends' devices, but doesn't load with the game, so earlier requests would be lost: import it in src/${layerOf(file)}/index.ts.`,
  );
}

if (problems.length) {
  console.error(problems.join('\n'));
  process.exit(1);
}

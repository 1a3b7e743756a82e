// Prints where a hook is declared and who extends it, the outermost extension first: `node tools/hooks.mjs dawn`.
// A wrap can keep everything below it from running, also the listeners of `after`. Those above it run all the same.
// Without a name, prints the hooks that several modules extend.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { listStartModules } from './page-parts.mjs';
import { root } from './setup.mjs';

const startModules = [...listStartModules().keys()].filter((file) => file.endsWith('.ts'));
const laterModules = readdirSync(join(root, 'src'), { recursive: true })
  .map((file) => join('src', file))
  .filter((file) => /(?<!\.test)\.ts$/.test(file) && !startModules.includes(file));

/** Where each hook is declared, by name. */
const declarations = new Map();
/** All calls that extend a hook, in the order in which they run while the page loads. */
const extensions = [];
for (const file of [...startModules, ...laterModules]) {
  const lines = readFileSync(join(root, file), 'utf8').split('\n');
  for (const [i, line] of lines.entries()) {
    const declared = /^(?:export )?const (\w+) = (?:hook|deed|effectForActingPlayer)\b/.exec(line);
    if (declared) declarations.set(declared[1], `${file}:${i + 1}`);
    for (const [, hook, verb] of line.matchAll(/(?<![.\w])(\w+)\.(answer|after|wrap)\(/g))
      extensions.push({ hook, verb, file, line: i + 1 });
  }
}

const name = process.argv[2];
if (!name) {
  for (const hook of declarations.keys()) {
    const files = new Set(extensions.filter((e) => e.hook === hook).map(({ file }) => file));
    if (files.size > 1) console.log(`${hook}: ${files.size} modules`);
  }
} else if (!declarations.has(name)) console.error(`There is no hook called ${name}.`);
else {
  // each extension runs around those that were loaded before it, and all of them around the answer
  const isAnswer = ({ verb }) => Number(verb === 'answer');
  const ofHook = extensions.filter(({ hook }) => hook === name).reverse();
  for (const { verb, file, line } of ofHook.sort((a, b) => isAnswer(a) - isAnswer(b))) {
    const note = startModules.includes(file) ? '' : ' (loads when needed)';
    console.log(`${verb.padEnd(8)} ${file}:${line}${note}`);
  }
  console.log(`declared ${declarations.get(name)}`);
}

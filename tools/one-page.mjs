// Puts a file and what it imports into one text: whoever runs that has a page of the game, and running it
// again makes another one beside it.
import { build } from 'vite';
import { root } from './ready.mjs';

/**
 * `instead`: files that take the place of others, by their places in the project. What `absent` fits, a pattern,
 * isn't there: `ABSENT` has to stand for it, and `LIBRARIES` for what comes from packages.
 */
export async function onePage(_, entry, instead, absent) {
  const missing = new RegExp(absent);
  const rooms = {
    name: 'rooms',
    enforce: 'pre',
    load: (file) => (file.endsWith('.css') ? '' : undefined),
    async resolveId(path, from, options) {
      const found = await this.resolve(path, from, { ...options, skipSelf: true });
      const place = found?.external ? path : found?.id.slice(root.length);
      if (missing.test(place)) return { id: 'ABSENT', external: true };
      // as Vite writes it: with the backslashes of Windows it would be a second room
      return instead[place] && found.id.slice(0, root.length) + instead[place];
    },
  };
  const { output } = await build({
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [rooms],
    define: { 'import.meta.env.VITE_BUILD': 'BUILD' },
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      rolldownOptions: {
        input: entry,
        preserveEntrySignatures: 'strict',
        external: /^(valibot|lit-html)/,
        output: {
          format: 'iife',
          name: 'page',
          globals: (name) => (name === 'ABSENT' ? name : `LIBRARIES['${name}']`),
        },
      },
    },
  });
  return output.find(({ type }) => type === 'chunk').code;
}

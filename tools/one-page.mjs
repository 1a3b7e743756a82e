// Bundles a module with its imports into one script. Each time that it is run, it creates another independent page of
// the game.
import { build } from 'vite';
import { root } from './ready.mjs';

/**
 * Returns the script. `instead` maps modules to others that replace them. Modules that match the pattern `absent` are
 * left out. The script needs two global variables: `ABSENT`, which stands for those, and `LIBRARIES` with the packages.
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
      // a path as Vite writes it: with the backslashes of Windows it would count as another module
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

// Bundles a module with its imports into one script, for the tests in `src/main/lives`. Each time that the script runs,
// it creates another page of the game, which shares nothing with the others.
import { build } from 'vite';
import { root } from './setup.mjs';

/**
 * Returns the script. The test runner passes its context as the first argument, which isn't used. `replacements` maps
 * modules to others that replace them. Modules that match `leftOutPattern` are left out. The script needs two global
 * variables: `LIBRARIES` with the packages, and `ABSENT`, which it uses in place of the modules that were left out.
 */
export async function bundlePage(_, entry, replacements, leftOutPattern) {
  const leftOutRegExp = new RegExp(leftOutPattern);
  const moduleReplacer = {
    name: 'module-replacer',
    enforce: 'pre',
    load: (file) => (file.endsWith('.css') ? '' : undefined),
    async resolveId(path, importer, options) {
      const resolvedModule = await this.resolve(path, importer, { ...options, skipSelf: true });
      const modulePath = resolvedModule?.external ? path : resolvedModule?.id.slice(root.length);
      if (leftOutRegExp.test(modulePath)) return { id: 'ABSENT', external: true };
      // takes the project's folder from Vite's path, not from `root`: on Windows, `root` has backslashes, with which
      // Vite would load the module a second time
      return (
        replacements[modulePath] &&
        resolvedModule.id.slice(0, root.length) + replacements[modulePath]
      );
    },
  };
  const { output } = await build({
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [moduleReplacer],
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

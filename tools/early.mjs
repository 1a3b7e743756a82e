// @ts-check
import { partOfRoom } from './parts.mjs';

/** @import { HtmlTagDescriptor, Plugin, Rolldown } from 'vite' */

/**
 * Vite plugin that adds preload links to the page, so that files are requested before the scripts that need them.
 * @returns {Plugin}
 */
export const bootEarly = () => ({
  name: 'boot-early',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const parts = Object.values(bundle).filter((file) => file.type === 'chunk');
      const chunks = new Map(parts.map((part) => [part.fileName, part]));
      /** @type {Map<string, Rolldown.OutputChunk>} */
      const found = new Map();
      for (const part of parts) {
        for (const name of new Set(part.moduleIds.map(partOfRoom))) {
          if (!name) continue;
          // in several files, modules would run before those that they extend
          if (found.has(name)) throw new Error(`Two files hold rooms of the part "${name}".`);
          found.set(name, part);
        }
      }
      const [boot, ...later] = ['boot', 'floors', 'farm'].map((name) => found.get(name));
      if (!boot) return [];

      // a single wrong import would delay the start screen, and nobody would notice
      if (filesOf(found.get('index')).some((file) => bundle[file]?.name === '3d')) {
        throw new Error(
          'The start screen would wait for the 3D library: a room of `src/main/index.ts` imports it.',
        );
      }
      const known = new Set(parts.filter((part) => part.isEntry).flatMap((part) => filesOf(part)));
      /**
       * Returns the scripts and styles that a part needs.
       * @param {Rolldown.OutputChunk | undefined} part
       */
      function filesOf(part) {
        /** @type {Set<string>} */
        const all = new Set();
        /** @param {Rolldown.OutputChunk | undefined} chunk */
        const walk = (chunk) => {
          if (!chunk || all.has(chunk.fileName)) return;
          all.add(chunk.fileName);
          for (const file of chunk.imports) walk(chunks.get(file));
          for (const file of chunk.viteMetadata?.importedCss ?? []) all.add(file);
        };
        walk(part);
        return [...all];
      }
      /**
       * Tags that ask for what nobody before has asked for.
       * @param {Rolldown.OutputChunk | undefined} part
       * @returns {HtmlTagDescriptor[]}
       */
      const links = (part, extra = {}) =>
        filesOf(part)
          .filter((file) => !known.has(file) && known.add(file))
          .map((file) => ({
            tag: 'link',
            attrs: {
              crossorigin: true,
              ...(file.endsWith('.css')
                ? { rel: 'preload', as: 'style' }
                : { rel: 'modulepreload' }),
              href: `./${file}`,
              ...extra,
            },
          }));
      return [
        ...links(boot).map((link) => ({ ...link, injectTo: /** @type {const} */ ('head') })),
        // `boot.ts` adds these links to the page later: at once, they would slow down the farm's own files
        {
          tag: 'template',
          attrs: { id: 'upstairs' },
          children: later.flatMap((part) => links(part, { fetchpriority: 'low' })),
          injectTo: 'body',
        },
      ];
    },
  },
});

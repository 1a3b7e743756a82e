// @ts-check
import { partOfGameModule } from './page-parts.mjs';

/** @import { HtmlTagDescriptor, Plugin, Rolldown } from 'vite' */

/**
 * Vite plugin that adds preload links to the page, so that files are requested before the scripts that need them.
 * @returns {Plugin}
 */
export const preloadLinks = () => ({
  name: 'preload-links',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const chunkList = Object.values(bundle).filter((file) => file.type === 'chunk');
      const chunkByFile = new Map(chunkList.map((chunk) => [chunk.fileName, chunk]));
      /** @type {Map<string, Rolldown.OutputChunk>} */
      const chunkByPart = new Map();
      for (const chunk of chunkList) {
        for (const part of new Set(chunk.moduleIds.map(partOfGameModule))) {
          if (!part) continue;
          // all modules of a part must be in one file, so that each runs after the one that it extends
          if (chunkByPart.has(part))
            throw new Error(`The modules of the part "${part}" are in two files.`);
          chunkByPart.set(part, chunk);
        }
      }
      const [bootChunk, ...laterChunks] = ['boot', 'upper-layers', 'farm'].map((name) =>
        chunkByPart.get(name),
      );
      if (!bootChunk) return [];

      // a single wrong import could make the start screen wait for the large 3D library, and nobody would notice
      if (filesOf(chunkByPart.get('index')).some((file) => bundle[file]?.name === '3d')) {
        throw new Error(
          'The start screen would wait for the 3D library: something that `src/main/index.ts` imports needs it.',
        );
      }
      const linkedFiles = new Set(
        chunkList.filter((chunk) => chunk.isEntry).flatMap((chunk) => filesOf(chunk)),
      );
      /**
       * Returns the scripts and styles that a part needs.
       * @param {Rolldown.OutputChunk | undefined} partChunk
       */
      function filesOf(partChunk) {
        /** @type {Set<string>} */
        const neededFiles = new Set();
        /** @param {Rolldown.OutputChunk | undefined} chunk */
        const addWithImports = (chunk) => {
          if (!chunk || neededFiles.has(chunk.fileName)) return;
          neededFiles.add(chunk.fileName);
          for (const file of chunk.imports) addWithImports(chunkByFile.get(file));
          for (const file of chunk.viteMetadata?.importedCss ?? []) neededFiles.add(file);
        };
        addWithImports(partChunk);
        return [...neededFiles];
      }
      /**
       * Returns link tags for the files of a part that have no link yet.
       * @param {Rolldown.OutputChunk | undefined} chunk
       * @returns {HtmlTagDescriptor[]}
       */
      const linksFor = (chunk, extraAttributes = {}) =>
        filesOf(chunk)
          .filter((file) => !linkedFiles.has(file) && linkedFiles.add(file))
          .map((file) => ({
            tag: 'link',
            attrs: {
              crossorigin: true,
              ...(file.endsWith('.css')
                ? { rel: 'preload', as: 'style' }
                : { rel: 'modulepreload' }),
              href: `./${file}`,
              ...extraAttributes,
            },
          }));
      return [
        ...linksFor(bootChunk).map((link) => ({
          ...link,
          injectTo: /** @type {const} */ ('head'),
        })),
        // a template with the links for the rest of the game. `boot.ts` adds them to the page later: if these files
        // loaded at once, the farm's own files would take longer.
        {
          tag: 'template',
          attrs: { id: 'upstairs' },
          children: laterChunks.flatMap((chunk) => linksFor(chunk, { fetchpriority: 'low' })),
          injectTo: 'body',
        },
      ];
    },
  },
});

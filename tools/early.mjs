/** For Vite: the page asks for the game itself along with the small script that starts it. */
export const bootEarly = () => ({
  name: 'boot-early',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle }) {
      const boot = Object.values(bundle ?? {}).find(
        (part) => part.name === 'boot' && part.isDynamicEntry,
      );
      if (!boot) return [];
      const link = (attrs) => ({
        tag: 'link',
        attrs: { crossorigin: true, ...attrs },
        injectTo: 'head',
      });
      return [
        ...[boot.fileName, ...boot.imports.filter((file) => !bundle[file].isEntry)].map((file) =>
          link({ rel: 'modulepreload', href: `./${file}` }),
        ),
        ...[...(boot.viteMetadata?.importedCss ?? [])].map((file) =>
          link({ rel: 'preload', as: 'style', href: `./${file}` }),
        ),
      ];
    },
  },
});

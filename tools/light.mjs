// What the pages with room tests load is light: hundreds of sources for each file of tests.

const MAP = '\n//# sourceMappingURL=data:';

/** Sources stay in the browser, and come without their maps: vitest looks up here where an error was. */
export const light = () => ({
  name: 'light',
  apply: () => process.argv.includes('run'), // for who watches, sources change
  configureServer({ middlewares }) {
    middlewares.use((_, reply, next) => {
      const end = reply.end.bind(reply);
      reply.end = (text, ...more) => {
        // what a test puts in a source's place comes another way, and isn't kept for the next one
        if (typeof text !== 'string' || !reply.hasHeader('Etag')) return end(text, ...more);
        reply.setHeader('Cache-Control', 'max-age=31536000, immutable');
        return end(text.split(MAP)[0], ...more);
      };
      next();
    });
  },
});

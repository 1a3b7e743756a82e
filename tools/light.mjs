// Makes the pages that run the tests of `src` load faster: each test file needs hundreds of sources.

const MAP = '\n//# sourceMappingURL=data:';

/** Vite plugin: the browser caches the sources and gets them without source maps, which only vitest itself needs. */
export const light = () => ({
  name: 'light',
  apply: () => process.argv.includes('run'), // in watch mode the sources change
  configureServer({ middlewares }) {
    middlewares.use((_, reply, next) => {
      const end = reply.end.bind(reply);
      reply.end = (text, ...more) => {
        // mocked modules have no ETag, and mustn't be cached for the next test
        if (typeof text !== 'string' || !reply.hasHeader('Etag')) return end(text, ...more);
        reply.setHeader('Cache-Control', 'max-age=31536000, immutable');
        return end(text.split(MAP)[0], ...more);
      };
      next();
    });
  },
});

// Makes the pages that run the tests of `src` load faster: each test file needs hundreds of sources.

const SOURCE_MAP_START = '\n//# sourceMappingURL=data:';

/**
 * Vite plugin that lets the browser cache the sources, and sends them without their source maps, which only vitest
 * itself needs.
 */
export const testPageCache = () => ({
  name: 'test-page-cache',
  apply: () => process.argv.includes('run'), // in watch mode the sources change
  configureServer({ middlewares }) {
    middlewares.use((_, response, next) => {
      const originalEnd = response.end.bind(response);
      response.end = (text, ...otherArguments) => {
        // mocked modules have no ETag, and mustn't be cached for the next test
        if (typeof text !== 'string' || !response.hasHeader('Etag'))
          return originalEnd(text, ...otherArguments);
        response.setHeader('Cache-Control', 'max-age=31536000, immutable');
        return originalEnd(text.split(SOURCE_MAP_START)[0], ...otherArguments);
      };
      next();
    });
  },
});

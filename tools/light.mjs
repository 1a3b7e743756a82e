// What the pages with room tests load is light: hundreds of sources for each file of tests.

const MAP = '\n//# sourceMappingURL=data:';

/** Sources stay in the browser, and come without their maps: vitest looks up here where an error was. */
export const light = () => ({
  name: 'light',
  apply: () => process.argv.includes('run'), // for who watches, sources change
  config: () => ({ server: { headers: { 'Cache-Control': 'max-age=31536000, immutable' } } }),
  configureServer({ middlewares }) {
    middlewares.use((_, reply, next) => {
      const end = reply.end.bind(reply);
      reply.end = (text, ...more) => end(text?.split?.(MAP)[0] ?? text, ...more);
      next();
    });
  },
});

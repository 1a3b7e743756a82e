import { statSync } from 'node:fs';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { etag } from 'hono/etag';
import { answerError } from './core/http';

/**
 * Where the page's parts may come from, itself (data:, blob:) included: whatever a player writes, nothing
 * of it runs as a program. Shells may show the page in a frame.
 */
const POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'", // what a template gives one element
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "media-src 'self' blob:",
  "worker-src 'self' blob:",
  // the game's server may be another one than the page's
  "connect-src 'self' http: https: ws: wss:",
  "object-src 'none'",
  "base-uri 'none'",
].join('; ');

/** Serves the built page in this folder, and nothing beside it, packed as the build has laid it there. */
export const page = (root: string) =>
  new Hono<{ Variables: { file?: string } }>()
    .use(etag(), async (c, next) => {
      await next();
      const { file } = c.var;
      if (!file) return;
      // what lies in assets/ bears a sum of its content in its name
      const forGood = c.req.path.startsWith('/assets/');
      c.header('Cache-Control', forGood ? 'public, max-age=31536000, immutable' : 'no-cache');
      // of the whole file, though only a part of a song may be asked for
      const { size, mtimeMs } = statSync(file);
      c.header('ETag', `"${size}-${mtimeMs}"`);
      c.header('X-Content-Type-Options', 'nosniff');
      c.header('Content-Security-Policy', POLICY);
    })
    .get('*', serveStatic({ root, precompressed: true, onFound: (file, c) => c.set('file', file) }))
    // a player of songs may ask for what follows the last byte
    .onError((error, c) =>
      'code' in error && error.code === 'ERR_OUT_OF_RANGE'
        ? c.body(null, 416)
        : answerError(error, c),
    );

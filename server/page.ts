import { statSync } from 'node:fs';
import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { etag } from 'hono/etag';
import { toErrorResponse } from './core/http';

/**
 * Content security policy. Scripts come only from this server, so nothing that a player writes can run as one. There is
 * no `frame-ancestors`, because some app shells show this page in a frame.
 */
const CONTENT_SECURITY_POLICY = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'", // templates set style attributes
  "img-src 'self' data: blob:",
  "font-src 'self' data:",
  "media-src 'self' blob:",
  "worker-src 'self' blob:",
  // the game's server may have another address than the page's
  "connect-src 'self' http: https: ws: wss:",
  "object-src 'none'",
  "base-uri 'none'",
].join('; ');

/** Serves the files of the built page and nothing else, compressed where the build has made compressed files. */
export const servePage = (pageFolder: string) =>
  new Hono<{ Variables: { file?: string } }>()
    .use(etag(), async (context, next) => {
      await next();
      const { file } = context.var;
      if (!file) return;
      // names in assets/ contain a hash of the file's content, so browsers may keep these files
      const isImmutable = context.req.path.startsWith('/assets/');
      context.header(
        'Cache-Control',
        isImmutable ? 'public, max-age=31536000, immutable' : 'no-cache',
      );
      // the ETag identifies the whole file, even if the browser requests only a part of a song
      const { size, mtimeMs } = statSync(file);
      context.header('ETag', `"${size}-${mtimeMs}"`);
      context.header('X-Content-Type-Options', 'nosniff');
      context.header('Content-Security-Policy', CONTENT_SECURITY_POLICY);
    })
    .get(
      '*',
      serveStatic({
        root: pageFolder,
        precompressed: true,
        onFound: (file, context) => context.set('file', file),
      }),
    )
    // audio players sometimes request a range that begins at the end of the file, which is no error of the server
    .onError((error, context) =>
      'code' in error && error.code === 'ERR_OUT_OF_RANGE'
        ? context.body(null, 416)
        : toErrorResponse(error, context),
    );

import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { createServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer } from '../tools/game-server.mjs';
import { root } from '../tools/setup.mjs';

const SECRET_TEXT = 'SQLite format 3';
const folder = mkdtempSync(join(tmpdir(), 'tralvina-page-'));
const files = {
  'dist/index.html': '<title>Tralvina</title>',
  'dist/index.html.gz': 'packed',
  'dist/assets/boot-1a2b.js': 'play()',
  'dist/audio/canção.mp3': '0123456789',
  'dist-server/main.js': SECRET_TEXT,
  'data/players.sqlite': SECRET_TEXT,
};
let server: Awaited<ReturnType<typeof startServer>>;

beforeAll(async () => {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  server = await startServer({ TRALVINA_DATA: ':memory:', TRALVINA_PAGE: join(folder, 'dist') });
});
afterAll(async () => {
  await server?.stop();
  rmSync(folder, { recursive: true });
});

/** Requests a path exactly as it is written; `fetch` would normalize it. */
async function requestPath(port: number | string, path: string, headers = {}) {
  const response = await new Promise<IncomingMessage>((resolve, reject) =>
    request({ port, host: '127.0.0.1', path, headers }, resolve).once('error', reject).end(),
  );
  return { status: response.statusCode, headers: response.headers, text: await text(response) };
}

test('the page is compressed, and browsers may cache only its assets without asking the server again', async () => {
  const compressedPage = await requestPath(server.port, '/', {
    'accept-encoding': 'gzip, deflate',
  });
  expect(compressedPage).toMatchObject({ status: 200, text: 'packed' });
  expect(compressedPage.headers).toMatchObject({
    'content-encoding': 'gzip',
    'cache-control': 'no-cache',
  });
  expect(compressedPage.headers['content-security-policy']).toContain("script-src 'self';");
  const uncompressedPage = await requestPath(server.port, '/');
  expect(uncompressedPage.text).toBe(files['dist/index.html']);
  const cacheHeaders = { 'if-none-match': uncompressedPage.headers.etag };
  expect(await requestPath(server.port, '/', cacheHeaders)).toMatchObject({
    status: 304,
    text: '',
  });
  const { headers } = await requestPath(server.port, '/assets/boot-1a2b.js');
  expect(headers['cache-control']).toContain('immutable');
  const missingAsset = await requestPath(server.port, '/assets/boot-0000.js');
  expect([missingAsset.status, missingAsset.headers['cache-control']]).toEqual([404, undefined]);

  const requestRange = (range: string) =>
    requestPath(server.port, encodeURI('/audio/canção.mp3'), { range: `bytes=${range}` });
  expect(await requestRange('2-4')).toMatchObject({ status: 206, text: '234' });
  expect((await requestRange('10-')).status).toBe(416);
});

test('no path leads to files outside the page’s folder, such as the database', async () => {
  const paths = [
    '/data/players.sqlite',
    '/../data/players.sqlite',
    '/assets/../../data/players.sqlite',
    '/%2e%2e/data/players.sqlite',
    '/..%2fdata%2fplayers.sqlite',
    '/%252e%252e/data/players.sqlite',
    '/..\\data\\players.sqlite',
    `/${folder}/data/players.sqlite`,
    `${folder}/data/players.sqlite`,
    '/../dist-server/main.js',
    '/assets/..%00/../../data/players.sqlite',
  ];
  for (const path of paths) {
    const { status, text } = await requestPath(server.port, path);
    expect([path, Number(status) >= 400, text.includes(SECRET_TEXT)]).toEqual([path, true, false]);
  }
});

test('the development server serves only the page’s sources', async () => {
  const developmentServer = await createServer({ root, logLevel: 'silent', server: { port: 0 } });
  try {
    await developmentServer.listen();
    const { port } = new URL(developmentServer.resolvedUrls?.local[0] ?? '');
    expect((await requestPath(port, '/src/main/index.ts')).status).toBe(200);
    // files in the project's folder, where a database could be
    for (const path of [
      '/package.json',
      '/package.json?raw',
      `/@fs${pathToFileURL(root).pathname}package.json?import&raw`,
    ]) {
      const { status, text } = await requestPath(port, path);
      expect([path, status, text.includes('"dependencies')]).toEqual([path, 403, false]);
    }
  } finally {
    await developmentServer.close();
  }
});

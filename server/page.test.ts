import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { pathToFileURL } from 'node:url';
import { createServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer } from '../tools/game-server.mjs';
import { root } from '../tools/ready.mjs';

const SECRET = 'SQLite format 3';
const folder = mkdtempSync(join(tmpdir(), 'tralvina-page-'));
const files = {
  'dist/index.html': '<title>Tralvina</title>',
  'dist/index.html.gz': 'packed',
  'dist/assets/boot-1a2b.js': 'play()',
  'dist/audio/song.mp3': '0123456789',
  'dist-server/main.js': SECRET,
  'data/players.sqlite': SECRET,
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

/** Asks for a path just as it is written: `fetch` would tidy it up. */
async function get(port: number | string, path: string, headers = {}) {
  const reply = await new Promise<IncomingMessage>((done, fail) =>
    request({ port, host: '127.0.0.1', path, headers }, done).once('error', fail).end(),
  );
  return { status: reply.statusCode, headers: reply.headers, text: await text(reply) };
}

test('the page comes packed, its assets stay for good, and the rest is asked for anew', async () => {
  const first = await get(server.port, '/', { 'accept-encoding': 'gzip, deflate' });
  expect(first).toMatchObject({ status: 200, text: 'packed' });
  expect(first.headers).toMatchObject({ 'content-encoding': 'gzip', 'cache-control': 'no-cache' });
  expect(first.headers['content-security-policy']).toContain("script-src 'self';");
  const plain = await get(server.port, '/');
  expect(plain.text).toBe(files['dist/index.html']);
  const again = { 'if-none-match': plain.headers.etag };
  expect(await get(server.port, '/', again)).toMatchObject({ status: 304, text: '' });
  const { headers } = await get(server.port, '/assets/boot-1a2b.js');
  expect(headers['cache-control']).toContain('immutable');
  const gone = await get(server.port, '/assets/boot-0000.js');
  expect([gone.status, gone.headers['cache-control']]).toEqual([404, undefined]);

  const part = (range: string) => get(server.port, '/audio/song.mp3', { range: `bytes=${range}` });
  expect(await part('2-4')).toMatchObject({ status: 206, text: '234' });
  expect((await part('10-')).status).toBe(416);
});

test('nobody gets the database or anything else beside the page', async () => {
  const names = [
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
  for (const name of names) {
    const { status, text } = await get(server.port, name);
    expect([name, Number(status) >= 400, text.includes(SECRET)]).toEqual([name, true, false]);
  }
});

test('the server for development hands out only what the page is made of', async () => {
  const development = await createServer({ root, logLevel: 'silent', server: { port: 0 } });
  try {
    await development.listen();
    const { port } = new URL(development.resolvedUrls?.local[0] ?? '');
    expect((await get(port, '/src/main/index.ts')).status).toBe(200);
    // what lies where a database could lie
    for (const name of [
      '/package.json',
      '/package.json?raw',
      `/@fs${pathToFileURL(root).pathname}package.json?import&raw`,
    ]) {
      const { status, text } = await get(port, name);
      expect([name, status, text.includes('"dependencies')]).toEqual([name, 403, false]);
    }
  } finally {
    await development.close();
  }
});

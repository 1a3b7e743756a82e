import { afterAll, beforeAll } from 'vitest';
import { settings } from './core/settings';
import { openServer } from './server';

// A server of its own for a file of tests, and players on it.

Object.assign(settings, { file: ':memory:', port: 0 });
let server: Awaited<ReturnType<typeof openServer>>;
beforeAll(async () => {
  server = await openServer();
});
afterAll(() => server.close());

/** Asks the server for something, with a token or without. */
export async function ask(method: string, path: string, body?: unknown, token = '') {
  const reply = await fetch(`http://127.0.0.1:${server.port}/api${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  });
  // biome-ignore lint/suspicious/noExplicitAny: each reply has a form of its own
  return { status: reply.status, ...((await reply.json()) as any) };
}

/** A player with what he asks of the server. */
export async function player(nick: string, farm?: object) {
  const { token, user } = await ask('POST', '/register', { nick, password: 'segredo' });
  const mine = (method: string, path: string, body?: unknown) => ask(method, path, body, token);
  if (farm) await mine('PUT', '/save/solo', { data: { day: 3, savedAt: 5, ...farm }, nth: 1 });
  return { ask: mine, id: user.id as number, nick };
}

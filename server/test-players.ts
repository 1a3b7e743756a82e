import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, vi } from 'vitest';
import { WebSocket } from 'ws';
import { setFields } from '../src/engine/core/set';
import { NET_PROTO } from '../src/online/wire';
import { settings } from './core/settings';
import { openServer } from './server';

// For tests: starts a server for each test file that imports this module, and creates players on it.

setFields(settings, { dataFile: ':memory:', port: 0 });
// Stops the clock of the rate limits: otherwise a slow machine would allow more attempts than a fast one.
vi.spyOn(performance, 'now').mockReturnValue(performance.now());
let server: Awaited<ReturnType<typeof openServer>>;
beforeAll(async () => {
  server = await openServer();
});
afterAll(() => server.close());

/** The server's URL without its scheme: `ws:${serverUrlWithoutScheme()}/api/relay`. */
export const serverUrlWithoutScheme = () => `//127.0.0.1:${server.port}`;

/** Sends a request and returns the response's status and data. Without a token, the request has no account. */
export async function sendRequest(
  method: string,
  path: string,
  body?: unknown,
  token = '',
  clientAddress = '',
) {
  const response = await fetch(`http:${serverUrlWithoutScheme()}/api${path}`, {
    method,
    headers: {
      ...(token && { authorization: `Bearer ${token}` }),
      ...(clientAddress && { 'x-forwarded-for': clientAddress }),
      ...(body !== undefined && { 'content-type': 'application/json' }),
    },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  });
  const responseText = await response.text();
  // biome-ignore lint/suspicious/noExplicitAny: each response has its own fields
  return { status: response.status, data: (responseText && JSON.parse(responseText)) as any };
}

/** Like `sendRequest`, but returns one object with the response's status and all fields of its data. */
export async function fetchResponseFields(...requestArguments: Parameters<typeof sendRequest>) {
  const { status, data } = await sendRequest(...requestArguments);
  return { status, ...data };
}

/** Password of all test accounts. */
export const password = 'segredo';

export const registerAccount = async (nick: string) =>
  (await sendRequest('POST', '/register', { nick, password })).data as {
    token: string;
    user: { id: number; nick: string };
  };

/** Registers a player, and uploads a farm if one is given. The returned `request` uses the player's token. */
export async function createPlayer(nick: string, farm?: object) {
  const { token, user } = await registerAccount(nick);
  const requestAsPlayer = (method: string, path: string, body?: unknown) =>
    fetchResponseFields(method, path, body, token);
  if (farm)
    await requestAsPlayer('PUT', '/save/solo', { data: { day: 3, savedAt: 5, ...farm }, nth: 1 });
  return { request: requestAsPlayer, id: user.id, nick };
}

// biome-ignore lint/suspicious/noExplicitAny: each kind of frame has its own fields
type RelayFrame = any;

/**
 * Connects to the server's relay, as the game's page does, and signs in with the token. `received` lists the frames
 * that have arrived, and `receive` waits for one of a given kind.
 */
export async function connectToRelay(
  token: string,
  protocolVersion: unknown = NET_PROTO,
  clientAddress = '',
) {
  const headers = clientAddress ? { 'x-forwarded-for': clientAddress } : {};
  const socket = new WebSocket(`ws:${serverUrlWithoutScheme()}/api/relay`, { headers });
  const received: RelayFrame[] = [];
  let notifyReceiver = () => {};
  const closed = new Promise<number>((resolve) => socket.on('close', resolve));
  socket.on('message', (text) => {
    received.push(JSON.parse(String(text)));
    notifyReceiver();
  });
  await new Promise((resolve) => socket.once('open', resolve));
  const send = (frame: object) => socket.send(JSON.stringify(frame));
  /** Returns the next frame of one of these kinds, and drops those before it. */
  const receive = async (...kinds: string[]): Promise<RelayFrame> => {
    for (;;) {
      const frameIndex = received.findIndex(({ t }) => kinds.includes(t));
      if (frameIndex >= 0) return received.splice(0, frameIndex + 1).at(-1);
      await new Promise<void>((resolve) => {
        notifyReceiver = resolve;
      });
    }
  };
  send({ t: 'auth', token, v: protocolVersion, page: randomUUID() });
  return { send, receive, received, closed, socket, close: () => socket.close() };
}

import * as v from 'valibot';
import { API_BASE } from '../addresses';
import { acct, acctExpired } from './state';

export interface ApiReply {
  /** true if the request succeeded */
  ok: boolean;
  /** HTTP status; 0 if there was no response from the game's server */
  status: number;
  /** the response's JSON object, not validated yet; empty if it contained none */
  data: Record<string, unknown>;
}

interface RequestOptions {
  /** sends the request without the account's token */
  noAuth?: boolean;
  /** timeout in ms; 15 seconds by default */
  timeout?: number;
  /** lets the request continue after the page has closed, unless it's too large for that */
  keepalive?: boolean;
  /** true for a request that may end the session, such as deleting the account: all others wait for its response */
  mayEndSession?: boolean;
  /**
   * called with the seconds to wait if the server is too busy; resolves after that time, to true if the request is to
   * be sent again
   */
  waitToRetry?: (seconds: number) => Promise<boolean>;
}

/** The running work that may end the session, such as deleting the account. */
let sessionEndingWork: Promise<unknown> | null = null;

/** Makes all other requests wait for work that may end the session: the server could refuse their token. */
export function holdRequestsDuring<T>(work: Promise<T>): Promise<T> {
  const trackedWork = work.finally(() => {
    if (sessionEndingWork === trackedWork) sessionEndingWork = null;
  });
  sessionEndingWork = trackedWork;
  return trackedWork;
}

/** Maximum size, in bytes, of a request that outlives its page: browsers allow 64 KiB for all of them together. */
const MAX_KEEPALIVE_SIZE = 60_000;

const jsonObjectSchema = v.record(v.string(), v.unknown());
const busyReplySchema = v.object({ wait: v.pipe(v.number(), v.minValue(1), v.maxValue(600)) });

/**
 * Parses a response. The game's server always sends a JSON object. If an error has none, it comes from a proxy: returns
 * an empty object, because the status says enough. If a success has none, it's the login page of a public Wi-Fi:
 * throws, so that the request counts as unanswered.
 */
function parseResponse(text: string, ok: boolean): Record<string, unknown> {
  try {
    return v.parse(jsonObjectSchema, JSON.parse(text));
  } catch (error) {
    if (ok) throw error;
    return {};
  }
}

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE';

/** Sends a request to the game's server. Never throws: the reply tells what went wrong. */
export async function api(
  method: Method,
  path: string,
  body?: unknown,
  options: RequestOptions = {},
): Promise<ApiReply> {
  for (;;) {
    const reply = await sendRequest(method, path, body, options);
    const busyReply = v.safeParse(busyReplySchema, reply.data);
    if (!busyReply.success || !(await options.waitToRetry?.(busyReply.output.wait))) return reply;
  }
}

async function sendRequest(
  method: Method,
  path: string,
  body: unknown,
  { noAuth = false, timeout = 15_000, keepalive = false, mayEndSession = false }: RequestOptions,
): Promise<ApiReply> {
  const token = noAuth ? '' : acct.token;
  if (sessionEndingWork && token && !mayEndSession) {
    await sessionEndingWork;
    if (acct.token !== token) return { ok: false, status: 0, data: {} };
  }
  const text = body === undefined ? undefined : JSON.stringify(body);
  const timeoutController = new AbortController();
  const timer = setTimeout(() => timeoutController.abort(), timeout);
  try {
    const reply = await fetch(API_BASE + path, {
      method,
      headers: {
        ...(text !== undefined && { 'Content-Type': 'application/json' }),
        ...(token && { Authorization: `Bearer ${token}` }),
      },
      body: text,
      cache: 'no-store',
      keepalive: keepalive && new Blob([text ?? '']).size < MAX_KEEPALIVE_SIZE,
      signal: timeoutController.signal,
    });
    const { ok, status } = reply;
    const data = status === 204 ? {} : parseResponse(await reply.text(), ok);
    // a late response to a previous account's token says nothing about this session
    if (status === 401 && data.error === 'sessao' && token && token === acct.token) acctExpired();
    // after a sign-out, requests have no token, and the server's own message would blame the player's network
    if (status === 401 && !token) data.message = 'Sua sessão expirou. Entre de novo na conta.';
    return { ok, status, data };
  } catch {
    const message = 'Sem conexão com o servidor. Confira a internet.';
    return { ok: false, status: 0, data: { message } };
  } finally {
    clearTimeout(timer);
  }
}

/** Returns the server's message for the player, or `fallbackText` if there is none. */
export const errorMessageOf = (
  { data }: ApiReply,
  fallbackText = 'Não deu certo. Tente de novo.',
): string => (typeof data.message === 'string' && data.message ? data.message : fallbackText);

/** Validates a reply's data. Returns undefined if the request failed or the data doesn't match the schema. */
export function readReply<S extends v.GenericSchema>(
  { ok, data }: ApiReply,
  schema: S,
): v.InferOutput<S> | undefined {
  const parsed = ok ? v.safeParse(schema, data) : undefined;
  return parsed?.success ? parsed.output : undefined;
}

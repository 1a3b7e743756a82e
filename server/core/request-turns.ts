import type { HttpBindings } from '@hono/node-server';
import { createMiddleware } from 'hono/factory';
import { limitFactorForNetwork, refuseWithDelay, requestHousehold } from './http';

interface WaitingRequest {
  start(): void;
  /** true if the request needn't start any more, because its client has disconnected */
  isObsolete(): boolean;
}

/**
 * Waiting requests. Each household has one queue for the API and one for the page's files. The queue whose turn is next
 * comes first.
 */
const waitingRequests = new Map<string, WaitingRequest[]>();

/** Maximum number of a household's waiting API requests. With more, pages would give up before their turn. */
const MAX_WAITING_REQUESTS = 1000;
/**
 * Maximum number of a household's waiting requests for files. It is high, because the page can't open without its files,
 * and a whole school may open it at the same time. With even more, one stranger could fill the server's memory.
 */
const MAX_WAITING_FILE_REQUESTS = 10_000;

/** Maximum number of requests that start at once, each from another queue. */
const MAX_STARTING_REQUESTS = 8;

/** Starts the oldest request of each queue whose turn it is. */
function startNextRequests(): void {
  for (const [queueName, requests] of [...waitingRequests].slice(0, MAX_STARTING_REQUESTS)) {
    waitingRequests.delete(queueName);
    let request = requests.shift();
    while (request?.isObsolete()) request = requests.shift();
    request?.start();
    if (requests.length) waitingRequests.set(queueName, requests); // as the last one
  }
  // not all at once, so that messages between players, which have arrived meanwhile, don't wait for all requests
  if (waitingRequests.size) setImmediate(startNextRequests);
}

/** Waits until it is the turn of a household's queue. Never resolves if the request is obsolete by then. */
export const waitForTurn = (queueName: string, isObsolete = () => false) =>
  new Promise<void>((start) => {
    const requests = waitingRequests.get(queueName) ?? [];
    if (!waitingRequests.size) setImmediate(startNextRequests);
    requests.push({ start, isObsolete });
    waitingRequests.set(queueName, requests);
  });

/** Resolves when no request waits for its turn any more. */
export async function allTurnsTaken(): Promise<void> {
  while (waitingRequests.size) await new Promise(setImmediate);
}

/**
 * Middleware that lets households take turns: one that sends many requests delays mostly its own. A school class that
 * opens the game at the same time isn't refused, but only waits a moment.
 */
export const takeTurns = createMiddleware<{ Bindings: HttpBindings }>(async (context, next) => {
  const isForApi = context.req.path.startsWith('/api/');
  // requests that change data are sent rarely, and must arrive even if the page closes at once
  if (isForApi && !['GET', 'HEAD', 'OPTIONS'].includes(context.req.method)) return next();
  const household = requestHousehold(context);
  const queueName = isForApi ? household : `${household} files`;
  const maxWaitingCount = isForApi ? MAX_WAITING_REQUESTS : MAX_WAITING_FILE_REQUESTS;
  const waitingCount = waitingRequests.get(queueName)?.length ?? 0;
  if (waitingCount >= maxWaitingCount * limitFactorForNetwork(household))
    await refuseWithDelay('Calma! Espere um pouquinho.');
  const { socket } = context.env.incoming;
  await waitForTurn(queueName, () => socket.destroyed);
  await next();
});

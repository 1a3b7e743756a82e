import { createMiddleware } from 'hono/factory';
import { limitFactorForNetwork, refuseWithDelay, requestHousehold } from './http';

/**
 * Waiting requests, as functions that start them. Each household has one queue for the API and one for the page's files.
 * The queue whose turn is next comes first.
 */
const waitingRequests = new Map<string, (() => void)[]>();

/** Maximum number of a household's waiting API requests. With more, pages would give up before their turn. */
const MAX_WAITING_REQUESTS = 1000;

/** Starts the oldest request of the queue whose turn it is. */
function startNextRequest(): void {
  for (const [queueName, requests] of waitingRequests) {
    waitingRequests.delete(queueName);
    requests.shift()?.();
    if (requests.length) waitingRequests.set(queueName, requests); // as the last one
    break;
  }
  // not at once, so that messages between players, which have arrived meanwhile, don't wait for all requests
  if (waitingRequests.size) setImmediate(startNextRequest);
}

/** Waits until it is the turn of a household's queue. */
export const waitForTurn = (queueName: string) =>
  new Promise<void>((start) => {
    const requests = waitingRequests.get(queueName) ?? [];
    if (!waitingRequests.size) setImmediate(startNextRequest);
    requests.push(start);
    waitingRequests.set(queueName, requests);
  });

/**
 * Middleware that lets households take turns: one that sends many requests delays mostly its own. A school class that
 * opens the game at the same time isn't refused, but only waits a moment.
 */
export const takeTurns = createMiddleware(async (context, next) => {
  const isForApi = context.req.path.startsWith('/api/');
  // requests that change data are sent rarely, and must arrive even if the page closes at once
  if (isForApi && !['GET', 'HEAD', 'OPTIONS'].includes(context.req.method)) return next();
  const household = requestHousehold(context);
  // requests for files are never refused, because the page can't open without them
  const queueName = isForApi ? household : `${household} files`;
  const waitingCount = waitingRequests.get(queueName)?.length ?? 0;
  if (isForApi && waitingCount >= MAX_WAITING_REQUESTS * limitFactorForNetwork(household))
    await refuseWithDelay('Calma! Espere um pouquinho.');
  await waitForTurn(queueName);
  await next();
});

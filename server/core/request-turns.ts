import { createMiddleware } from 'hono/factory';
import { limitFactorForNetwork, refuseWithDelay, requestHousehold } from './http';

/** The waiting requests of each household, as functions that start them. The household whose turn is next comes first. */
const waitingRequests = new Map<string, (() => void)[]>();

/** Maximum number of a household's waiting requests. With more, pages would give up before their turn. */
const MAX_WAITING_REQUESTS = 1000;

/** Starts the oldest request of the household whose turn it is. */
function startNextRequest(): void {
  for (const [household, requests] of waitingRequests) {
    waitingRequests.delete(household);
    requests.shift()?.();
    if (requests.length) waitingRequests.set(household, requests); // as the last one
    break;
  }
  // not at once, so that messages between players, which have arrived meanwhile, don't wait for all requests
  if (waitingRequests.size) setImmediate(startNextRequest);
}

/**
 * Middleware that lets households take turns: one that sends many requests delays mostly its own. A school class that
 * opens the game at the same time isn't refused, but only waits a moment.
 */
export const takeTurns = createMiddleware(async (context, next) => {
  const household = requestHousehold(context);
  const requests = waitingRequests.get(household) ?? [];
  if (requests.length >= MAX_WAITING_REQUESTS * limitFactorForNetwork(household))
    await refuseWithDelay('Calma! Espere um pouquinho.');
  await new Promise<void>((start) => {
    if (!waitingRequests.size) setImmediate(startNextRequest);
    requests.push(start);
    waitingRequests.set(household, requests);
  });
  await next();
});

/** Real time in seconds since the page was opened. It passes equally fast on all devices, even while one is paused. */
export const now = () => performance.now() / 1000;

/** Ids of the timers of the present farm. */
const waiting = new Set<number>();

/**
 * Calls a function after some seconds, unless another farm is loaded before that. Returns a function that cancels
 * the call.
 */
export function later(seconds: number, work: () => void): () => void {
  const id = window.setTimeout(() => {
    waiting.delete(id);
    work();
  }, seconds * 1000);
  waiting.add(id);
  return () => {
    clearTimeout(id);
    waiting.delete(id);
  };
}

const laid: (() => void)[] = [];

/** Registers a cleanup that runs before any farm is loaded, even the same one again: for what isn't saved. */
export const whenLaid = (clear: () => void) => void laid.push(clear);

/** Runs these cleanups. When a friend has built, the same farm is loaded again, and what the player does goes on. */
export function layAnew(): void {
  for (const clear of laid) clear();
}

const leftBehind: (() => void)[] = [];

/** Registers a cleanup that runs when the player leaves a farm: for effects, pending requests and open windows. */
export const whenLeaving = (clear: () => void) => void leftBehind.push(clear);

/** Runs all cleanups and cancels all timers, so that nothing of this farm happens on the next one. */
export function leaveFarm(): void {
  layAnew();
  for (const id of waiting) clearTimeout(id);
  waiting.clear();
  for (const clear of leftBehind) clear();
}

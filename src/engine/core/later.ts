/** Real time in seconds since the page was opened. It passes equally fast on all devices, even while one is paused. */
export const nowSeconds = () => performance.now() / 1000;

/** Ids of the timers of the present farm. */
const pendingTimers = new Set<number>();

/**
 * Calls a function after some seconds, unless another farm is loaded before that. Returns a function that cancels
 * the call.
 */
export function runLater(seconds: number, work: () => void): () => void {
  const id = window.setTimeout(() => {
    pendingTimers.delete(id);
    work();
  }, seconds * 1000);
  pendingTimers.add(id);
  return () => {
    clearTimeout(id);
    pendingTimers.delete(id);
  };
}

const farmCleanups: (() => void)[] = [];

/** Registers a cleanup that runs before any farm is loaded, even the same one again: for what isn't saved. */
export const onFarmCleanup = (clear: () => void) => void farmCleanups.push(clear);

/** Runs these cleanups. When a friend has built, the same farm is loaded again, and what the player does goes on. */
export function cleanUpFarm(): void {
  for (const clear of farmCleanups) clear();
}

const leaveCleanups: (() => void)[] = [];

/** Registers a cleanup that runs when the player leaves a farm: for effects, pending requests and open windows. */
export const onLeaveFarm = (clear: () => void) => void leaveCleanups.push(clear);

/** Runs all cleanups and cancels all timers, so that nothing of this farm happens on the next one. */
export function leaveFarm(): void {
  cleanUpFarm();
  for (const id of pendingTimers) clearTimeout(id);
  pendingTimers.clear();
  for (const clear of leaveCleanups) clear();
}

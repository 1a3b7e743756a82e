/** Real time in seconds since the page was opened. Unlike `game.time`, it goes on while the game is paused. */
export const nowSeconds = () => performance.now() / 1000;

/** Ids of the pending timers of the farm that is loaded now. */
const pendingTimers = new Set<number>();

/**
 * Calls a function after some seconds, unless another farm is loaded before that. Returns a function that cancels
 * the call.
 */
export function runLater(seconds: number, callback: () => void): () => void {
  const id = window.setTimeout(() => {
    pendingTimers.delete(id);
    callback();
  }, seconds * 1000);
  pendingTimers.add(id);
  return () => {
    clearTimeout(id);
    pendingTimers.delete(id);
  };
}

const farmCleanups: (() => void)[] = [];

/** Registers a cleanup for state that isn't saved. It runs before any farm is loaded, even the same one again. */
export const onFarmCleanup = (cleanUp: () => void) => void farmCleanups.push(cleanUp);

/**
 * Runs the cleanups of `onFarmCleanup`, but not those of `onLeaveFarm`. Used when a shared farm is loaded again during
 * play: the player stays on it and goes on with what they are doing.
 */
export function cleanUpFarm(): void {
  for (const cleanUp of farmCleanups) cleanUp();
}

const leaveCleanups: (() => void)[] = [];

/** Registers a cleanup that runs when the player leaves a farm: for effects, pending requests and open windows. */
export const onLeaveFarm = (cleanUp: () => void) => void leaveCleanups.push(cleanUp);

/** Runs all cleanups and cancels all timers, so that nothing of this farm happens on the next one. */
export function leaveFarm(): void {
  cleanUpFarm();
  for (const id of pendingTimers) clearTimeout(id);
  pendingTimers.clear();
  for (const cleanUp of leaveCleanups) cleanUp();
}

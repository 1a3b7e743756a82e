/** Seconds since the page was opened, whatever the world does: devices must not disagree on them. */
export const now = () => performance.now() / 1000;

/** What still waits on this farm. */
const waiting = new Set<number>();

/**
 * Does something of this farm in so many seconds. Another farm that is loaded before then forgets
 * it. Returns what calls it off.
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

/** Lets go of what stands on the farm on show and isn't saved, before it is laid anew, be it the same one. */
export const whenLaid = (clear: () => void) => void laid.push(clear);

/** The farm on show is laid anew: a friend has built. What the player is doing goes on. */
export function layAnew(): void {
  for (const clear of laid) clear();
}

const leftBehind: (() => void)[] = [];

/** Ends what the player is doing on a farm, once he leaves it: effects, wishes, open windows. */
export const whenLeaving = (clear: () => void) => void leftBehind.push(clear);

/** The farm on show is left for another: nothing of it may happen on the next. */
export function leaveFarm(): void {
  layAnew();
  for (const id of waiting) clearTimeout(id);
  waiting.clear();
  for (const clear of leftBehind) clear();
}

type Work = (...args: never[]) => unknown;

interface Hook<F extends Work> {
  (...args: Parameters<F>): ReturnType<F>;
  /** Puts `next` in place of the function and returns what puts the old one back. */
  replace(next: F): () => void;
  /** Lays a new function around the present one, for good. */
  wrap(around: (inner: F) => F): void;
}

/**
 * A function that rooms further up may answer, extend or swap for a while.
 * Callers simply call it, and the newest form always runs, so keep no copy of what is inside.
 */
export function hook<F extends Work>(first: F): Hook<F> {
  let now = first;
  const call = ((...args: Parameters<F>) => now(...args)) as Hook<F>;
  call.replace = (next) => {
    const before = now;
    now = next;
    return () => {
      now = before;
    };
  };
  call.wrap = (around) => {
    now = around(now);
  };
  return call;
}

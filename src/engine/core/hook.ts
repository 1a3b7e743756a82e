export type Work = (...args: never[]) => unknown;

interface Hook<F extends Work> {
  (...args: Parameters<F>): ReturnType<F>;
  /** Gives the function itself, once, by its owner: it lies under all wraps, whenever it loads. */
  answer(own: F): void;
  /** Tells of each call: its result, then what it was called with. An error in it stops nobody. */
  after(told: (result: ReturnType<F>, ...args: Parameters<F>) => void): void;
  /** Lays a new function around the present one, for good. */
  wrap(around: (inner: F) => F): void;
  /** Takes the function's place over all wraps; what it returns ends that, in any order. */
  replace(next: F): () => void;
}

/**
 * A function that other rooms may give, extend or stand in for.
 * Callers simply call it, and the newest form always runs, so keep no copy of what is inside.
 */
export function hook<F extends Work>(first: F): Hook<F> {
  let own = first;
  let answered = false;
  let whole = ((...args: Parameters<F>) => own(...args)) as F;
  const swaps: { next: F }[] = [];
  let now = whole;
  const settle = () => {
    now = swaps.at(-1)?.next ?? whole;
  };

  const call = ((...args: Parameters<F>) => now(...args)) as Hook<F>;
  call.answer = (given) => {
    if (answered) throw new Error('This hook has its answer: extend it with `wrap`.');
    answered = true;
    own = given;
  };
  call.wrap = (around) => {
    whole = around(whole);
    settle();
  };
  call.after = (told) =>
    call.wrap((inner) => {
      const both = (...args: Parameters<F>) => {
        const result = inner(...args) as ReturnType<F>;
        try {
          told(result, ...args);
        } catch (error) {
          console.error(error);
        }
        return result;
      };
      return both as F;
    });
  call.replace = (next) => {
    const swap = { next };
    swaps.push(swap);
    settle();
    return () => {
      const at = swaps.indexOf(swap);
      if (at >= 0) swaps.splice(at, 1);
      settle();
    };
  };
  return call;
}

export type Work = (...args: never[]) => unknown;

interface Hook<F extends Work> {
  (...args: Parameters<F>): ReturnType<F>;
  /** Sets the implementation, which is allowed only once. Existing wraps stay around it. */
  answer(own: F): void;
  /** Calls `listener` after each call, with the result and the arguments. Errors in it are only logged. */
  after(told: (result: ReturnType<F>, ...args: Parameters<F>) => void): void;
  /** Wraps the function for good: `around` gets the present one and returns the new one. */
  wrap(around: (inner: F) => F): void;
  /** Replaces the function with all its wraps, until the returned function is called. */
  replace(next: F): () => void;
}

/**
 * Creates a function that other modules can implement, extend or replace. A call always runs the newest version,
 * so never keep a copy of the function inside.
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

export type Work = (...args: never[]) => unknown;

interface Hook<F extends Work> {
  (...args: Parameters<F>): ReturnType<F>;
  /** Sets the implementation, which is allowed only once. Existing wraps stay around it. */
  answer(implementation: F): void;
  /** Calls `listener` after each call, with the result and the arguments. Errors in it are only logged. */
  after(listener: (result: ReturnType<F>, ...args: Parameters<F>) => void): void;
  /** Wraps the function for good: `around` gets the present one and returns the new one. */
  wrap(around: (inner: F) => F): void;
  /**
   * Replaces the function with all its wraps, until the returned function is called. Several replacements may end in
   * any order; the latest one counts.
   */
  replace(next: F): () => void;
}

/**
 * Creates a function that other modules can implement, extend or replace. A call always runs the newest version,
 * so never keep a copy of the function inside.
 */
export function hook<F extends Work>(first: F): Hook<F> {
  let implementation = first;
  let answered = false;
  let wrapped = ((...args: Parameters<F>) => implementation(...args)) as F;
  const replacements: { next: F }[] = [];
  let current = wrapped;
  const updateCurrent = () => {
    current = replacements.at(-1)?.next ?? wrapped;
  };

  const call = ((...args: Parameters<F>) => current(...args)) as Hook<F>;
  call.answer = (given) => {
    if (answered) throw new Error('This hook has its answer: extend it with `wrap`.');
    answered = true;
    implementation = given;
  };
  call.wrap = (around) => {
    wrapped = around(wrapped);
    updateCurrent();
  };
  call.after = (listener) =>
    call.wrap((inner) => {
      const both = (...args: Parameters<F>) => {
        const result = inner(...args) as ReturnType<F>;
        try {
          listener(result, ...args);
        } catch (error) {
          console.error(error);
        }
        return result;
      };
      return both as F;
    });
  call.replace = (next) => {
    const swap = { next };
    replacements.push(swap);
    updateCurrent();
    return () => {
      const at = replacements.indexOf(swap);
      if (at >= 0) replacements.splice(at, 1);
      updateCurrent();
    };
  };
  return call;
}

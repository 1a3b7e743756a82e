export type AnyFunction = (...args: never[]) => unknown;

interface Hook<F extends AnyFunction> {
  (...args: Parameters<F>): ReturnType<F>;
  /** Sets the implementation, which is allowed only once. Existing wraps stay around it. */
  answer(implementation: F): void;
  /** Calls `listener` after each call, with the result and the arguments. Errors in it are only logged. */
  after(listener: (result: ReturnType<F>, ...args: Parameters<F>) => void): void;
  /** Wraps the function for good: `makeWrap` gets the present function and returns the new one. */
  wrap(makeWrap: (inner: F) => F): void;
  /**
   * Makes all calls run `next` instead of the function and its wraps. Returns a function that ends this replacement. If
   * there are several at the same time, the latest one counts.
   */
  replace(next: F): () => void;
}

/** Creates a function that other modules can implement, extend or replace. Each call runs the newest version. */
export function hook<F extends AnyFunction>(defaultFunction: F): Hook<F> {
  let implementation = defaultFunction;
  let isImplemented = false;
  let wrappedImplementation = ((...args: Parameters<F>) => implementation(...args)) as F;
  const replacements: { next: F }[] = [];
  let current = wrappedImplementation;
  const updateCurrent = () => {
    current = replacements.at(-1)?.next ?? wrappedImplementation;
  };

  const hooked = ((...args: Parameters<F>) => current(...args)) as Hook<F>;
  hooked.answer = (newImplementation) => {
    if (isImplemented) throw new Error('This hook has its answer: extend it with `wrap`.');
    isImplemented = true;
    implementation = newImplementation;
  };
  hooked.wrap = (makeWrap) => {
    wrappedImplementation = makeWrap(wrappedImplementation);
    updateCurrent();
  };
  hooked.after = (listener) =>
    hooked.wrap((inner) => {
      const withListener = (...args: Parameters<F>) => {
        const result = inner(...args) as ReturnType<F>;
        try {
          listener(result, ...args);
        } catch (error) {
          console.error(error);
        }
        return result;
      };
      return withListener as F;
    });
  hooked.replace = (next) => {
    const replacement = { next };
    replacements.push(replacement);
    updateCurrent();
    return () => {
      const index = replacements.indexOf(replacement);
      if (index >= 0) replacements.splice(index, 1);
      updateCurrent();
    };
  };
  return hooked;
}

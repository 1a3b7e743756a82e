/** Returns a function that creates an object at its first call, and returns the same object at all later calls. */
export function once<T extends object>(create: () => T): () => T {
  let instance: T | undefined;
  return () => {
    instance ??= create();
    return instance;
  };
}

/** Returns a function that creates an object at its first call and returns the same one from then on. */
export function once<T extends object>(create: () => T): () => T {
  let instance: T | undefined;
  return () => {
    instance ??= create();
    return instance;
  };
}

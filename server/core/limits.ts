/** Allows so many tries in so many seconds, for each key by itself. */
export function limit(most: number, seconds: number) {
  /** when each one's time is over, in ms, and how many tries it has had */
  const tried = new Map<string, { until: number; n: number }>();
  const of = (key: string) => {
    const known = tried.get(key);
    if (known && known.until > Date.now()) return known;
    tried.delete(key);
    for (const [old, { until }] of tried) {
      if (until > Date.now()) break; // they lie in the order in which their time ends
      tried.delete(old);
    }
    const fresh = { until: Date.now() + seconds * 1000, n: 0 };
    tried.set(key, fresh);
    return fresh;
  };
  return {
    /** Counts a try; false when there were too many. */
    take: (key: string | number) => ++of(String(key)).n <= most,
    /** A try was none after all. */
    giveBack: (key: string | number) => void of(String(key)).n--,
    /** The right one came: the wrong ones before it no longer count. */
    forget: (key: string | number) => void tried.delete(String(key)),
  };
}

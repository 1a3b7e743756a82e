export type RateLimit = ReturnType<typeof rateLimit>;

/**
 * Creates a rate limit. Each key, such as an account's id or an address, may make `maxAttempts` attempts in `seconds`
 * seconds, or `limitFactorForKey(key)` times as many. Used attempts come back one by one, not all at the end. So if one
 * player has used up all attempts of a shared address, the others wait only for the next one.
 */
export function rateLimit(
  maxAttempts: number,
  seconds: number,
  limitFactorForKey = (_key: string) => 1,
) {
  /** number of used attempts of each key, and the time in ms when they were counted; the oldest time comes first */
  const attemptsByKey = new Map<string, { count: number; countedAt: number }>();
  /** ms in which all attempts are refilled */
  const refillTime = seconds * 1000;
  const maxAttemptsForKey = (key: string | number) => maxAttempts * limitFactorForKey(String(key));
  const countUsedAttempts = (key: string | number): number => {
    const { count, countedAt } = attemptsByKey.get(String(key)) ?? { count: 0, countedAt: 0 };
    return (
      count &&
      Math.max(0, count - (maxAttemptsForKey(key) * (performance.now() - countedAt)) / refillTime)
    );
  };
  const setUsedAttempts = (key: string | number, count: number) => {
    const now = performance.now();
    attemptsByKey.delete(String(key));
    for (const [oldKey, { countedAt }] of attemptsByKey) {
      if (now - countedAt < refillTime) break;
      attemptsByKey.delete(oldKey); // all its attempts are refilled
    }
    if (count > 0) attemptsByKey.set(String(key), { count, countedAt: now });
  };
  return {
    /** Counts `count` new attempts of a key. If that makes more than `maxCount`, counts none and returns false. */
    take: (key: string | number, count = 1, maxCount = maxAttemptsForKey(key)): boolean => {
      const newUsedCount = countUsedAttempts(key) + count;
      if (newUsedCount <= maxCount) setUsedAttempts(key, newUsedCount);
      return newUsedCount <= maxCount;
    },
    /** True if no attempt is left. */
    isUsedUp: (key: string | number): boolean =>
      countUsedAttempts(key) + 1 > maxAttemptsForKey(key),
    /** Minutes until the next attempt is allowed. */
    minutesToWait: (key: string | number): number =>
      Math.ceil(
        ((countUsedAttempts(key) + 1 - maxAttemptsForKey(key)) * refillTime) /
          maxAttemptsForKey(key) /
          60_000,
      ),
    /** Gives attempts back to a key, because they shouldn't count after all. */
    giveBack: (key: string | number, count = 1): void =>
      setUsedAttempts(key, countUsedAttempts(key) - count),
    /** Gives a key all its attempts back, as after the right password, and returns how many it had used. */
    reset: (key: string | number): number => {
      const count = countUsedAttempts(key);
      attemptsByKey.delete(String(key));
      return count;
    },
  };
}

/** Creates a rate limit that allows each key `perSecond` attempts a second on average, and `maxBurst` at once. */
export function burstLimit(perSecond: number, maxBurst: number) {
  const { take: takeAttempts } = rateLimit(maxBurst, maxBurst / perSecond);
  return (key: string | number, count = 1): boolean => takeAttempts(key, count);
}

/**
 * Limits an amount that is in use at the same time, such as memory: `maxPerKey` for each key, `maxTotal` for all keys
 * together. A key that uses no more than `alwaysAllowedAmount` isn't refused, even if others have used up the total.
 */
export function capacityLimit(alwaysAllowedAmount: number, maxPerKey: number, maxTotal: number) {
  const amountByKey = new Map<string, number>();
  let totalAmount = 0;
  const changeAmount = (key: string, amount: number) => {
    const newAmount = (amountByKey.get(key) ?? 0) + amount;
    totalAmount += amount;
    if (newAmount) amountByKey.set(key, newAmount);
    else amountByKey.delete(key);
  };
  return {
    /** Adds to the amount that a key has in use. Returns false, and adds nothing, if that would exceed a limit. */
    take: (key: string, amount: number): boolean => {
      const newAmount = (amountByKey.get(key) ?? 0) + amount;
      const isAllowed =
        newAmount <= alwaysAllowedAmount ||
        (newAmount <= maxPerKey && totalAmount + amount <= maxTotal);
      if (isAllowed) changeAmount(key, amount);
      return isAllowed;
    },
    giveBack: (key: string, amount: number): void => changeAmount(key, -amount),
  };
}

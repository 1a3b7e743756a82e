/** Slow motion for a moment after a heavy blow. */
export const slowMotion = {
  /** remaining time of the slow motion, in real seconds */
  secondsLeft: 0,
};

/** Advances the slow motion by one frame of `dt` seconds. Returns how many seconds pass in the game world meanwhile. */
export function applySlowMotion(dt: number): number {
  if (slowMotion.secondsLeft <= 0) return dt;
  slowMotion.secondsLeft -= dt;
  return dt * 0.15;
}

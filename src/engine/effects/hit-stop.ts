/** Slow motion for a moment after a heavy blow. */
export const hitStop = {
  /** remaining time of the slow motion, in real seconds */
  secondsLeft: 0,
};

/** Advances the slow motion by one frame of `dt` seconds. Returns how many seconds pass in the game world meanwhile. */
export function slowedStep(dt: number): number {
  if (hitStop.secondsLeft <= 0) return dt;
  hitStop.secondsLeft -= dt;
  return dt * 0.15;
}

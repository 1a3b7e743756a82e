/** Slow motion for a moment after a heavy blow. */
export const hitStop = {
  /** remaining time of the slow motion, in real seconds */
  secondsLeft: 0,
};

/**
 * Called once a frame, which lasts `dt` seconds: advances the slow motion, and returns how many seconds pass in the
 * game world.
 */
export function slowedStep(dt: number): number {
  if (hitStop.secondsLeft <= 0) return dt;
  hitStop.secondsLeft -= dt;
  return dt * 0.15;
}

/** Slow motion for a moment after a heavy blow. */
export const hitStop = {
  /** remaining time of the slow motion, in real seconds */
  secondsLeft: 0,
};

/** Returns how many seconds pass in the game world during a frame of `dt` seconds: fewer in slow motion. */
export function slowedStep(dt: number): number {
  if (hitStop.secondsLeft <= 0) return dt;
  hitStop.secondsLeft -= dt;
  return dt * 0.15;
}

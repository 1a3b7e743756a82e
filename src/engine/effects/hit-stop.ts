/** Slow motion for a moment after a heavy blow. */
export const hitStop = {
  /** seconds left, in real time */
  left: 0,
};

/** Returns by how many seconds the world moves on in a frame of `dt` seconds. */
export function slowedStep(dt: number): number {
  if (hitStop.left <= 0) return dt;
  hitStop.left -= dt;
  return dt * 0.15;
}

/** The world holds its breath after a heavy blow. */
export const hitStop = {
  /** seconds left, as they pass outside the game */
  left: 0,
};

/** How far the world moves on in a step of so many seconds. */
export function heldStep(dt: number): number {
  if (hitStop.left <= 0) return dt;
  hitStop.left -= dt;
  return dt * 0.15;
}

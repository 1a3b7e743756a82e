/** Current movement input from keyboard and touch screen. */
export const controls = {
  /** names of the keys held down, in lower case */
  heldKeys: new Set<string>(),
  /** touch joystick, each axis from -1 to 1 */
  stick: { isActive: false, x: 0, y: 0 },
  /** true if running is switched on with the phone's button */
  isRunLocked: false,
};

/** What hands ask for now, whatever they hold. */
export const controls = {
  /** names of the keys held down, in lower case */
  keys: new Set<string>(),
  /** the thumb's stick, each way -1 to 1 */
  stick: { on: false, x: 0, y: 0 },
  /** the phone's run button */
  run: false,
};

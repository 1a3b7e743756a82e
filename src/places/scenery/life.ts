/** What moves and shines in a place that has been built. */
export interface Life {
  /** by the share of night and evening, 0 to 1 */
  light(night: number, eve: number): void;
  frame(dt: number): void;
}

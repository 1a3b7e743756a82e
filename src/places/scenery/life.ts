/** Functions that animate a place after it was built. */
export interface Life {
  /** sets the light by the shares of night and evening, 0 to 1 */
  light(night: number, eve: number): void;
  frame(dt: number): void;
}

/** Functions that animate a place after it was built. */
export interface AreaAnimation {
  /** sets the light by the shares of night and evening, 0 to 1 */
  updateLight(night: number, evening: number): void;
  animate(dt: number): void;
}

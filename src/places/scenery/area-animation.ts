/** Functions that animate a place after it was built. */
export interface AreaAnimation {
  /** Sets the light: `night` and `evening` say how much it is night and evening, 0 to 1. */
  updateLight(night: number, evening: number): void;
  animate(dt: number): void;
}

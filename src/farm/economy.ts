/** Prices and times that other modules change during play: read them when needed, never copy them. */
export const ECO = {
  /** price of hiring a worker, in coins */
  hirePrice: 200,
  /** price of hiring the fourth worker and each later one, in coins */
  laterHirePrice: 1000,
  /** seconds until a fish bites after a cast: [min, max] */
  firstBiteDelayRange: [12, 25] as [number, number],
  /** seconds until the next fish bites after one has escaped: [min, max] */
  nextBiteDelayRange: [8, 15] as [number, number],
};

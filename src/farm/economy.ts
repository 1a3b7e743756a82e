/** Prices and times that other modules change during play: read them when needed, never copy them. */
export const ECO = {
  /** coins to hire a worker */
  hire: 200,
  /** coins to hire the fourth worker and later ones */
  hireBig: 1000,
  /** seconds until a fish bites after a cast: [min, max] */
  fishWait: [12, 25] as [number, number],
  /** seconds until the next fish bites after one has escaped: [min, max] */
  fishAgain: [8, 15] as [number, number],
};

/** What later rooms change while somebody plays: read at the moment of use, never copied. */
export const ECO = {
  /** coins for a helper, and from the fourth on */
  hire: 200,
  hireBig: 1000,
  /** seconds until a fish bites, after a cast and after one that escaped */
  fishWait: [12, 25] as [number, number],
  fishAgain: [8, 15] as [number, number],
};

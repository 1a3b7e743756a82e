/** menu: start screen; panel: a panel is open and the world runs on; sleeping: the world stands. */
type GameState = 'menu' | 'playing' | 'panel' | 'sleeping';

/** Beds that a new farm may till at once. */
export const PLOTS0 = 6;

/** What every room knows of the running game. */
export const game = {
  state: 'menu' as GameState,
  /** counted from 1 */
  day: 1,
  /** seconds into the day of 720 */
  t: 0,
  /** seconds since the page started; the clock of all movement and stamps */
  time: 0,
  /** the farm's money, changed only through earn, spend and refund */
  coins: 50,
  /** 1 or 2 */
  wellLvl: 1,
  /** uses of a full watering can */
  waterMax: 10,
  /** beds that may be tilled at once */
  plotsMax: PLOTS0,
  /** seconds to the next haunt, and haunts sent out tonight */
  spawnT: 0,
  nightSpawned: 0,
};

/** The farm is being played: it runs on behind an open panel, too. */
export const inPlay = () => game.state === 'playing' || game.state === 'panel';

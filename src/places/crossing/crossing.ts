import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { fade } from '../../engine/effects/fade';
import { whatKeepsFrom } from '../../farm/doors';
import type { Place } from '../../farm/place';
import { layerOpened } from '../../shell/panels';

/** A trip by boat is under way: no second one begins. */
export const crossing = { travel: false };

const MIDDLE = 1.8;
const END = 1.9;
/** Ashore no new trip begins for so long: whoever pressed on the way would sail straight back. */
const ASHORE = 0.7;
const wait = (seconds: number) => new Promise((done) => setTimeout(done, 1000 * seconds));

/** Ends the trip under way at once: another farm is loaded, and nobody sails there. */
let ends = () => {};
whenLeaving(() => ends());

/** Said when the other shore can't be reached. */
export const ROUGH_SEA = 'O mar está bravo demais para atracar. Tente daqui a pouco.';

/**
 * A trip by boat. `text` tells it and decides where the picture goes: "ilha", "porto", or home. Behind
 * the picture the place ahead is readied, and then `mid` puts the farmer there, once; if it can't be
 * had, the boat turns back. Until the end nothing can be opened, closed or begun.
 */
export async function portoFade(
  text: string,
  mid: () => void,
  to: Place | null = null,
): Promise<void> {
  if (crossing.travel) return;
  crossing.travel = true;
  game.state = 'panel';
  const landed = layerOpened({ close: () => {} });
  // its code comes with the first trip; without it one travels in the dark
  const film = import('./film').then(({ viagemMostra }) => viagemMostra(text)).catch(dark);
  let sails = true;
  /** False when the game was left on the way, as by a lost connection. */
  const atSea = () => sails && game.state === 'panel';
  /** He may do something again; false when he has been taken elsewhere. */
  const arrives = () => {
    const there = atSea();
    if (sails) void film.then((end) => end());
    sails = false;
    landed();
    return there;
  };
  ends = arrives;
  const [refusal] = await Promise.all([to && whatKeepsFrom(to), wait(MIDDLE)]);
  if (atSea() && !refusal) {
    game.state = 'playing';
    try {
      mid();
    } catch (error) {
      console.error('A travessia falhou', error);
    }
    game.state = 'panel';
    await wait(END);
  }
  if (arrives()) {
    refusal?.();
    await wait(ASHORE);
  }
  crossing.travel = false;
}

function dark() {
  fade(true);
  return () => fade(false);
}

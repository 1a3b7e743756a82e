import { game } from '../../engine/core/game';
import { layerOpened } from '../../shell/panels';

/** A trip by boat is under way: no second one begins. */
export const crossing = { travel: false };

const MIDDLE = 1.8;
const END = 1.9;
/** Ashore no new trip begins for so long: whoever pressed on the way would sail straight back. */
const ASHORE = 0.7;
const wait = (seconds: number) => new Promise((done) => setTimeout(done, 1000 * seconds));

/**
 * A trip by boat. `text` tells it and decides where the picture goes: "ilha", "porto", or home. Behind
 * the picture the place ahead is readied, and then `mid` puts the farmer there, once. Until the end
 * nothing can be opened, closed or begun.
 */
export async function portoFade(
  text: string,
  mid: () => void,
  ready: Promise<void> = Promise.resolve(),
): Promise<void> {
  if (crossing.travel) return;
  crossing.travel = true;
  game.state = 'panel';
  const landed = layerOpened({ close: () => {} });
  // its code comes with the first trip; without it one travels all the same
  const film = import('./film').then(({ viagemMostra }) => viagemMostra(text)).catch(() => null);
  await Promise.all([wait(MIDDLE), ready]);
  if (atSea()) {
    game.state = 'playing';
    try {
      mid();
    } catch (error) {
      console.error('A travessia falhou', error);
    }
    game.state = 'panel';
    await wait(END);
  }
  landed();
  void film.then((fade) => fade?.());
  if (atSea()) {
    game.state = 'playing';
    await wait(ASHORE);
  }
  crossing.travel = false;
}

/** False when the game was left on the way, as by a lost connection. */
const atSea = () => game.state === 'panel';

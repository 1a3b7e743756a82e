import { showError } from '../engine/core/page';
import { serverAnswers } from '../farm/fetched';
import { handMemoryOn } from '../shell/device';
import { homeMsg, homeView } from '../shell/home/home';
import { handOn } from '../shell/home/wishes';

/** ms between two looks whether the server can be reached again. */
const AGAIN = 3000;

/** After so many new beginnings with a line, more of the same would not help. */
const MOST = 3;

/** How often this page has begun anew because of it: what lies in the history outlives that. */
const tries = () => Number((history.state as { tries?: number } | null)?.tries) || 0;

/**
 * A part of the game that the page can't do without, `arrival(() => import('./boot'))`. What doesn't
 * come is told on the start screen, and as soon as there is a line the page opens anew: a browser may
 * remember what failed, and never ask again.
 */
export async function arrival<T>(get: () => Promise<T>): Promise<T> {
  try {
    return await get();
  } catch (error) {
    console.error(error);
  }
  if (tries() < MOST || !(await serverAnswers())) {
    do {
      homeMsg('A fazenda não chegou inteira. Tentando de novo…');
      await new Promise((done) => setTimeout(done, AGAIN));
    } while (!(await serverAnswers()));
    history.replaceState({ tries: tries() + 1 }, '');
    handOn();
    handMemoryOn();
    location.reload();
  } else {
    history.replaceState(null, '');
    homeView('modes', false);
    showError('O jogo não carregou. Verifique a conexão com a internet e recarregue a página.');
  }
  return new Promise(() => {}); // nothing more begins in this page
}

import { showError } from '../engine/core/page';
import { serverAnswers } from '../farm/fetched';
import { homeMsg, homeView } from '../shell/home/home';

/** ms between two looks whether the server can be reached again. */
const AGAIN = 3000;

/** This page was opened anew already, by the player or from here. */
const isSecond = () =>
  performance
    .getEntriesByType('navigation')
    .some((entry) => 'type' in entry && entry.type === 'reload');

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
  if (isSecond() && (await serverAnswers())) {
    homeView('modes', false);
    showError('O jogo não carregou. Verifique a conexão com a internet e recarregue a página.');
  } else {
    do {
      homeMsg('A fazenda não chegou inteira. Tentando de novo…');
      await new Promise((done) => setTimeout(done, AGAIN));
    } while (!(await serverAnswers()));
    location.reload();
  }
  return new Promise(() => {}); // nothing more begins in this page
}

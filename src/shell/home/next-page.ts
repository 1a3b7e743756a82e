import { game } from '../../engine/core/game';
import { toast } from '../../farm/page';
import { setCurrentFarm, storedFarmAt } from '../save-file';
import { startGame } from './begin';
import { homeMsg, renderHome, runWhenGameLoaded, savedFarmKey } from './home';
import { takeOverWish, WISH_HANDLERS } from './wishes';

WISH_HANDLERS.fazenda = (key) => {
  if (storedFarmAt(key)) {
    setCurrentFarm(key);
    renderHome();
  }
  if (savedFarmKey() === key) startGame(false); // otherwise it's not the farm that the player has chosen
};
WISH_HANDLERS.nova = () => startGame(true);

/** After the game has reloaded the page, does what the player had asked for on the previous page. */
export function resumeWish(): void {
  const { isGameNewer, fulfil } = takeOverWish();
  const message = isGameNewer ? 'O jogo foi atualizado.' : '';
  if (message) homeMsg(fulfil ? `${message} Abrindo a porteira…` : message);
  if (!fulfil) return;
  runWhenGameLoaded(() => {
    fulfil();
    if (message && game.state !== 'menu') toast(message);
  });
}

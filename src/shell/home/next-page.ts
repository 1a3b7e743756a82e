import { game } from '../../engine/core/game';
import { toast } from '../../farm/page';
import { setCurrentFarm, storedFarmAt } from '../save-file';
import { startGame } from './begin';
import { homeMsg, renderHome, runWhenGameLoaded, savedFarmKey } from './home';
import { PENDING_GAME_STARTERS, takeOverPendingGame } from './pending-start';

PENDING_GAME_STARTERS.fazenda = (key) => {
  if (storedFarmAt(key)) {
    setCurrentFarm(key);
    renderHome();
  }
  // if the chosen farm can't be read any more, no other farm is started in its place
  if (savedFarmKey() === key) startGame(false);
};
PENDING_GAME_STARTERS.nova = () => startGame(true); // "nova": a new farm

/** After the game has reloaded the page, starts the game that the player had asked for on the previous page. */
export function resumePendingGame(): void {
  const { isGameUpdated, startPendingGame } = takeOverPendingGame();
  const message = isGameUpdated ? 'O jogo foi atualizado.' : '';
  if (message) homeMsg(startPendingGame ? `${message} Abrindo a porteira…` : message);
  if (!startPendingGame) return;
  runWhenGameLoaded(() => {
    startPendingGame();
    if (message && game.state !== 'menu') toast(message);
  }, true);
}

import { game } from '../../engine/core/game';
import { toast } from '../../farm/page';
import { farmAt, setCurrentFarm } from '../save-file';
import { startGame } from './begin';
import { homeMsg, renderHome, runWhenLoaded, savedFarmKey } from './home';
import { takeWishOver, WISHES } from './wishes';

WISHES.fazenda = (key) => {
  if (farmAt(key)) {
    setCurrentFarm(key);
    renderHome();
  }
  if (savedFarmKey() === key) startGame(false); // otherwise it's not the farm that the player has chosen
};
WISHES.nova = () => startGame(true);

/** After a reload by the game, does what the player had asked the previous page for. */
export function resumeWish(): void {
  const { newer, go } = takeWishOver();
  const why = newer ? 'O jogo foi atualizado.' : '';
  if (why) homeMsg(go ? `${why} Abrindo a porteira…` : why);
  if (!go) return;
  runWhenLoaded(() => {
    go();
    if (why && game.state !== 'menu') toast(why);
  });
}

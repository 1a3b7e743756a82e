import { game } from '../../engine/core/game';
import { toast } from '../../farm/page';
import { farmAt, show } from '../save-file';
import { startGame } from './begin';
import { homeMsg, kept, onceOpen, renderHome } from './home';
import { takeOver, WISHES } from './wishes';

WISHES.fazenda = (key) => {
  if (farmAt(key)) {
    show(key);
    renderHome();
  }
  if (kept() === key) startGame(false); // otherwise it's not the farm that the player has chosen
};
WISHES.nova = () => startGame(true);

/** After a reload for an update, does what the player had asked the previous page for. */
export function goOnFromPage(): void {
  const { newer, go } = takeOver();
  const why = newer ? 'O jogo foi atualizado.' : '';
  if (why) homeMsg(go ? `${why} Abrindo a porteira…` : why);
  if (!go) return;
  onceOpen(() => {
    go();
    if (why && game.state !== 'menu') toast(why);
  });
}

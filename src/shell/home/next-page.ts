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
  if (kept() === key) startGame(false); // else it would be another farm than he meant
};
WISHES.nova = () => startGame(true);

/** The page stands in the place of one that had to open anew. */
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

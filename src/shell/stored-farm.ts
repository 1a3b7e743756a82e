import { game } from '../engine/core/game';
import { runLater } from '../engine/core/timers';
import { banner } from '../engine/effects/banner';
import { multiplayerRole } from '../farm/deed';
import { closeAllPanels, toast } from '../farm/page';
import { applyState } from '../farm/saved';
import { gameStarted } from './home/begin';
import { rememberPendingGame } from './home/pending-start';
import { isPageOutdated, updateGameIfOnline } from './outdated-page';
import { restoreIndoors } from './position';
import {
  currentFarm,
  hasNewerSave,
  isPlayerActive,
  markPlayerIdle,
  readCurrentFarm,
  setCurrentFarm,
} from './save-file';

/** Loads the stored farm in place of the one that the player is on, and continues the game there. */
export function loadStoredFarm(): void {
  if (isPageOutdated()) {
    rememberPendingGame('fazenda', currentFarm.key);
    void updateGameIfOnline(toast);
    return;
  }
  try {
    const { farm } = readCurrentFarm();
    if (!farm) throw new Error('Não há fazenda para continuar.');
    applyState(farm);
  } catch (error) {
    console.error(error);
    toast('A outra fazenda não carregou. Recarregue a página para continuar com ela.');
    return;
  }
  closeAllPanels();
  restoreIndoors();
  startWhenPlayerIsBack();
}

/** Starts the game on the loaded farm. A page that was left open may have loaded it by itself, with nobody watching. */
function startWhenPlayerIsBack(): void {
  if (!isPlayerActive()) return void runLater(1, startWhenPlayerIsBack);
  banner(`Dia ${game.day}`, 'Que bom te ver de novo');
  gameStarted(false);
}

applyState.after(markPlayerIdle);

// Loads the farm that was chosen. Does nothing if the current farm was only moved to another storage key.
setCurrentFarm.after(() => {
  if (game.state !== 'menu' && !multiplayerRole() && hasNewerSave(currentFarm.key))
    loadStoredFarm();
});

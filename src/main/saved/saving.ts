import { game } from '../../engine/core/game';
import { multiplayerRole } from '../../farm/deed';
import { saveGame, toast } from '../../farm/page';
import { gameSaved, saveKey, serializeGame } from '../../farm/saved';
import { uploadSoloFarm } from '../../online/account/cloud';
import { cloud } from '../../online/account/state';
import { isStorageForbidden } from '../../shell/device';
import { HUD_LINES } from '../../shell/hud-buttons';
import { saveElsewhere } from '../../shell/profile/profile-panel';
import { hasNewerSave, storeFarm, storeSharedFarm } from '../../shell/save-file';
import { loadedFarm } from './load';
import { offerNewerFarm } from './newer-farm';

/** Why saving fails: the device is full, the farm can't be serialized, or another tab has saved a newer state. */
type SaveProblem = 'full' | 'fault' | 'newer';

const saveStatus = {
  /** why the last save failed (`newer`: another tab has saved a newer state); null if it succeeded */
  problem: null as SaveProblem | null,
  /** true while the page is hidden or closed; the farm was saved when that began */
  hasPlayerLeft: false,
};

/** Messages shown once, when the problem begins. */
const PROBLEM_TOASTS = {
  full: 'Este aparelho não conseguiu salvar a fazenda. Libere espaço para não perder o progresso.',
  fault:
    'O jogo tropeçou ao salvar a fazenda. O que já estava salvo continua guardado: recarregue a página.',
};

/** Status lines that stay on the screen as long as the farm can't be saved. */
const PROBLEM_HUD_LINES: Record<SaveProblem, string> = {
  full: 'A fazenda não está sendo salva: falta espaço no aparelho',
  fault: 'A fazenda não está sendo salva: recarregue a página',
  newer: 'Esta aba não salva mais: a fazenda continuou em outra',
};
HUD_LINES.push(() => {
  const problem = loadedFarm.isComplete ? saveStatus.problem : 'fault';
  if (problem) return PROBLEM_HUD_LINES[problem];
  return game.state !== 'menu' && cloud.status !== 'ok' && isStorageForbidden()
    ? 'O navegador não deixa guardar: a fazenda some ao fechar a página'
    : '';
});

saveGame.answer(() => {
  if (game.state === 'menu' || !loadedFarm.isComplete || multiplayerRole() === 'guest')
    return false;
  const previousProblem = saveStatus.problem;
  const result = writeFarm();
  if (result === 'newer') {
    saveStatus.problem = result;
    if (previousProblem !== result) offerNewerFarm();
    return false;
  }
  // 'kept': the farm was stored. 'full': the device is full; a shared farm is stored on the server all the same
  const problem = result === 'kept' || (result === 'full' && multiplayerRole()) ? null : result;
  saveStatus.problem = problem;
  if (problem && problem !== previousProblem) toast(PROBLEM_TOASTS[problem]);
  gameSaved(); // other modules can now upload the farm
  return result === 'kept';
});

// Called when this device couldn't save the farm. The page may reload all the same if the farm has been uploaded, or if
// another tab has saved a newer state of it.
saveElsewhere.answer(async () =>
  saveStatus.problem === 'full' ? uploadSoloFarm() : saveStatus.problem === 'newer',
);

/** Writes the farm to the device's storage. If it can't be serialized, the last saved one stays there. */
function writeFarm() {
  try {
    const farm = serializeGame();
    return multiplayerRole() ? storeSharedFarm(saveKey(), farm) : storeFarm(saveKey(), farm);
  } catch (error) {
    console.error('A fazenda não pôde ser escrita', error);
    return 'fault';
  }
}

/** Saves the farm whenever the page is hidden or closed, except while the player sleeps: it was saved just before. */
export function saveOnLeaving(): void {
  const saveIfNeeded = () => {
    // a page is often hidden first and then closed; in between, a farm that is played alone doesn't change
    const isAlreadySaved = saveStatus.hasPlayerLeft && !multiplayerRole();
    if (!isAlreadySaved && game.state !== 'sleeping') saveGame();
  };
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveIfNeeded();
    else if (saveStatus.problem && saveStatus.problem !== 'newer')
      toast(PROBLEM_TOASTS[saveStatus.problem]); // again, because the player couldn't see it on the hidden page
    saveStatus.hasPlayerLeft = document.hidden;
  });
  window.addEventListener('pageshow', () => {
    saveStatus.hasPlayerLeft = document.hidden;
  });
  window.addEventListener('pagehide', () => {
    saveIfNeeded();
    saveStatus.hasPlayerLeft = true;
  });
  // if another tab has saved this farm, `saveGame` reports the conflict at once
  window.addEventListener('storage', ({ key }) => {
    if (key === saveKey() && !multiplayerRole() && game.state !== 'menu' && hasNewerSave(key))
      saveGame();
  });
}

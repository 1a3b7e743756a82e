import { game } from '../../engine/core/game';
import { netMode } from '../../farm/deed';
import { saveGame, toast } from '../../farm/page';
import { gameSaved, saveKey, serializeGame } from '../../farm/saved';
import { uploadNow } from '../../online/account/cloud';
import { cloud } from '../../online/account/state';
import { isStorageForbidden } from '../../shell/device';
import { HUD_LINES } from '../../shell/hud-buttons';
import { saveElsewhere } from '../../shell/profile/profile-panel';
import { hasNewerSave, storeFarm, storeSharedFarm } from '../../shell/save-file';
import { loadedFarm } from './load';
import { offerNewer } from './newer';

/** Why saving fails: the device is full, the farm can't be serialized, or another tab has saved a newer state. */
type SaveProblem = 'full' | 'fault' | 'newer';

const status = {
  /** why the farm can't be saved, if so */
  trouble: null as SaveProblem | null,
  /** the page was hidden or closed, and the farm was saved then */
  left: false,
};

/** Messages shown once, when the problem begins. */
const PROBLEM_TOASTS = {
  full: 'Este aparelho não conseguiu salvar a fazenda. Libere espaço para não perder o progresso.',
  fault:
    'O jogo tropeçou ao salvar a fazenda. O que já estava salvo continua guardado: recarregue a página.',
};

/** Lines that stay on the screen as long as the farm can't be saved. */
const PROBLEM_LINES: Record<SaveProblem, string> = {
  full: 'A fazenda não está sendo salva: falta espaço no aparelho',
  fault: 'A fazenda não está sendo salva: recarregue a página',
  newer: 'Esta aba não salva mais: a fazenda continuou em outra',
};
HUD_LINES.push(() => {
  const trouble = loadedFarm.whole ? status.trouble : 'fault';
  if (trouble) return PROBLEM_LINES[trouble];
  return game.state !== 'menu' && cloud.status !== 'ok' && isStorageForbidden()
    ? 'O navegador não deixa guardar: a fazenda some ao fechar a página'
    : '';
});

saveGame.answer(() => {
  if (game.state === 'menu' || !loadedFarm.whole || netMode() === 'guest') return false;
  const before = status.trouble;
  const result = writeFarm();
  if (result === 'newer') {
    status.trouble = result;
    if (before !== result) offerNewer();
    return false;
  }
  // a shared farm is stored on the server, so a full device doesn't matter
  const trouble = result === 'kept' || (result === 'full' && netMode()) ? null : result;
  status.trouble = trouble;
  if (trouble && trouble !== before) toast(PROBLEM_TOASTS[trouble]);
  gameSaved();
  return result === 'kept';
});

// if another tab has saved a newer state, nothing here is worth keeping, and the page may reload
saveElsewhere.answer(async () =>
  status.trouble === 'full' ? uploadNow() : status.trouble === 'newer',
);

/** Writes the farm to the device. If it can't be serialized, the last saved one stays as it is. */
function writeFarm() {
  try {
    const farm = serializeGame();
    return netMode() ? storeSharedFarm(saveKey(), farm) : storeFarm(saveKey(), farm);
  } catch (error) {
    console.error('A fazenda não pôde ser escrita', error);
    return 'fault';
  }
}

/** Saves when the page is hidden or closed. During the night that isn't needed: the farm was saved before it. */
export function saveOnLeaving(): void {
  const leave = () => {
    // a page is often hidden first and then closed; in between, a farm that is played alone doesn't change
    const saved = status.left && !netMode();
    if (!saved && game.state !== 'sleeping') saveGame();
  };
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leave();
    else if (status.trouble && status.trouble !== 'newer') toast(PROBLEM_TOASTS[status.trouble]); // unseen while hidden
    status.left = document.hidden;
  });
  window.addEventListener('pageshow', () => {
    status.left = document.hidden;
  });
  window.addEventListener('pagehide', () => {
    leave();
    status.left = true;
  });
  // another tab has saved: `saveGame` notices the conflict now, and not after an hour of play
  window.addEventListener('storage', ({ key }) => {
    if (key === saveKey() && !netMode() && game.state !== 'menu' && hasNewerSave(key)) saveGame();
  });
}

import { game } from '../../engine/core/game';
import { netMode } from '../../farm/deed';
import { saveGame, toast } from '../../farm/page';
import { applyState, saved, saveKey, serializeGame } from '../../farm/saved';
import { HUD_LINES } from '../../shell/hud-buttons';
import { keepFarm, newerKept } from '../../shell/save-file';
import { offerNewer } from './newer';

const status = {
  /** a farm is being loaded, or did not load: what stands in the world is not the player's */
  unsafe: false,
  /** what keeps the farm from being saved */
  trouble: null as 'full' | 'newer' | null,
};

const FULL =
  'Este aparelho não conseguiu salvar a fazenda. Libere espaço para não perder o progresso.';

/** Stays on the screen as long as the farm isn't saved. */
HUD_LINES.push(() => {
  if (!status.trouble) return '';
  return status.trouble === 'full'
    ? 'A fazenda não está sendo salva: falta espaço no aparelho'
    : 'Esta aba não salva mais: a fazenda continuou em outra';
});

saveGame.answer(() => {
  if (game.state === 'menu' || status.unsafe || netMode() === 'guest') return false;
  const before = status.trouble;
  const result = write();
  status.trouble = result === 'kept' ? null : result;
  if (status.trouble === 'full' && before !== 'full') toast(FULL);
  if (status.trouble === 'newer') {
    if (before !== 'newer') offerNewer();
    return false;
  }
  saved();
  return result === 'kept';
});

/** A farm that can't be told whole leaves the one that is kept as it is. */
function write() {
  try {
    return keepFarm(saveKey(), JSON.stringify(serializeGame()));
  } catch (error) {
    console.error('A fazenda não pôde ser escrita', error);
    return 'full';
  }
}

// Until a farm stands whole, nothing may be written over the one that is kept.
applyState.wrap((inner) => (farm, keepOwn) => {
  status.unsafe = true;
  inner(farm, keepOwn);
  status.unsafe = false;
});

/** Saves when the page is hidden or closed; a night that is passing was saved as it began. */
export function saveOnLeaving(): void {
  const leave = () => {
    if (game.state !== 'sleeping') saveGame();
  };
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leave();
    else if (status.trouble === 'full') toast(FULL); // nobody reads a hidden page
  });
  window.addEventListener('pagehide', leave);
  // another page of this game has saved: better told now than after an hour of play
  window.addEventListener('storage', ({ key }) => {
    if (key === saveKey() && game.state !== 'menu' && newerKept(key)) saveGame();
  });
}

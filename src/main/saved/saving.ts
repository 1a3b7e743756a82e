import { game } from '../../engine/core/game';
import { netMode } from '../../farm/deed';
import { saveGame, toast } from '../../farm/page';
import { applyState, leftAt, saved, saveKey, serializeGame } from '../../farm/saved';
import { writeText } from '../../shell/device';

const status = {
  /** a farm is being loaded, or did not load: what stands in the world is not the player's */
  unsafe: false,
  /** the player knows that saving fails */
  told: false,
  /** when the page was hidden, in ms since the epoch */
  hiddenAt: null as number | null,
};

saveGame.answer(() => {
  if (game.state === 'menu' || status.unsafe || netMode() === 'guest') return false;
  const written = write();
  if (!written && !status.told) {
    toast(
      'Este aparelho não conseguiu salvar a fazenda. Libere espaço para não perder o progresso.',
    );
  }
  status.told = !written;
  saved();
  return written;
});

/** A farm that can't be told whole leaves the one that is kept as it is. */
function write(): boolean {
  try {
    return writeText(saveKey(), JSON.stringify(serializeGame()));
  } catch (error) {
    console.error('A fazenda não pôde ser escrita', error);
    return false;
  }
}

// Until a farm stands whole, nothing may be written over the one that is kept.
applyState.wrap((inner) => (farm, keepOwn) => {
  status.unsafe = true;
  inner(farm, keepOwn);
  status.unsafe = false;
});

leftAt.answer(() => (netMode() ? null : status.hiddenAt));

/** Saves when the page is hidden or closed; a night that is passing saves at its end. */
export function saveOnLeaving(): void {
  const leave = () => {
    if (game.state !== 'sleeping') saveGame();
  };
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) leave();
    status.hiddenAt = document.hidden ? Date.now() : null;
  });
  window.addEventListener('pagehide', leave);
}

import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { netMode, saveGame, toast } from '../../farm/hooks';
import { SAVE_KEY, writeText } from '../../shell/save-file';
import { applyState } from './load';
import { leftAt, serializeGame } from './write';

const kept = {
  /** a farm is being loaded, or did not load: what stands in the world is not the player's */
  unsafe: false,
  /** the player knows that saving fails */
  told: false,
  /** when the page was hidden, in ms since the epoch */
  hiddenAt: null as number | null,
};

/** Where the farm is kept: a shared one has a key of its own. */
export const saveKey = hook((): string => SAVE_KEY);

/** After each saving: copies in other places follow. */
export const saved = hook((): void => {});

saveGame.replace(() => {
  if (game.state === 'menu' || kept.unsafe || netMode() === 'guest') return false;
  const written = writeText(saveKey(), JSON.stringify(serializeGame()));
  if (!written && !kept.told) {
    kept.told = true;
    toast(
      'Este aparelho não conseguiu salvar a fazenda. Libere espaço para não perder o progresso.',
    );
  }
  if (written) kept.told = false;
  saved();
  return written;
});

// Until a farm stands whole, nothing may be written over the one that is kept.
applyState.wrap((inner) => (s) => {
  kept.unsafe = true;
  inner(s);
  kept.unsafe = false;
});

leftAt.replace(() => (netMode() ? null : kept.hiddenAt));

/** Saves when the page is hidden or closed. */
export function saveOnLeaving(): void {
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) saveGame();
    kept.hiddenAt = document.hidden ? Date.now() : null;
  });
  window.addEventListener('pagehide', () => saveGame());
}

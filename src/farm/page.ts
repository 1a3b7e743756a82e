import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { effectForActingPlayer } from '../engine/core/player-effects';

/** Shows a short message. It replaces the current one. */
export const toast = effectForActingPlayer('toast', (_text: string): void => {});

/** Closes the topmost panel. */
export const closePanels = hook((): void => {});

/** Closes all panels, the topmost first. */
export const closeAllPanels = hook((): void => {
  for (let i = 0; game.state === 'panel' && i < 9; i++) closePanels();
});

/**
 * Stops the player from moving and using things. Returns a function that lets the player go again; that function
 * returns false if the player has been moved elsewhere in the meantime.
 */
export const freezePlayer = hook((): (() => boolean) => () => true);

/** Saves the farm now. Returns false if that failed. */
export const saveGame = hook((): boolean => false);

/**
 * Runs `work`. If it saves the game, saving waits until `work` has finished, so that no half-finished change is saved.
 */
export function deferSaving(work: () => void): void {
  let isSaveRequested = false;
  const restoreSaving = saveGame.replace(() => {
    isSaveRequested = true;
    return true;
  });
  try {
    work();
  } finally {
    restoreSaving();
    if (isSaveRequested) saveGame();
  }
}

/**
 * Returns the number key that selects an item, as text to put after the item's name: " (3)" for the third slot of the
 * hotbar. Returns '' if the item isn't in the hotbar, or if the player uses a touch screen.
 */
export const keyOf = hook((_item: string): string => '');

/** True during the tutorial, while many other features are switched off. */
export const isTutorialOn = hook((): boolean => false);

import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { playerEffect } from '../engine/core/shown';

/** Shows a short message. It replaces the current one. */
export const toast = playerEffect('toast', (_text: string): void => {});

/** Closes the topmost panel. */
export const closePanels = hook((): void => {});

/** Closes all panels, the topmost first. */
export function closeAllPanels(): void {
  for (let n = 0; game.state === 'panel' && n < 9; n++) closePanels();
}

/**
 * Keeps the player from moving and using things. Returns a function that ends this. It returns false if the
 * player has been moved elsewhere meanwhile.
 */
export const holdPlayer = hook((): (() => boolean) => () => true);

/** Saves the farm now. Returns false if that failed. */
export const saveGame = hook((): boolean => false);

/** Runs `work` and postpones saving until it is done, so that no half-finished change is saved. */
export function deferSaving(work: () => void): void {
  let isSaveRequested = false;
  const end = saveGame.replace(() => {
    isSaveRequested = true;
    return true;
  });
  try {
    work();
  } finally {
    end();
    if (isSaveRequested) saveGame();
  }
}

/** Returns " (3)" if the item is in the third slot of the hotbar, or '' if it isn't there. */
export const keyOf = hook((_item: string): string => '');

/** True during the tutorial, when many other things must wait. */
export const tutorialOn = hook((): boolean => false);

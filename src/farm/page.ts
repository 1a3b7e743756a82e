import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { shown } from '../engine/core/shown';

/** A short message; a new one replaces the one showing. */
export const toast = shown('toast', (_text: string): void => {});

/** Closes the topmost window. */
export const closePanels = hook((): void => {});

/** Closes whatever lies over the world, from the topmost down. */
export function closeAll(): void {
  for (let n = 0; game.state === 'panel' && n < 9; n++) closePanels();
}

/**
 * Keeps the player where he is, with nothing in reach, until what it returns is called; that is false
 * when he has been taken elsewhere meanwhile.
 */
export const holdPlayer = hook((): (() => boolean) => () => true);

/** Writes the farm now; false when it could not be written. */
export const saveGame = hook((): boolean => false);

/** Does what belongs together: a saving on the way waits for its end, so that half of it is never kept. */
export function inOnePiece(work: () => void): void {
  let asked = false;
  const end = saveGame.replace(() => {
    asked = true;
    return true;
  });
  try {
    work();
  } finally {
    end();
    if (asked) saveGame();
  }
}

/** " (3)" when the item lies on the third place of the hotbar, else nothing. */
export const keyOf = hook((_item: string): string => '');

/** A newcomer is being led through the first steps: much else holds back. */
export const tutorialOn = hook((): boolean => false);

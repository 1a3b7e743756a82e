import { hook } from '../engine/core/hook';
import { shown } from '../engine/core/shown';

/** A short message; a new one replaces the one showing. */
export const toast = shown('toast', (_text: string): void => {});

/** Closes the topmost window. */
export const closePanels = hook((): void => {});

/** Writes the farm now; false when it could not be written. */
export const saveGame = hook((): boolean => false);

/** " (3)" when the item lies on the third place of the hotbar, else nothing. */
export const keyOf = hook((_item: string): string => '');

/** A newcomer is being led through the first steps: much else holds back. */
export const tutorialOn = hook((): boolean => false);

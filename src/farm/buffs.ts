import { hook } from '../engine/core/hook';

export type BuffKey = 'forca' | 'trabalho' | 'rapido' | 'vida' | 'protecao';

export interface DishBuff {
  name: string;
  /** what it changes, in a few words */
  does: string;
  seconds: number;
}

export const buffOn = hook((_buff: BuffKey): boolean => false);

/** The effect that eating an item gives, if any. */
export const dishBuff = hook((_item: string): DishBuff | null => null);

export const giveBuff = hook((_item: string): void => {});

/** Ends all effects; true when there was one. */
export const clearBuffs = hook((): boolean => false);

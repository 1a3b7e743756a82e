import { CROP_KEYS, type CropKey } from '../engine/world/crop-kinds';

/** Every item and how many a new game holds. A room that adds an item adds its key here. */
export const INV0: Record<string, number> = {};
for (const k of [
  ...CROP_KEYS,
  ...['ovo', 'leite', 'fuba', 'bolo', 'queijo', 'torta', 'pamonha', 'curau', 'cuscuz'],
  ...['paoqueijo', 'doce', 'geleia', 'cafezinho', 'carne', 'pedra', 'gosma', 'couro', 'adubo'],
]) {
  INV0[k] = 0;
}

export const SEEDS0: Record<CropKey, number> = {
  cenoura: 6,
  milho: 2,
  abobora: 0,
  morango: 0,
  tomate: 0,
  girassol: 0,
  mandioca: 0,
  cafe: 0,
};

/** What one player carries: exchanged as a whole while the host acts for a guest. */
export interface Bag {
  inv: Record<string, number>;
  seeds: Record<CropKey, number>;
  /** counted apart from the inventory, though it is the item "madeira" elsewhere */
  wood: number;
  /** animal feed; one fills one trough */
  racao: number;
  /** uses left in the watering can */
  water: number;
  swordLvl: number;
}

export const newBag = (): Bag => ({
  inv: { ...INV0 },
  seeds: { ...SEEDS0 },
  wood: 0,
  racao: 3,
  water: 10,
  swordLvl: 1,
});

export const bag = newBag();

/** How many the player holds of a material. */
export const have = (k: string) => (k === 'madeira' ? bag.wood : (bag.inv[k] ?? 0));

export function give(k: string, n: number): void {
  if (k === 'madeira') bag.wood += n;
  else bag.inv[k] = (bag.inv[k] ?? 0) + n;
}

/** Takes n away; callers look with `have` first. */
export const take = (k: string, n: number) => give(k, -n);

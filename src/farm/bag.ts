import { game } from '../engine/core/game';
import { counts, layOver, whole } from '../engine/core/outside';
import { fieldSection, section } from '../engine/core/section';
import { CROP_KEYS, type CropKey, isCrop } from '../engine/world/crop-kinds';
import { PRODUCTS } from './products';

/** Every item of the inventory, and how many a new game holds. Other rooms add theirs with `addItem`. */
export const INV0: Record<string, number> = {};
for (const k of [...CROP_KEYS, ...Object.keys(PRODUCTS)]) INV0[k] = 0;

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

/** The crop whose seeds an item is, if it is one: "sem_milho". */
export function seedOf(k: string | null): CropKey | null {
  const crop = k?.startsWith('sem_') ? k.slice(4) : '';
  return isCrop(crop) ? crop : null;
}

/** How many of an item the player holds, wherever it is counted. */
export function have(k: string): number {
  if (k === 'madeira') return bag.wood;
  if (k === 'racao') return bag.racao;
  const crop = seedOf(k);
  return crop ? bag.seeds[crop] : (bag.inv[k] ?? 0);
}

export function give(k: string, n: number): void {
  const crop = seedOf(k);
  if (k === 'madeira') bag.wood += n;
  else if (k === 'racao') bag.racao += n;
  else if (crop) bag.seeds[crop] += n;
  else bag.inv[k] = (bag.inv[k] ?? 0) + n;
}

/** Takes n away; callers look with `have` first. */
export const take = (k: string, n: number) => give(k, -n);

// --- in the saved game ---

/** The saved counts over those of a new game, so that an item that came later has its own. */
const countsSection = (field: 'inv' | 'seeds', first: Record<string, number>) =>
  section({
    read: counts,
    write: () => ({ ...bag[field] }),
    load: (saved) => {
      const fresh = { ...first };
      layOver(fresh, saved);
      Object.assign(bag, { [field]: fresh });
    },
    own: true,
  });

export const invSection = countsSection('inv', INV0);
export const seedsSection = countsSection('seeds', SEEDS0);
export const woodSection = fieldSection(bag, 'wood', whole(), 0, true);
export const feedSection = fieldSection(bag, 'racao', whole(), 3, true);
export const swordSection = fieldSection(bag, 'swordLvl', whole(1, 3), 1, true);

/** The watering can, which the well of the farm limits. */
export const waterSection = section({
  read: whole(),
  write: () => bag.water,
  load: (saved = game.waterMax) => {
    bag.water = Math.min(saved, game.waterMax);
  },
  own: true,
});

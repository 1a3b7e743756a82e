import { game } from '../../engine/core/game';
import { cropKeys, isCrop } from '../../engine/world/crop-kinds';
import { animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { bag, have } from '../../farm/bag';
import { tiles } from '../../farm/beds';
import { buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { RECIPES } from '../../farm/interior/recipes';
import { inSeason } from '../../farm/seasons';
import { profile } from '../../shell/profile/profile';
import { pondFishKeys } from '../fishing/fish';
import { hasRod } from '../fishing/rod';

/** True if a crop can be planted in this season or is growing on the farm. */
export function cropOnTheTable(item: string): boolean {
  if (!isCrop(item)) return false;
  if (inSeason(item)) return true;
  for (const { crop } of tiles.values()) if (crop?.type === item) return true;
  return false;
}

/** First day on which the market asks for these dishes. */
const FIRST_ORDER_DAYS: Record<string, number> = { fuba: 2, bolo: 3 };

/** Fish that any player with a rod can catch. */
const COMMON_FISH = ['lambari', 'tilapia'];

/**
 * Returns the items that the farm can produce now: orders ask for nothing else. With `withMaterials`, they include
 * wood, stone, leather and straw.
 */
export function marketUnlocked(withMaterials = false): string[] {
  const producible = new Set<string>();
  for (const item of cropKeys()) {
    const isTooEarly = item === 'abobora' && game.day < 3 && !bag.seeds.abobora && !have(item);
    if (cropOnTheTable(item) && !isTooEarly) producible.add(item);
  }
  for (const { type } of animals) producible.add(animalOf(type).product);
  for (const { type } of buildings) {
    const { producibleItem } = BUILDS[type] ?? {};
    if (producibleItem) producible.add(producibleItem);
  }
  const fish = pondFishKeys().filter(
    (item) => have(item) > 0 || (hasRod() && COMMON_FISH.includes(item)),
  );
  for (const item of fish) producible.add(item);
  if (fish.length) producible.add('peixe'); // 'peixe' stands for any fish in the recipes below
  for (let pass = 0; pass < 2; pass++) {
    for (const [dish, { ingredients }] of Object.entries(RECIPES)) {
      const isLateEnough = game.day >= (FIRST_ORDER_DAYS[dish] ?? 0);
      if (isLateEnough && Object.keys(ingredients).every((item) => producible.has(item)))
        producible.add(dish);
    }
  }
  producible.delete('peixe');
  const { cervos, gosmas } = profile.stats;
  if (cervos) producible.add('carne');
  if (withMaterials) {
    for (const item of ['madeira', 'pedra']) producible.add(item);
    if (cervos) producible.add('couro');
    if (gosmas) producible.add('gosma');
  }
  return [...producible];
}

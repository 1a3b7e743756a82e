import { nowSeconds } from '../../engine/core/timers';
import { bag, have, take } from '../../farm/bag';
import { type BuffKey, buffs } from '../../farm/buffs';
import { dawn } from '../../farm/dawn';
import { keySchema, onGuestRequest } from '../../farm/deed';
import { healAmountOf, itemDefOf } from '../../farm/items';

// When a guest eats, the guest's own device adds the health and starts the food's effect. The host removes the food
// from the guest's backpack. It also remembers the effect, and applies it whenever it carries out that guest's actions.

/**
 * Food effects of one player. `until`: when the effect ends, in seconds since the page was opened. `dish`: the item
 * that the player ate.
 */
type FoodEffects = Map<BuffKey, { until: number; dish: string }>;

/** Food effects of each guest. The key is the guest's `inv` object, which stays the same while its contents change. */
let foodEffects = new WeakMap<object, FoodEffects>();

// all players' food effects end with the night
dawn.after(() => {
  foodEffects = new WeakMap();
});

onGuestRequest('eat', { k: keySchema }, ({ k: item }) => {
  if (!healAmountOf(item) || have(item) < 1) return;
  take(item, 1);
  const { buff } = itemDefOf(item) ?? {};
  if (!buff) return;
  const effects: FoodEffects = foodEffects.get(bag.inv) ?? new Map();
  effects.set(buff[0], { until: nowSeconds() + buff[1], dish: item });
  foodEffects.set(bag.inv, effects);
});

/**
 * Replaces the host's own food effects with those of the guest whose backpack is in use. Returns a function that
 * restores them.
 */
export function applyGuestFoodEffects(): () => void {
  const hostBuffs = [...buffs];
  buffs.clear();
  for (const [buffKey, { until, dish }] of foodEffects.get(bag.inv) ?? []) {
    if (until > nowSeconds()) buffs.set(buffKey, { timeLeft: until - nowSeconds(), dish });
  }
  return () => {
    buffs.clear();
    for (const [buffKey, buff] of hostBuffs) buffs.set(buffKey, buff);
  };
}

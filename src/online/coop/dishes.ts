import { now } from '../../engine/core/later';
import { bag, have, take } from '../../farm/bag';
import { type BuffKey, buffs } from '../../farm/buffs';
import { asHost, key } from '../../farm/deed';
import { healOf, itemOf } from '../../farm/items';

// When a guest eats, the guest's own device adds the health and shows the effect. The host removes the food from the
// guest's backpack, and applies the effect to everything that it does on the guest's behalf.

/** Food effects of one player. `until`: when the effect ends, in seconds since the page was opened. */
type Eaten = Map<BuffKey, { until: number; dish: string }>;

/** Food effects of each guest. The key is the guest's `inv` object, which stays the same while its contents change. */
const eaten = new WeakMap<object, Eaten>();

asHost('eat', { k: key }, ({ k }) => {
  if (!healOf(k) || have(k) < 1) return;
  take(k, 1);
  const { buff } = itemOf(k) ?? {};
  if (!buff) return;
  const his: Eaten = eaten.get(bag.inv) ?? new Map();
  his.set(buff[0], { until: now() + buff[1], dish: k });
  eaten.set(bag.inv, his);
});

/**
 * Replaces the host's own food effects with those of the guest whose backpack is in use. Returns a function that
 * restores them.
 */
export function dishesOfGuest(): () => void {
  const mine = [...buffs];
  buffs.clear();
  for (const [id, { until, dish }] of eaten.get(bag.inv) ?? []) {
    if (until > now()) buffs.set(id, { t: until - now(), dish });
  }
  return () => {
    buffs.clear();
    for (const [id, buff] of mine) buffs.set(id, buff);
  };
}

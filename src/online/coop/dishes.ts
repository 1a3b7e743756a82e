import { now } from '../../engine/core/later';
import { bag, have, take } from '../../farm/bag';
import { type BuffKey, buffs } from '../../farm/buffs';
import { asHost, key } from '../../farm/deed';
import { healOf, itemOf } from '../../farm/items';

// Who eats gets the health and the effect on his own device. The host takes the food from his goods,
// and lets the effect count in what he does for him.

/** What a player has eaten: its effect, until when, and the dish. */
type Eaten = Map<BuffKey, { until: number; dish: string }>;

/** By the list of what a player carries, which stays the same while his goods change. */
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

/** Puts the effects of what the present owner of the backpack ate in place of this player's; returns what ends that. */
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

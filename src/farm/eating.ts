import './sounds';
import { runLater } from '../engine/core/later';
import { fmtTime } from '../engine/core/texts';
import { sfx } from '../engine/sound/sfx';
import { have, take } from './bag';
import { dishBuff, giveBuff } from './buffs';
import { coopSend } from './deed';
import { allItems, healOf, itemName } from './items';
import { toast } from './page';
import { player } from './player';

/** Eats one of a food. Returns false if the player has none or doesn't need it. */
export function eatFood(item: string): boolean {
  const heal = healOf(item);
  if (!heal || have(item) < 1) return false;
  const buff = dishBuff(item);
  const missing = player.maxHp - player.hp;
  // the health bar doesn't show less than half a point
  if (missing < 0.5 && !buff) {
    toast('Sua vida já está cheia.');
    return false;
  }
  take(item, 1);
  coopSend({ a: 'eat', k: item }); // the host keeps the guest's backpack, the guest's device the health

  const before = player.hp;
  if (buff) giveBuff(item);
  player.hp = Math.min(player.maxHp, player.hp + heal);
  sfx.eat();
  runLater(0.18, () => sfx.pickup());

  const healed = Math.round(player.hp - before);
  const gains: string[] = [];
  if (healed > 0) gains.push(`+${healed} de vida`);
  if (buff) gains.push(`${buff.name.toLowerCase()} por ${fmtTime(buff.seconds)}`);
  toast(`Você comeu ${itemName(item).toLowerCase()}: ${gains.join(' e ')}`);
  return true;
}

/**
 * Returns the food to eat now: the one that heals most without waste, or the one that heals least if all
 * heal too much. Null if the player has no food.
 */
export function bestFood(): string | null {
  const missing = player.maxHp - player.hp;
  const foods = allItems()
    .filter((item) => healOf(item) && have(item) > 0)
    .sort((a, b) => healOf(b) - healOf(a));
  const leastHeal = Math.min(...foods.map(healOf));
  return foods.find((item) => healOf(item) <= Math.max(missing, leastHeal)) ?? null;
}

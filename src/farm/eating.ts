import './sounds';
import { later } from '../engine/core/later';
import { fmtTime } from '../engine/core/texts';
import { sfx } from '../engine/sound/sfx';
import { have, take } from './bag';
import { dishBuff, giveBuff } from './buffs';
import { coopSend } from './deed';
import { allItems, healOf, itemName } from './items';
import { toast } from './page';
import { player } from './player';

/** Eats one of a food; false when he has none or isn't hungry. */
export function eatFood(k: string): boolean {
  const heal = healOf(k);
  if (!heal || have(k) < 1) return false;
  const buff = dishBuff(k);
  const missing = player.maxHp - player.hp;
  // less than half a point doesn't show
  if (missing < 0.5 && !buff) {
    toast('Sua vida já está cheia.');
    return false;
  }
  take(k, 1);
  coopSend({ a: 'eat', k }); // the host keeps the backpack; health is the eater's own

  const before = player.hp;
  if (buff) giveBuff(k);
  player.hp = Math.min(player.maxHp, player.hp + heal);
  sfx.eat();
  later(0.18, () => sfx.pickup());

  const healed = Math.round(player.hp - before);
  const gains: string[] = [];
  if (healed > 0) gains.push(`+${healed} de vida`);
  if (buff) gains.push(`${buff.name.toLowerCase()} por ${fmtTime(buff.seconds)}`);
  toast(`Você comeu ${itemName(k).toLowerCase()}: ${gains.join(' e ')}`);
  return true;
}

/**
 * What he should eat now: the food that heals most without waste, else the smallest, and of equal ones
 * the first; none without food.
 */
export function bestFood(): string | null {
  const missing = player.maxHp - player.hp;
  const foods = allItems()
    .filter((k) => healOf(k) && have(k) > 0)
    .sort((a, b) => healOf(b) - healOf(a));
  const least = Math.min(...foods.map(healOf));
  return foods.find((k) => healOf(k) <= Math.max(missing, least)) ?? null;
}

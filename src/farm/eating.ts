import './sounds';
import { fmtTime } from '../engine/core/texts';
import { runLater } from '../engine/core/timers';
import { sfx } from '../engine/sound/sfx';
import { have, take } from './bag';
import { describeDishBuff, giveBuff, isBuffNew } from './buffs';
import { coopSend } from './deed';
import { allItems, healAmountOf, itemName } from './items';
import { toast } from './page';
import { player } from './player';

/**
 * Makes the player eat a food item. Returns false if they have none, or if their health is full and the food gives no
 * buff.
 */
export function eatFood(item: string): boolean {
  const healAmount = healAmountOf(item);
  if (!healAmount || have(item) < 1) return false;
  const buff = describeDishBuff(item);
  const missingHealth = player.maxHp - player.hp;
  // the health bar doesn't show less than half a point
  if (missingHealth < 0.5 && !buff) {
    toast('Sua vida já está cheia.');
    return false;
  }
  if (missingHealth < 0.5 && isBuffNew(item)) return false; // a double press would waste a dish
  take(item, 1);
  coopSend({ a: 'eat', k: item }); // the host removes the item from the guest's backpack, too

  const previousHealth = player.hp;
  if (buff) giveBuff(item);
  player.hp = Math.min(player.maxHp, player.hp + healAmount);
  sfx.eat();
  runLater(0.18, () => sfx.pickup());

  const gainedHealth = Math.round(player.hp - previousHealth);
  const gainTexts: string[] = [];
  if (gainedHealth > 0) gainTexts.push(`+${gainedHealth} de vida`);
  if (buff) gainTexts.push(`${buff.name.toLowerCase()} por ${fmtTime(buff.seconds)}`);
  toast(`Você comeu ${itemName(item).toLowerCase()}: ${gainTexts.join(' e ')}`);
  return true;
}

/**
 * Returns the best food to eat now: the one that restores most health without waste, or the one that restores least if
 * all restore too much. Returns null if the player has no food.
 */
export function bestFood(): string | null {
  const missingHealth = player.maxHp - player.hp;
  const foods = allItems()
    .filter((item) => healAmountOf(item) && have(item) > 0)
    .sort((a, b) => healAmountOf(b) - healAmountOf(a));
  const smallestHealAmount = Math.min(...foods.map(healAmountOf));
  return (
    foods.find((item) => healAmountOf(item) <= Math.max(missingHealth, smallestHealAmount)) ?? null
  );
}

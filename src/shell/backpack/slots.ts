import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { listSkippingInvalid, text } from '../../engine/core/schemas';
import { section } from '../../engine/core/section';
import { fmtN } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { bag, have } from '../../farm/bag';
import { allItems, backpackTabOf } from '../../farm/items';
import { toast } from '../../farm/page';
import { player } from '../../farm/player';
import { buildHotbar, canBar, hotbar, isBarTool, slotName, slotOf } from '../hotbar';

/** Minimum number of slots in the backpack. It grows by whole rows, so it is never full. */
export const BAG_CAP = 32;
const SLOTS_PER_ROW = 8;

/** Item key in each slot of the backpack; '' if the slot is empty. */
export const bagOrder: string[] = [];

/** Loads a saved order. `syncBag` corrects its errors before the next drawing. */
export const setBagOrder = (saved: readonly string[]) =>
  void bagOrder.splice(0, bagOrder.length, ...saved);

const isTool = (item: string) => backpackTabOf(item) === 'ferramentas';

/**
 * True if the player has the item. Every tool counts as owned, except the fishing rod, which must be bought first: its
 * module wraps this hook.
 */
export const owns = hook((item: string): boolean => isTool(item) || have(item) > 0);

/** True if the item is shown in the backpack's own slots, not on the hotbar. */
export const isInBackpackSlot = (item: string) => owns(item) && slotOf(item) < 0;

/** Returns the text in the corner of an item's slot: its amount, its level or the water that is left. */
export function cellBadge(item: string): string {
  if (item === 'regador') return `${bag.water}/${game.wateringCanCapacity}`;
  if (item === 'espada') return `Nv ${bag.swordLvl}`;
  return isTool(item) ? '' : `x${fmtN(have(item))}`;
}

/**
 * Updates `bagOrder` to the items that the player has outside the hotbar. Also removes duplicates, and adds empty slots
 * where needed.
 */
export function syncBag(): void {
  const items = allItems();
  const itemsWithSlot = new Set<string>();
  bagOrder.forEach((item, i) => {
    if (items.includes(item) && isInBackpackSlot(item) && !itemsWithSlot.has(item))
      itemsWithSlot.add(item);
    else bagOrder[i] = '';
  });
  for (const item of items) {
    if (itemsWithSlot.has(item) || !isInBackpackSlot(item)) continue;
    const freeSlot = bagOrder.indexOf('');
    bagOrder[freeSlot < 0 ? bagOrder.length : freeSlot] = item;
  }
  while (bagOrder.at(-1) === '') bagOrder.pop();
  while (!bagOrder.includes('') || bagOrder.length < BAG_CAP || bagOrder.length % SLOTS_PER_ROW) {
    bagOrder.push('');
  }
}

const redrawHotbar = () => {
  buildHotbar();
  sfx.plant();
};

/** Lets the player hold `item` if it takes the hotbar slot of the tool in their hand. */
function equipReplacement(item: string, replacedItem: string | null) {
  if (player.tool === replacedItem && isBarTool(item)) player.tool = item;
}

/** Puts an item into a hotbar slot. The item that was there takes the slot that the new one leaves. */
export function barPut(item: string, targetSlot: number): void {
  if (!canBar(item)) {
    toast(`${slotName(item)} não dá para usar na mão.`);
    return;
  }
  const oldBarSlot = slotOf(item);
  if (oldBarSlot === targetSlot || !(targetSlot in hotbar)) return;
  const replacedItem = hotbar[targetSlot] ?? null;
  if (oldBarSlot >= 0) hotbar[oldBarSlot] = replacedItem;
  else {
    const bagSlot = bagOrder.indexOf(item);
    if (bagSlot >= 0) bagOrder[bagSlot] = replacedItem ?? '';
    equipReplacement(item, replacedItem);
  }
  hotbar[targetSlot] = item;
  redrawHotbar();
}

/**
 * Moves an item from the hotbar into slot `targetSlot` of the backpack, or into the first free one. If that slot
 * contains an item that fits on the hotbar, the two are swapped.
 */
export function barToBag(barSlot: number, targetSlot = -1): void {
  const item = hotbar[barSlot];
  if (!item) return;
  const targetItem = bagOrder[targetSlot] ?? '';
  const isSwap = canBar(targetItem);
  hotbar[barSlot] = isSwap ? targetItem : null;
  if (isSwap) equipReplacement(targetItem, item);
  if (targetSlot in bagOrder && (isSwap || !targetItem)) bagOrder[targetSlot] = item;
  redrawHotbar();
}

export function swapBarSlots(i: number, j: number): void {
  [hotbar[i], hotbar[j]] = [hotbar[j] ?? null, hotbar[i] ?? null];
  redrawHotbar();
}

export function swapBagSlots(i: number, j: number): void {
  [bagOrder[i], bagOrder[j]] = [bagOrder[j] ?? '', bagOrder[i] ?? ''];
  sfx.plant();
}

/** Sorts the backpack by category, and each category in the order of its list. */
export function bagSort(): void {
  const rankByItem = new Map(allItems().map((item, i) => [item, i]));
  const rankOfUnlisted = rankByItem.size;
  const items = bagOrder.filter(Boolean);
  items.sort(
    (a, b) => (rankByItem.get(a) ?? rankOfUnlisted) - (rankByItem.get(b) ?? rankOfUnlisted),
  );
  while (items.length < BAG_CAP) items.push('');
  bagOrder.splice(0, bagOrder.length, ...items);
  sfx.plant();
  toast('Mochila organizada.');
}

export const bagOrderSection = section({
  read: listSkippingInvalid(text(40)),
  write: () => [...bagOrder],
  load: (saved = []) => setBagOrder(saved),
  own: true,
});

import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { bag, newBag } from '../../farm/bag';
import { allGoods, allItems } from '../../farm/items';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { passKeyToListeners } from '../controls/keys';
import { hotbar, loadHotbar } from '../hotbar';
import { openBag } from './backpack';
import { bagView } from './detail';
import { BAG_CAP, bagOrder, bagSort, barPut, barToBag, setBagOrder, syncBag } from './slots';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

const placedItems = () => bagOrder.filter(Boolean);

const startScreen = $('menu');
if (startScreen) startScreen.hidden = true;

beforeEach(() => {
  closePanels();
  messages.length = 0;
  Object.assign(bag, newBag(), { racao: 0 });
  setFields(bagView, { category: 'tudo', selectedItem: '', itemToPlace: '', slotToMove: -1 });
  setFields(game, { state: 'playing', day: 1 });
  player.hp = 100;
  loadHotbar();
  setBagOrder([]);
});

test('errors in a saved order are corrected', () => {
  setFields(bag.inv, { pedra: 2, ovo: 1 });
  bag.wood = 5;
  setBagOrder(['pedra', 'pedra', 'constructor', 'machado', 'milho', '', 'ovo']);
  syncBag();
  expect(bagOrder.slice(0, 8)).toEqual(['pedra', 'madeira', '', '', '', '', 'ovo', '']);
  expect(bagOrder).toHaveLength(BAG_CAP);
});

test('the backpack grows if there are more items than slots', () => {
  for (const item of allGoods()) bag.inv[item] = 1;
  for (const item of Object.keys(bag.seeds)) bag.seeds[item as 'milho'] = 1;
  hotbar.fill(null);
  syncBag();
  expect(placedItems()).toHaveLength(allItems().length - 2);
  syncBag();
  expect(new Set(placedItems()).size).toBe(allItems().length - 2);
});

test('moving items between backpack and hotbar neither loses nor duplicates any', () => {
  setFields(bag.inv, { pedra: 2, torta: 1 });
  setBagOrder(['pedra', '', 'torta']);
  barPut('torta', 0);
  syncBag();
  expect([hotbar[0], bagOrder.slice(0, 3)]).toEqual(['torta', ['pedra', '', 'enxada']]);
  barPut('torta', 3);
  expect([hotbar[0], hotbar[3]]).toEqual(['picareta', 'torta']);
  // stone can't be on the hotbar, so the two aren't swapped: the pie goes to a free slot
  barToBag(3, 0);
  syncBag();
  expect([hotbar[3], bagOrder.slice(0, 3)]).toEqual([null, ['pedra', 'torta', 'enxada']]);
  barToBag(0, 2);
  expect([hotbar[0], bagOrder[2]]).toEqual(['enxada', 'picareta']);
  barPut('pedra', 1);
  expect(messages).toEqual(['Pedra não dá para usar na mão.']);
});

test('a tool that replaces the held one on the hotbar is in the player’s hand', () => {
  player.tool = 'sem_cenoura';
  setBagOrder(['sem_morango']);
  barPut('sem_morango', 4);
  expect(player.tool).toBe('sem_morango');
  barToBag(4, 0);
  expect(player.tool).toBe('sem_cenoura');
});

test('sorting groups the items by category', () => {
  setFields(bag.inv, { pedra: 1, torta: 1, ovo: 1, cenoura: 1 });
  hotbar[0] = null;
  setBagOrder(['pedra', '', 'torta', 'enxada', 'ovo', 'cenoura']);
  bagSort();
  expect(placedItems()).toEqual(['enxada', 'cenoura', 'ovo', 'torta', 'pedra']);
  expect(bagOrder).toHaveLength(BAG_CAP);
});

const findSlot = (dataAttribute: string) =>
  document.querySelector(`#bag [data-${dataAttribute}]`) as HTMLElement;

test('items are dragged, tapped and moved', async () => {
  setFields(bag.inv, { cenoura: 3, pedra: 1 });
  openBag();
  await userEvent.dragAndDrop(findSlot('slot="0"'), findSlot('bar="6"'));
  expect([hotbar[6], bagOrder[0], bagView.selectedItem]).toEqual(['cenoura', 'espada', 'cenoura']);
  await userEvent.dragAndDrop(findSlot('slot="1"'), findSlot('slot="9"'));
  expect([bagOrder[1], bagOrder[9]]).toEqual(['', 'pedra']);
  expect(document.querySelector('.ghost')).toBeNull();

  await userEvent.click(findSlot('slot="0"'));
  await userEvent.click(findSlot('bar="0"'));
  expect([hotbar[0], bagOrder[0]]).toEqual(['espada', 'enxada']);

  await userEvent.click(findSlot('slot="9"'));
  document.querySelector<HTMLElement>('.bag-tools button')?.click();
  await userEvent.click(findSlot('slot="0"'));
  expect([bagOrder[0], bagOrder[9], bagView.slotToMove]).toEqual(['pedra', 'enxada', -1]);
  expect(game.state).toBe('panel');
});

test('Tab opens and closes the backpack once for each press', () => {
  const pressTab = (repeat = false) =>
    passKeyToListeners(new KeyboardEvent('keydown', { key: 'Tab', repeat, cancelable: true }));
  pressTab();
  pressTab(true);
  expect($('bag')?.hidden).toBe(false);
  pressTab();
  expect([$('bag')?.hidden, game.state]).toEqual([true, 'playing']);
});

import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { bag, newBag } from '../../farm/bag';
import { allGoods, allItems } from '../../farm/items';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { pressKey } from '../controls/keys';
import { hotbar, loadHotbar } from '../hotbar';
import { openBag } from './backpack';
import { bagView } from './detail';
import { BAG_CAP, bagOrder, bagSort, barPut, barToBag, setBagOrder, syncBag } from './order';

const said: string[] = [];
toast.replace((text) => void said.push(text));

const items = () => bagOrder.filter(Boolean);

const menu = $('menu');
if (menu) menu.hidden = true;

beforeEach(() => {
  closePanels();
  said.length = 0;
  Object.assign(bag, newBag(), { racao: 0 });
  set(bagView, { cat: 'tudo', sel: '', pick: '', move: -1 });
  set(game, { state: 'playing', day: 1 });
  player.hp = 100;
  loadHotbar();
  setBagOrder([]);
});

test('a saved order is put right', () => {
  set(bag.inv, { pedra: 2, ovo: 1 });
  bag.wood = 5;
  setBagOrder(['pedra', 'pedra', 'constructor', 'machado', 'milho', '', 'ovo']);
  syncBag();
  expect(bagOrder.slice(0, 8)).toEqual(['pedra', 'madeira', '', '', '', '', 'ovo', '']);
  expect(bagOrder).toHaveLength(BAG_CAP);
});

test('what is too much still has a place', () => {
  for (const k of allGoods()) bag.inv[k] = 1;
  for (const k of Object.keys(bag.seeds)) bag.seeds[k as 'milho'] = 1;
  hotbar.fill(null);
  syncBag();
  expect(items()).toHaveLength(allItems().length - 2);
  syncBag();
  expect(new Set(items()).size).toBe(allItems().length - 2);
});

test('between backpack and hotbar nothing is lost or doubled', () => {
  set(bag.inv, { pedra: 2, torta: 1 });
  setBagOrder(['pedra', '', 'torta']);
  barPut('torta', 0);
  syncBag();
  expect([hotbar[0], bagOrder.slice(0, 3)]).toEqual(['torta', ['pedra', '', 'enxada']]);
  barPut('torta', 3);
  expect([hotbar[0], hotbar[3]]).toEqual(['picareta', 'torta']);
  // stone has no place on the hotbar: the item goes where there is room
  barToBag(3, 0);
  syncBag();
  expect([hotbar[3], bagOrder.slice(0, 3)]).toEqual([null, ['pedra', 'torta', 'enxada']]);
  barToBag(0, 2);
  expect([hotbar[0], bagOrder[2]]).toEqual(['enxada', 'picareta']);
  barPut('pedra', 1);
  expect(said).toEqual(['Pedra não dá para usar na mão.']);
});

test('laid in the place of what he holds, it is in his hand', () => {
  player.tool = 'sem_cenoura';
  setBagOrder(['sem_morango']);
  barPut('sem_morango', 4);
  expect(player.tool).toBe('sem_morango');
  barToBag(4, 0);
  expect(player.tool).toBe('sem_cenoura');
});

test('putting in order goes by category', () => {
  set(bag.inv, { pedra: 1, torta: 1, ovo: 1, cenoura: 1 });
  hotbar[0] = null;
  setBagOrder(['pedra', '', 'torta', 'enxada', 'ovo', 'cenoura']);
  bagSort();
  expect(items()).toEqual(['enxada', 'cenoura', 'ovo', 'torta', 'pedra']);
  expect(bagOrder).toHaveLength(BAG_CAP);
});

const place = (mark: string) => document.querySelector(`#bag [data-${mark}]`) as HTMLElement;

test('items are dragged, tapped and moved', async () => {
  set(bag.inv, { cenoura: 3, pedra: 1 });
  openBag();
  await userEvent.dragAndDrop(place('slot="0"'), place('bar="6"'));
  expect([hotbar[6], bagOrder[0], bagView.sel]).toEqual(['cenoura', 'espada', 'cenoura']);
  await userEvent.dragAndDrop(place('slot="1"'), place('slot="9"'));
  expect([bagOrder[1], bagOrder[9]]).toEqual(['', 'pedra']);
  expect(document.querySelector('.ghost')).toBeNull();

  await userEvent.click(place('slot="0"'));
  await userEvent.click(place('bar="0"'));
  expect([hotbar[0], bagOrder[0]]).toEqual(['espada', 'enxada']);

  await userEvent.click(place('slot="9"'));
  document.querySelector<HTMLElement>('.bag-tools button')?.click();
  await userEvent.click(place('slot="0"'));
  expect([bagOrder[0], bagOrder[9], bagView.move]).toEqual(['pedra', 'enxada', -1]);
  expect(game.state).toBe('panel');
});

test('Tab opens and closes, once for each press', () => {
  const tab = (repeat = false) =>
    pressKey(new KeyboardEvent('keydown', { key: 'Tab', repeat, cancelable: true }));
  tab();
  tab(true);
  expect($('bag')?.hidden).toBe(false);
  tab();
  expect([$('bag')?.hidden, game.state]).toEqual([true, 'playing']);
});

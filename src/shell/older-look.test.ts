import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { game } from '../engine/core/game';
import { $, view } from '../engine/core/page';
import { setFields } from '../engine/core/set';
import { bag } from '../farm/bag';
import { closePanels } from '../farm/page';
import { openShop } from '../farm/use';

localStorage.setItem('trv-hud2', '0'); // read once, when the modules below load
const { openBag } = await import('./backpack/backpack');
const { bagOrder } = await import('./backpack/slots');
const { hotbar } = await import('./hotbar');
await import('./market/market');

const find = (selector: string) => document.querySelector(selector) as HTMLElement;
const click = async (...selectors: string[]) => {
  for (const selector of selectors) await userEvent.click(find(selector));
};
const dragInBackpack = (from: string, to: string) =>
  userEvent.dragAndDrop(find(`.bag-layout ${from}`), find(`.bag-layout ${to}`));

test('in the older look, the player sells, buys and moves items', async () => {
  $('menu')?.remove();
  setFields(game, { state: 'playing', coins: 0, day: 1 });
  setFields(bag.inv, { cenoura: 5, pedra: 1 });
  openShop();
  await click('#shopChoose [data-shopmode=sell]', '[data-sell1=cenoura]');
  expect([game.coins, bag.inv.cenoura]).toEqual([15, 4]);
  await click('[data-sell=cenoura]');
  expect([game.coins, bag.inv.cenoura]).toEqual([75, 0]);

  const seedsBefore = bag.seeds.cenoura;
  const oneMore = '[data-step="buy:0"][data-d="1"]';
  await click('#shopTabs [data-shopmode=buy]', oneMore, oneMore, '[data-buy="0"]');
  expect([game.coins, bag.seeds.cenoura - seedsBefore]).toEqual([60, 3]);
  closePanels();

  openBag();
  await dragInBackpack(`[data-slot="${bagOrder.indexOf('pedra')}"]`, '[data-slot="9"]');
  await dragInBackpack('[data-bar="6"]', '[data-slot="12"]');
  expect([bagOrder[9], bagOrder[12], hotbar[6]]).toEqual(['pedra', 'espada', null]);
  closePanels();
});

test('in narrow windows of the older look, the slots of the backpack are large enough to press', async () => {
  await page.viewport(683, 630);
  setFields(view, { width: 683, height: 630 });
  openBag();
  expect(find('#bagGrid .slot').clientWidth).toBeGreaterThan(36);
});

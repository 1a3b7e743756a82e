import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { CROPS } from '../../engine/world/crop-kinds';
import { playerLevel } from '../../engine/world/land';
import { updateAct } from '../../farm/actions';
import { waitingAnimalCounts } from '../../farm/animals/homes';
import { bag, have, newBag } from '../../farm/bag';
import { createTilledBed, updateCrops } from '../../farm/beds';
import { coopSend, type GuestRequest, multiplayerRole, runGuestRequest } from '../../farm/deed';
import { useOnTile } from '../../farm/field-work';
import { itemsInBackpackTab } from '../../farm/items';
import { closePanels, toast } from '../../farm/page';
import { player } from '../../farm/player';
import { openShop } from '../../farm/use';
import { pager, turnPage } from '../pages';
import './market';
import { BUY } from './goods';
import {
  buyShown,
  RESERVED_AMOUNT_GETTERS,
  sellAllTotal,
  shopBuy,
  shopSell,
  shopSell1,
  shopSellAll,
  shopSellN,
} from './trade';
import '../profile/profile';

const messages: string[] = [];
toast.replace((text) => void messages.push(text));

const rowIndex = (icon: string) => BUY.findIndex((r) => r.icon === icon);
const clickElement = (selector: string) => $('shop')?.querySelector<HTMLElement>(selector)?.click();

beforeEach(() => {
  messages.length = 0;
  setFields(bag, newBag());
  setFields(waitingAnimalCounts, { galinha: 0, vaca: 0 });
  setFields(game, { state: 'playing', coins: 1000, day: 1, maxBeds: 6 });
});

test('the market’s rows keep their order, since other modules know them by index', () => {
  expect(BUY.map((r) => r.icon).slice(8)).toEqual([
    'racao',
    'galinha',
    'vaca',
    'espada',
    'vara',
    'gosma',
    'canteiro',
    'codorna',
    'pato',
    'porco',
    'ovelha',
  ]);
});

test('a new crop needs only its row to be bought, sown, harvested, stored and sold', () => {
  const crop = 'batata';
  CROPS[crop] = {
    name: 'Batata',
    grow: 90,
    sell: 18,
    seedPrice: 6,
    color: '#c9a26a',
    seasons: [0, 1, 2, 3],
  };
  onTestFinished(() => {
    delete CROPS[crop];
    BUY.pop();
  });
  setFields(bag, newBag());
  shopBuy({ k: `sem_${crop}`, n: 2 });
  player.tool = `sem_${crop}`;
  createTilledBed(1, 1, { isWatered: true });
  for (const seconds of [200, 0]) {
    useOnTile({ i: 1, j: 1 });
    updateAct(9);
    updateCrops(seconds);
  }
  expect([have(`sem_${crop}`), have(crop), itemsInBackpackTab('colheita').includes(crop)]).toEqual([
    1,
    1,
    true,
  ]);
  shopSell({ k: crop });
  expect([have(crop), game.coins]).toEqual([0, 1000 - 12 + 18]);
});

test('seeds that are out of season are neither shown nor sold', () => {
  const shownIcons = () => BUY.filter(buyShown).map((r) => r.icon);
  expect(shownIcons()).toEqual([
    'sem_cenoura',
    'sem_milho',
    'sem_morango',
    'racao',
    'galinha',
    'vaca',
    'espada',
    'vara',
    'gosma',
    'canteiro',
    'codorna',
    'pato',
    'porco',
    'ovelha',
  ]);
  const seedsBefore = { ...bag.seeds };
  shopBuy({ k: 'sem_abobora', n: 1 });
  expect([game.coins, bag.seeds]).toEqual([1000, seedsBefore]);
});

test('only whole amounts that the player can pay for are bought', () => {
  shopBuy({ k: 'sem_cenoura', n: 3 });
  shopBuy({ k: 'canteiro', n: 2 });
  expect([game.coins, bag.seeds.cenoura, game.maxBeds]).toEqual([955, 9, 7]);
  for (const n of [0, -1, 0.001, 1.5, 100, Number.NaN, Infinity, '2', null]) {
    runGuestRequest({ a: 'buy', k: 'sem_cenoura', n });
  }
  for (const k of [0, 'length', 'constructor', null]) runGuestRequest({ a: 'buy', k, n: 1 });
  game.coins = 9;
  shopBuy({ k: 'sem_cenoura', n: 2 });
  expect([game.coins, bag.seeds.cenoura]).toEqual([9, 9]);
});

test('only goods that the player has and that have a price are sold', () => {
  setFields(bag.inv, { cenoura: 10, ovo: 2, adubo: 5 });
  shopSell1({ k: 'cenoura' });
  shopSellN({ k: 'cenoura', n: 3.9 });
  shopSell({ k: 'ovo' });
  expect([game.coins, bag.inv.cenoura, bag.inv.ovo]).toEqual([1000 + 4 * 15 + 2 * 12, 6, 0]);

  const bagBefore = structuredClone(bag);
  for (const k of ['adubo', 'ovo', 'constructor', '__proto__', 'madeira', 'nada']) {
    shopSell({ k });
    shopSell1({ k });
    shopSellN({ k, n: 2 });
  }
  for (const n of [0, -3, Number.NaN]) shopSellN({ k: 'cenoura', n });
  expect([bag, game.coins]).toEqual([bagBefore, 1084]);
});

test('selling all food keeps what orders need', () => {
  setFields(bag.inv, { cenoura: 10, pedra: 4 });
  RESERVED_AMOUNT_GETTERS.vizinha = (k) => (k === 'cenoura' ? 3 : 0);
  RESERVED_AMOUNT_GETTERS.padaria = (k) => (k === 'cenoura' ? 1 : 0);
  expect(sellAllTotal()).toBe(90);
  shopSellAll({});
  expect([game.coins, bag.inv.cenoura, bag.inv.pedra]).toEqual([1090, 4, 4]);
  expect(messages).toEqual(['Guardei 4 itens para os pedidos e missões.']);
  expect(sellAllTotal()).toBe(0);
  for (const source of ['vizinha', 'padaria']) delete RESERVED_AMOUNT_GETTERS[source];
});

test('a guest’s purchases and sales are sent to the host', () => {
  const sentActions: unknown[] = [];
  const restoreFunctions = [
    coopSend.replace((action) => !!sentActions.push(action)),
    multiplayerRole.replace(() => 'guest'),
  ];
  bag.inv.cenoura = 5;
  shopBuy({ k: 'sem_cenoura', n: 2 });
  shopSellN({ k: 'cenoura', n: 150 });
  for (const restore of restoreFunctions) restore();
  expect(sentActions).toEqual([
    { a: 'buy', k: 'sem_cenoura', n: 2 },
    { a: 'selln', k: 'cenoura', n: 150 },
  ]);
  expect([game.coins, bag.inv.cenoura]).toEqual([1000, 5]);
});

const buyOrSellButton = () => $('shop')?.querySelector<HTMLButtonElement>('.go');
const buttonText = () => buyOrSellButton()?.textContent?.trim();

test('a sale leaves every card and button where it was', () => {
  setFields(bag.inv, { milho: 7, tomate: 2 });
  openShop('sell');
  const cards = () => [...document.querySelectorAll<HTMLElement>('#sellList [data-card]')];
  const cardsBefore = cards();
  expect(cardsBefore.slice(0, 3).map((b) => b.dataset.card)).toEqual([
    'milho',
    'tomate',
    'cenoura',
  ]);
  const largeButton = buyOrSellButton();
  clickElement('[title=Metade]');
  expect(buttonText()).toBe('Vender 4 · +128');
  largeButton?.click();
  expect([bag.inv.milho, buttonText()]).toEqual([3, 'Vender tudo · +96']);
  largeButton?.click();
  expect([game.coins, buttonText(), largeButton?.disabled]).toEqual([1224, 'Você não tem', true]);
  expect([cards(), buyOrSellButton()]).toEqual([cardsBefore, largeButton]);
  clickElement('#sellAll');
  expect([game.coins, $<HTMLButtonElement>('sellAll')?.disabled]).toEqual([1284, true]);
  closePanels();
});

test('chosen goods stay chosen on another page', () => {
  openShop('sell');
  clickElement('[data-cat=pratos]');
  const firstCard = () =>
    document.querySelector<HTMLElement>('#sellList [data-card]')?.dataset.card;
  const chosenCard = firstCard();
  clickElement(`[data-card=${chosenCard}]`);
  turnPage('shop:sell:pratos', 50);
  expect(pager['shop:sell:pratos']).toBeLessThan(5);
  expect([firstCard() === chosenCard, buyOrSellButton()?.dataset.sell]).toEqual([
    false,
    chosenCard,
  ]);
  turnPage('shop:sell:pratos', -50);
  expect(firstCard()).toBe(chosenCard);
  closePanels();
});

test('amounts are limited by the player’s coins, and locked goods can’t be bought', () => {
  const restoreLevel = playerLevel.replace(() => 1);
  game.coins = 12;
  openShop('buy');
  const buyButton = (i: number) => document.querySelector<HTMLButtonElement>(`[data-buy="${i}"]`);
  clickElement('[data-card="0"]');
  clickElement('[title^="O máximo"]');
  expect([buyButton(0)?.dataset.n, buttonText()]).toEqual(['2', 'Comprar 2']);
  buyButton(0)?.click();
  expect([game.coins, bag.seeds.cenoura, buttonText()]).toEqual([2, 8, 'Faltam moedas']);
  shopBuy({ k: BUY[0]?.icon ?? '', n: 1 }); // as a guest whose friend has just spent the coins
  expect([bag.seeds.cenoura, messages]).toEqual([8, ['Faltam moedas.']]);

  game.coins = 1000;
  clickElement('[data-cat=animais]');
  clickElement(`[data-card="${rowIndex('vaca')}"]`);
  const cow = buyButton(rowIndex('vaca'));
  expect([cow?.disabled, cow?.textContent?.trim()]).toEqual([true, 'Nível 5']);
  closePanels();
  restoreLevel();
});

test('a guest who presses twice before the host answers buys only one level of the sword', () => {
  const sentActions: GuestRequest[] = [];
  const restoreHost = coopSend.replace((action) => sentActions.push(action) > 0);
  openShop('buy');
  clickElement('[data-cat=ferramentas]');
  clickElement(`[data-card="${rowIndex('espada')}"]`);
  buyOrSellButton()?.click();
  buyOrSellButton()?.click();
  closePanels();
  restoreHost();
  for (const action of sentActions) runGuestRequest(action);
  expect([sentActions.length, bag.swordLvl, game.coins]).toEqual([2, 2, 850]);
});

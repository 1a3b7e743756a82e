import { beforeEach, expect, test } from 'vitest';
import { game } from '../../engine/core/game';
import { SAVED_SECTIONS } from '../../engine/core/section';
import { setFields } from '../../engine/core/set';
import { FRAME_STEPS } from '../../engine/core/steps';
import { bag, newBag, readBag } from '../../farm/bag';
import { multiplayerRole } from '../../farm/deed';
import { earn } from '../../farm/money';
import { shopBuy } from '../../shell/market/trade';
import { cdPremio } from './notebook';
import { CD_PAGS } from './pages';
import './notice';
import { caderno, unannouncedItems } from './records';

let currentRole: 'guest' | null = null;
multiplayerRole.replace(() => currentRole);

const runNotebook = () => FRAME_STEPS.caderno?.(0.5);
const loadOptions = { isNew: false, savedData: {} };

beforeEach(() => {
  currentRole = null;
  setFields(game, { state: 'playing', day: 3, coins: 500 });
  setFields(bag, newBag());
  SAVED_SECTIONS.caderno?.load(undefined, loadOptions);
  runNotebook();
});

test('the notebook counts produced items, but no bought ones, and none while the player is a guest', () => {
  bag.inv.cenoura = 3;
  runNotebook();
  expect([caderno.n.cenoura, caderno.dia.colheita]).toEqual([3, 3]);
  bag.inv.cenoura = 1;
  runNotebook();
  bag.inv.cenoura = 5;
  // a harvest right before a purchase isn't lost
  shopBuy({ k: 'racao', n: 2 });
  runNotebook();
  expect(caderno.n).toEqual({ cenoura: 7 });
  currentRole = 'guest';
  bag.inv.ovo = 9;
  runNotebook();
  currentRole = null;
  runNotebook();
  runNotebook();
  expect(caderno.n.ovo).toBeUndefined();
});

test('the record belongs to the first day with the highest total, and all income is added up', () => {
  earn(30, 'vendas');
  game.day = 4;
  earn(10, 'vendas');
  earn(20, 'vendas');
  expect([caderno.rec.moedas, caderno.ganho]).toEqual([[30, 3], 60]);
  earn(1, 'vendas');
  expect(caderno.rec.moedas).toEqual([31, 4]);
});

test('a complete page gives its prize once, and never to a guest', () => {
  cdPremio('pomar');
  expect(game.coins).toBe(500);
  for (const item of CD_PAGS.find(({ id }) => id === 'pomar')?.items() ?? []) caderno.n[item] = 1;
  currentRole = 'guest';
  cdPremio('pomar');
  expect(game.coins).toBe(500);
  currentRole = null;
  cdPremio('pomar');
  cdPremio('pomar');
  expect(game.coins).toBe(650);
});

test('on a farm without a notebook, the items in the backpack count as found, without notices', () => {
  bag.inv.ovo = 12;
  SAVED_SECTIONS.caderno?.load(undefined, loadOptions);
  runNotebook();
  runNotebook();
  expect([caderno.n.ovo, unannouncedItems.length]).toEqual([12, 0]);
  const savedNotebook = structuredClone(SAVED_SECTIONS.caderno?.write());
  SAVED_SECTIONS.caderno?.load(undefined, loadOptions);
  SAVED_SECTIONS.caderno?.load(savedNotebook as never, loadOptions);
  expect(SAVED_SECTIONS.caderno?.write()).toEqual(savedNotebook);
});

test('loading a backpack without a notebook adds one', () => {
  const { inv } = readBag({ inv: { caderno: 0, ovo: 0 } });
  expect([inv.caderno, inv.ovo]).toEqual([1, 0]);
});

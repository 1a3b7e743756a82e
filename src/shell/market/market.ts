import '../items.css';
import './market.css';
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { catOf, itemName, marketItems } from '../../farm/items';
import { openShop } from '../../farm/use';
import { catTabs } from '../board';
import { h2Painel } from '../layout';
import { makePanel } from '../panels';
import { stepperHtml } from '../stepper';
import { buyQty, h2Shop } from './cards';
import { type BuyCat, type BuyRow, marketRows, textOf } from './goods';
import {
  buyKey,
  buyShown,
  canBuy,
  hotItem,
  hotPill,
  lockLvl,
  MAX_PURCHASE,
  noFoodText,
  sellAllTotal,
  sellPrice,
  shopBuy,
  shopSell,
  shopSell1,
  shopSellAll,
  whyNotBuy,
} from './trade';

type Mode = 'sell' | 'buy' | 'orders';
type SellCat = 'colheita' | 'animais' | 'pratos' | 'materiais';

/** State of the market's panel. */
export const shopView = {
  /** null: the first view, where the player chooses a mode */
  mode: null as Mode | null,
  cat: { buy: 'sementes' as BuyCat, sell: 'colheita' as SellCat },
};

const MODES: Record<Mode, { name: string; line: () => string; say: string; icons: string[] }> = {
  sell: {
    name: 'Vender',
    line: () => {
      const hot = hotItem();
      return hot
        ? `Em alta hoje: ${itemName(hot).toLowerCase()}, +50%`
        : 'Colheita, pratos e materiais por moedas';
    },
    say: 'Venda o que produziu.',
    icons: ['abobora', 'cenoura', 'milho'],
  },
  buy: {
    name: 'Comprar',
    line: () => 'Sementes, ração, animais e espada',
    say: 'Compre o que precisa para a fazenda.',
    icons: ['sem_milho', 'sem_cenoura', 'canteiro'],
  },
  orders: {
    name: 'Pedidos',
    line: () => orderLine(),
    say: 'Entregue o que os vizinhos pediram: paga mais que vender.',
    icons: ['mural'],
  },
};

const SHOP_CATS = {
  buy: [
    ['sementes', 'Sementes', 'sem_cenoura'],
    ['animais', 'Animais', 'galinha'],
    ['fazenda', 'Fazenda', 'canteiro'],
    ['ferramentas', 'Ferramentas', 'espada'],
  ],
  sell: [
    ['colheita', 'Colheita', 'cenoura'],
    ['animais', 'Animais e pesca', 'ovo'],
    ['pratos', 'Pratos', 'torta'],
    ['materiais', 'Materiais', 'pedra'],
  ],
} as const;

/** Draws the neighbours' orders. The module that manages them answers it. */
export const renderOrders = hook((): unknown => nothing);
/** Returns the line about the orders in the first view. */
export const orderLine = hook((): string => 'Pedidos dos vizinhos');

const modes = () => Object.keys(MODES) as Mode[];

export function sellCatOf(k: string): SellCat {
  const cats = ['colheita', 'animais', 'pratos'] as const;
  return cats.find((cat) => cat === catOf(k)) ?? 'materiais';
}

const panel = makePanel({
  id: 'shop',
  title: 'Mercado',
  icon: 'barraca',
  head: drawTop,
  draw,
  wide: h2Painel(),
});

openShop.answer((mode) => {
  // whenever the market is opened, the amounts to buy start at 1 again
  for (const i of Object.keys(buyQty)) delete buyQty[Number(i)];
  if (panel.open()) showShop(mode && modes().includes(mode) ? mode : null);
});

/** Items in the Sell mode, those that the player has first. Sorted only when a tab opens, so that no card moves. */
let sellOrder: string[] = [];

/** Shows a mode of the market, optionally with a category. */
export function showShop(mode: Mode | null, cat?: BuyCat | SellCat) {
  shopView.mode = mode;
  if (cat && (mode === 'buy' || mode === 'sell')) Object.assign(shopView.cat, { [mode]: cat });
  const held = (k: string) => (have(k) > 0 ? 0 : 1);
  sellOrder = marketItems()
    .filter((k) => sellCatOf(k) === shopView.cat.sell)
    .sort((a, b) => held(a) - held(b));
  panel.refresh();
}

/** Returns a click handler that does something and then draws the panel again. */
const thenRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

// --- drawing ---

function drawTop() {
  const { mode } = shopView;
  return html`
    <p id="shopSay">${mode ? MODES[mode].say : 'O que você quer fazer hoje?'}</p>
    <div id="shopTabs" ?hidden=${!mode}>
      ${modes().map(
        (m) => html`
          <button
            class="tab ${m === mode ? 'on' : ''}"
            data-shopmode=${m}
            aria-pressed=${m === mode}
            @click=${() => showShop(m)}
          >
            ${MODES[m].name}
          </button>
        `,
      )}
    </div>
    <span class="coins">${ico('moeda', 's')}<b>${fmtN(game.coins)}</b></span>
  `;
}

function draw() {
  const { mode } = shopView;
  if (!mode) return drawModeChoice();
  if (mode === 'orders') return html`<div id="ordersList" class="goals">${renderOrders()}</div>`;
  if (h2Painel()) {
    const shelf = { cat: shopView.cat[mode], cats: drawCats(mode), redraw: () => panel.refresh() };
    return h2Shop(mode, shelf, sellOrder);
  }
  return html`
    <div class="stall">
      <div id="shopCats" class="cats">${drawCats(mode)}</div>
      ${mode === 'sell' ? drawSell() : drawBuy()}
    </div>
  `;
}

const drawModeChoice = () => html`
  <div id="shopChoose">
    ${modes().map(
      (mode) => html`
        <button class="choice ${mode}" data-shopmode=${mode} @click=${() => showShop(mode)}>
          <span class="heap">${MODES[mode].icons.map((k) => ico(k))}</span>
          <b>${MODES[mode].name}</b>
          <small>${MODES[mode].line()}</small>
        </button>
      `,
    )}
  </div>
`;

const hasRows = (cat: BuyCat) => marketRows().some((row) => row.cat === cat && buyShown(row));

function drawCats(mode: 'buy' | 'sell') {
  const hot = hotItem();
  const hotCat = mode === 'sell' && hot ? sellCatOf(hot) : null;
  const mark = html`<em class="hot" title="Produto em alta">+50%</em>`;
  const cats = SHOP_CATS[mode]
    .filter(([cat]) => mode === 'sell' || hasRows(cat as BuyCat))
    .map(([key, label, icon]) => ({ key, label, icon, mark: key === hotCat ? mark : nothing }));
  return catTabs(cats, shopView.cat[mode], (cat) => showShop(mode, cat));
}

function drawSell() {
  const total = sellAllTotal();
  return html`
    <div class="counter">
      <div id="sellList" class="goods">${repeat(sellOrder, (k) => k, sellCard)}</div>
      <button id="sellAll" class="btn sun" ?disabled=${total < 1} @click=${thenRefresh(() => shopSellAll({}))}>
        ${
          total > 0
            ? html`Vender toda a comida · ${ico('moeda', 's')} ${fmtN(total)}`
            : noFoodText()
        }
      </button>
    </div>
  `;
}

function sellCard(item: string) {
  const n = have(item);
  const price = sellPrice(item);
  return html`
    <article class="card good ${n ? '' : 'dim'} ${item === hotItem() ? 'is-hot' : ''}">
      <span class="pic">${ico(item)}<i class="count">${n}</i></span>
      <h3>${itemName(item)}</h3>
      <p class="price">${ico('moeda', 's')}<b>${fmtN(price)}</b> cada ${hotPill(item)}</p>
      <div class="do">
        <button class="btn plain" data-sell1=${item} ?disabled=${!n} @click=${thenRefresh(() => shopSell1({ k: item }))}>
          Vender 1
        </button>
        <button class="btn" data-sell=${item} ?disabled=${!n} @click=${thenRefresh(() => shopSell({ k: item }))}>
          Tudo · ${fmtN(n * price)}
        </button>
      </div>
    </article>
  `;
}

function drawBuy() {
  const rows = marketRows()
    .map((row, i) => ({ row, i }))
    .filter(({ row }) => row.cat === shopView.cat.buy && buyShown(row));
  return html`
    <div class="counter">
      <div id="buyList" class="goods">
        ${repeat(
          rows,
          ({ i }) => i,
          ({ row, i }) => buyCard(row, i),
        )}
      </div>
    </div>
  `;
}

function buyCard(row: BuyRow, i: number) {
  const price = row.price();
  const lvl = lockLvl(row);
  const isBuyable = canBuy(row);
  const maxAmount = row.multi ? clamp(Math.floor(game.coins / price), 1, MAX_PURCHASE) : 1;
  const n = clamp(buyQty[i] ?? 1, 1, maxAmount);
  buyQty[i] = n;
  const step = (by: number) => {
    buyQty[i] = n + by;
    panel.refresh();
  };
  const label = row.opens ? 'Abrir' : lvl ? `Nível ${lvl}` : isBuyable ? 'Comprar' : whyNotBuy(row);
  return html`
    <article class="card good ${isBuyable ? '' : 'dim'}">
      <span class="pic">${ico(row.icon)}</span>
      <h3 class=${row.short ? 'long' : ''} data-short=${row.short ?? nothing}>
        <span>${textOf(row.name)}</span>
      </h3>
      <p class="sub">${lvl ? row.lockTxt?.() : textOf(row.sub)}</p>
      <p class="price">
        ${row.opens ? nothing : html`${ico('moeda', 's')}<b>${fmtN(price)}</b>${row.multi ? ' cada' : ''}`}
      </p>
      <div class="do">
        ${row.multi && isBuyable ? stepperHtml(`buy:${i}`, n, maxAmount, step) : nothing}
        <button
          class="btn"
          data-buy=${i}
          data-n=${n}
          ?disabled=${!isBuyable || game.coins < price * n}
          @click=${row.opens ?? thenRefresh(() => shopBuy({ k: buyKey(row), n }))}
        >
          ${label}${row.multi && isBuyable ? ` · ${fmtN(price * n)}` : ''}
        </button>
      </div>
    </article>
  `;
}

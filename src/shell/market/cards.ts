import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { capitalize, count, falta, fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { tutorialOn } from '../../farm/page';
import { board, card, goodsGrid, isFootNarrow, overCoins, side } from '../board';
import { stepsHtml } from '../stepper';
import { BUY, type BuyRow, marketRows, textOf } from './goods';
import {
  buyKey,
  buyShown,
  canBuy,
  hotItem,
  lockLvl,
  MAX_PURCHASE,
  noFoodText,
  orderReserve,
  sellAllTotal,
  sellPrice,
  shopBuy,
  shopSell,
  shopSellAll,
  shopSellN,
  whyNotBuy,
} from './trade';

/** What is chosen in the market's panel, kept until the page closes. */
export const H2L = {
  /** index in `BUY` */
  buy: null as number | null,
  /** an item's key */
  sell: null as string | null,
  /** how many of an item to sell; all if absent */
  q: {} as Record<string, number>,
};

/** Amount chosen for each row of `BUY`, by its index. */
export const buyQty: Record<number, number> = {};

/** What the boards for buying and selling have in common. */
export interface BoardOptions {
  cat: string;
  /** the drawn column of categories */
  cats: unknown;
  redraw(): void;
}

const coins = (n: number) => (n === 1 ? '1 moeda' : `${fmtN(n)} moedas`);
const sumLine = (label: string, subtitle: string, sum: string) => html`
  <div class="h2l-tot">
    <span>${label}<small>${subtitle}</small></span><b>${ico('moeda', 's')}${sum}</b>
  </div>
`;

// --- buying ---

/** True if the player has the required level, but still can't buy another one. */
const isRefused = (row: BuyRow) => !lockLvl(row) && !canBuy(row);
/** True if the player has the maximum. The price is hidden then. */
const hasMaximum = (row: BuyRow) => isRefused(row) && !row.lacks;

/** Draws the large Buy button. Modules wrap it to show another one, as for an animal whose house is missing. */
export const buyButton = hook((i: number, n: number, redraw: () => void): unknown => {
  const row = BUY[i] as BuyRow;
  if (row.opens)
    return html`<button class="btn go" data-buy=${i} @click=${row.opens}>Abrir</button>`;
  const lvl = lockLvl(row);
  const cost = row.price() * n;
  const isBuyable = canBuy(row);
  const isAffordable = game.coins >= cost;
  const buy = () => {
    shopBuy({ k: buyKey(row), n });
    redraw();
  };
  const label = lvl
    ? `Nível ${lvl}`
    : !isBuyable
      ? whyNotBuy(row)
      : !isAffordable
        ? 'Faltam moedas'
        : row.multi
          ? `Comprar ${n}`
          : 'Comprar';
  return html`
    <button class="btn go" data-buy=${i} data-n=${n} ?disabled=${!isBuyable || !isAffordable} @click=${buy}>${label}</button>
  `;
});

/** Draws the total above the Buy button. Modules wrap it to show another way to get what can't be bought. */
export const buySum = hook((i: number, n: number, _redraw: () => void): unknown => {
  const row = BUY[i] as BuyRow;
  if (row.opens || isRefused(row)) return nothing;
  const cost = row.price() * n;
  const left = game.coins - cost;
  const subtitle =
    left < 0 ? capitalize(falta(count(-left, 'moeda'))) : `Você fica com ${count(left, 'moeda')}`;
  return sumLine('Total', subtitle, fmtN(cost));
});

function drawPurchase(i: number, redraw: () => void) {
  const row = BUY[i] as BuyRow;
  const price = row.price();
  const maxAmount = row.multi ? clamp(Math.floor(game.coins / price), 1, MAX_PURCHASE) : 1;
  const n = clamp(buyQty[i] ?? 1, 1, maxAmount);
  if (row.multi) buyQty[i] = n;
  const step = (by: number) => () => {
    buyQty[i] = n + by;
    redraw();
  };
  const steps = stepsHtml(n, [
    { sign: '−', label: 'Menos um', off: n <= 1, step: step(-1) },
    { sign: '+', label: 'Mais um', off: n >= maxAmount, step: step(1) },
    { sign: '+10', label: 'Mais dez', off: n >= maxAmount, step: step(10) },
    { sign: 'Máx', label: 'O máximo que as moedas compram', off: n >= maxAmount, step: step(999) },
  ]);
  return side(
    {
      label: 'Sua compra',
      icon: row.icon,
      name: textOf(row.name),
      line: row.opens || hasMaximum(row) ? '' : `${coins(price)}${row.multi ? ' cada' : ''}`,
      text: lockLvl(row) ? row.lockTxt?.() : textOf(row.sub),
    },
    html`
      ${row.multi ? steps : nothing}
      ${buySum(i, n, redraw)}
    `,
    buyButton(i, n, redraw),
  );
}

function buyBoard({ cat, cats, redraw }: BoardOptions) {
  const rows = marketRows().flatMap((row, i) => (row.cat === cat && buyShown(row) ? [i] : []));
  const chosen = rows.find((i) => i === H2L.buy) ?? rows[0] ?? null;
  H2L.buy = chosen;
  return board({
    id: `shop:buy:${cat}`,
    listId: 'buyList',
    cats,
    grid: goodsGrid(),
    empty: 'Nada à venda nesta parte agora.',
    cards: rows.map((i) => {
      const row = BUY[i] as BuyRow;
      return card({
        key: i,
        icon: row.icon,
        name: row.short ?? textOf(row.name),
        line: row.opens
          ? 'Abrir'
          : isRefused(row)
            ? whyNotBuy(row)
            : html`${ico('moeda', 's')}${fmtN(row.price())}`,
        on: i === chosen,
        dim: !canBuy(row),
        press: () => {
          H2L.buy = i;
          redraw();
        },
      });
    }),
    side:
      chosen === null
        ? html`<p class="none-here">Nada à venda nesta parte agora.</p>`
        : drawPurchase(chosen, redraw),
  });
}

// --- selling ---

function drawSale(item: string, redraw: () => void) {
  const n = have(item);
  const price = sellPrice(item);
  const reserved = n && !tutorialOn() ? orderReserve(item) : 0; // the tutorial asks the player to sell
  const q = n && clamp(H2L.q[item] ?? n, 1, n);
  const sellsAll = q >= n;
  const setAmount = (to: number) => () => {
    H2L.q[item] = clamp(to, 1, Math.max(1, n));
    redraw();
  };
  const steps = stepsHtml(q, [
    { sign: '−', label: 'Menos um', off: q <= 1, step: setAmount(q - 1) },
    { sign: '+', label: 'Mais um', off: sellsAll, step: setAmount(q + 1) },
    { sign: '½', label: 'Metade', off: !n, step: setAmount(Math.ceil(n / 2)) },
    { sign: 'Tudo', label: 'Tudo o que você tem', off: !n, step: setAmount(n) },
  ]);
  const sell = () => {
    delete H2L.q[item];
    if (sellsAll) shopSell({ k: item });
    else shopSellN({ k: item, n: q });
    redraw();
  };
  const sum = fmtN(q * price);
  const sellLabel = sellsAll ? `Vender tudo · +${sum}` : `Vender ${fmtN(q)} · +${sum}`;
  return side(
    {
      label: 'Sua venda',
      icon: item,
      name: itemName(item),
      line: `Você tem ${fmtN(n)} · ${fmtN(price)} cada`,
      text: html`
        ${item === hotItem() ? html`<b>Em alta hoje:</b> paga 50% a mais. ` : nothing}
        ${reserved > 0 ? `Pedidos e missões esperam ${reserved}: pense antes de vender tudo.` : nothing}
      `,
    },
    html`${steps}${sumLine('Você recebe', `${n - q === 1 ? 'Fica' : 'Ficam'} ${fmtN(n - q)} na mochila`, `+${sum}`)}`,
    html`
      <button class="btn go" data-sell=${item} data-n=${q} ?disabled=${!n} @click=${sell}>
        ${n ? sellLabel : 'Você não tem'}
      </button>
    `,
  );
}

function sellAll(redraw: () => void) {
  const total = sellAllTotal();
  const sell = () => {
    shopSellAll({});
    redraw();
  };
  const food = view.W < 760 ? 'Vender comida' : 'Vender toda a comida';
  return html`
    <button id="sellAll" class="btn sun" ?disabled=${total < 1} @click=${sell}>
      ${
        total < 1
          ? noFoodText()
          : isFootNarrow()
            ? overCoins(food, total)
            : `${food} ·\u00a0${fmtN(total)}`
      }
    </button>
  `;
}

function sellBoard({ cat, cats, redraw }: BoardOptions, keys: readonly string[]) {
  const chosen = keys.find((k) => k === H2L.sell) ?? keys[0] ?? null;
  H2L.sell = chosen;
  return board({
    id: `shop:sell:${cat}`,
    listId: 'sellList',
    cats,
    grid: goodsGrid(),
    empty: 'Nada para vender nesta parte.',
    cards: keys.map((k) =>
      card({
        key: k,
        icon: k,
        name: itemName(k),
        line: html`${ico('moeda', 's')}${fmtN(sellPrice(k))} cada`,
        count: fmtN(have(k)),
        badge: k === hotItem() ? '+50%' : undefined,
        on: k === chosen,
        dim: have(k) < 1,
        press: () => {
          H2L.sell = k;
          redraw();
        },
      }),
    ),
    foot: sellAll(redraw),
    side:
      chosen === null
        ? html`<p class="none-here">Nada para vender nesta parte.</p>`
        : drawSale(chosen, redraw),
  });
}

/** Draws the goods as cards, with the chosen one at the side. `keys`: the items to sell, in their order. */
export const h2Shop = (
  mode: 'buy' | 'sell',
  shelf: BoardOptions,
  keys: readonly string[],
): unknown => (mode === 'buy' ? buyBoard(shelf) : sellBoard(shelf, keys));

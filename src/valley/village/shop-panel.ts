import { html, nothing } from 'lit-html';
import { set } from '../../engine/core/set';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels } from '../../farm/page';
import { counterCard, counterSide } from '../../places/port/shops/counter-view';
import { traderHead } from '../../places/trade/head';
import { board, isFootNarrow, overCoins, stableOrder } from '../../shell/board';
import { compactUI } from '../../shell/layout';
import { makePanel } from '../../shell/panels';
import { VALE_MORADORES } from './residents';
import {
  remainingDemand,
  sellableTotal,
  shopOf,
  VVENDA_MULT,
  vvLojaItens,
  vvPreco,
  vvVende,
  vvVendeTudo,
} from './shops';

/** Percentage by which the village pays more than the farm's market. */
const PRICE_BONUS = Math.round(100 * (VVENDA_MULT - 1));

/** The open shop's owner, the selected item, and what the button "Voltar" does. */
const openShop = { i: 0, item: '', back: () => {} };

const thenRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

function back() {
  closePanels();
  openShop.back();
}

function draw() {
  const { i } = openShop;
  const keys = stableOrder(`${i}`, vvLojaItens(i));
  const k = keys.find((key) => key === openShop.item) ?? keys[0];
  const total = sellableTotal(i);
  return board({
    id: `vila:${i}`,
    listId: 'valeList',
    empty: `Você não tem nada que eu compre agora. ${shopOf(i)?.hint}`,
    cards: keys.map((key) =>
      counterCard(key, vvPreco(key), PRICE_BONUS, {
        on: key === k,
        press: thenRefresh(() => (openShop.item = key)),
      }),
    ),
    foot: html`
      <button class="btn plain" @click=${back}>Voltar</button>
      ${
        total
          ? html`<button id="valeTudo" class="btn sun" @click=${thenRefresh(() => vvVendeTudo({ i }))}>
              ${isFootNarrow() ? overCoins('Vender tudo', total) : html`Vender tudo · ${ico('moeda', 's')}${fmtN(total)}`}
            </button>`
          : keys.length && remainingDemand(i)
            ? html`<button class="btn sun" disabled>Guardado para os pedidos</button>`
            : nothing
      }
    `,
    side: k
      ? counterSide(k, vvPreco(k), remainingDemand(i), (n) =>
          thenRefresh(() => vvVende({ i, k, n })),
        )
      : nothing,
  });
}

const panel = makePanel({
  id: 'valeLoja',
  title: () => shopOf(openShop.i)?.nome ?? '',
  wide: true,
  head: () => {
    const left = plural(remainingDemand(openShop.i), 'item', 'itens');
    return traderHead({
      look: VALE_MORADORES[openShop.i]?.look ?? {},
      says: `Paga ${PRICE_BONUS}% a mais que a fazenda`,
      takes: compactUI() ? left : `hoje ainda compra ${left}`,
      title: 'Quanto esta loja ainda compra hoje',
    });
  },
  draw,
});

/** Opens a resident's shop. `back` is called when the player goes back from it. */
export function vvLoja(i: number, back: () => void): void {
  if (!shopOf(i)) return;
  set(openShop, { i, back });
  if (panel.open()) document.getElementById('valeLojaClose')?.focus({ preventScroll: true });
}

import { html, nothing } from 'lit-html';
import { set } from '../../engine/core/set';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { closePanels } from '../../farm/page';
import { counterCard, counterSide } from '../../places/port/shops/counter-view';
import { traderHead } from '../../places/trade/head';
import { asLaid, board, overCoins, tightFoot } from '../../shell/board';
import { compactUI } from '../../shell/layout';
import { makePanel } from '../../shell/panels';
import { VALE_MORADORES } from './residents';
import {
  shopOf,
  VVENDA_MULT,
  vvLeft,
  vvLojaItens,
  vvPreco,
  vvTotal,
  vvVende,
  vvVendeTudo,
} from './shops';

/** Percentage by which the village pays more than the farm's market. */
const MORE = Math.round(100 * (VVENDA_MULT - 1));

/** The open shop's owner, the selected item, and what the button "Voltar" does. */
const shown = { i: 0, item: '', back: () => {} };

const andShow = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

function back() {
  closePanels();
  shown.back();
}

function draw() {
  const { i } = shown;
  const keys = asLaid(`${i}`, vvLojaItens(i));
  const k = keys.find((key) => key === shown.item) ?? keys[0];
  const total = vvTotal(i);
  return board({
    id: `vila:${i}`,
    listId: 'valeList',
    empty: `Você não tem nada que eu compre agora. ${shopOf(i)?.hint}`,
    cards: keys.map((key) =>
      counterCard(key, vvPreco(key), MORE, {
        on: key === k,
        press: andShow(() => (shown.item = key)),
      }),
    ),
    foot: html`
      <button class="btn plain" @click=${back}>Voltar</button>
      ${
        total
          ? html`<button id="valeTudo" class="btn sun" @click=${andShow(() => vvVendeTudo({ i }))}>
              ${tightFoot() ? overCoins('Vender tudo', total) : html`Vender tudo · ${ico('moeda', 's')}${fmtN(total)}`}
            </button>`
          : keys.length && vvLeft(i)
            ? html`<button class="btn sun" disabled>Guardado para os pedidos</button>`
            : nothing
      }
    `,
    side: k
      ? counterSide(k, vvPreco(k), vvLeft(i), (n) => andShow(() => vvVende({ i, k, n })))
      : nothing,
  });
}

const panel = makePanel({
  id: 'valeLoja',
  title: () => shopOf(shown.i)?.nome ?? '',
  wide: true,
  head: () => {
    const left = plural(vvLeft(shown.i), 'item', 'itens');
    return traderHead({
      look: VALE_MORADORES[shown.i]?.look ?? {},
      says: `Paga ${MORE}% a mais que a fazenda`,
      takes: compactUI() ? left : `hoje ainda compra ${left}`,
      title: 'Quanto esta loja ainda compra hoje',
    });
  },
  draw,
});

/** Opens a resident's shop. `back` is called when the player goes back from it. */
export function vvLoja(i: number, back: () => void): void {
  if (!shopOf(i)) return;
  set(shown, { i, back });
  if (panel.open()) document.getElementById('valeLojaClose')?.focus({ preventScroll: true });
}

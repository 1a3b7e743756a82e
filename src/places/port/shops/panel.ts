import { html, nothing } from 'lit-html';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { have } from '../../../farm/bag';
import {
  board,
  catTabs,
  goodsGrid,
  isFootNarrow,
  overCoins,
  stableOrder,
} from '../../../shell/board';
import { compactUI } from '../../../shell/layout';
import { makePanel } from '../../../shell/panels';
import { traderHead } from '../../trade/head';
import { openPortoFeira } from '../port';
import { PORTO_VENDORS, type Vendor } from '../vendors';
import { saleValue } from './counter';
import { counterCard, counterSide } from './counter-view';
import {
  extraPercent,
  PORTO_CATS,
  portoLeft,
  portoLista,
  portoPlano,
  portoPreco,
  portoTarde,
  portoVende,
  portoVendeTudo,
  sellAllItems,
} from './selling';

/** The open shop, and the selected category and item of each shop. */
const shown = { i: 0, cat: {} as Record<string, string>, item: {} as Record<string, string> };
const shop = () => PORTO_VENDORS[shown.i] as Vendor;

/** Returns a click handler that does the work and redraws the panel. */
const thenRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

function head() {
  const { look, greet } = shop();
  const half = portoTarde() ? 'nesta tarde' : 'nesta manhã';
  return traderHead({
    look,
    says: `“${greet}”`,
    takes: `${portoLeft()} ${compactUI() ? 'itens' : `itens ${half}`}`,
    title: 'Quanto as lojas do porto ainda compram hoje',
  });
}

/** Items of a category: those that the player has come first, then the most expensive. */
function sortedItems(kind: Vendor['kind'], cat: string) {
  const held = (item: string) => (have(item) > 0 ? 0 : 1);
  const keys = portoLista(kind, cat).sort(
    (a, b) => held(a) - held(b) || portoPreco(b) - portoPreco(a) || a.localeCompare(b),
  );
  return stableOrder(`${kind}:${cat}`, keys);
}

function sellAll() {
  const { kind } = shop();
  const total = saleValue(portoPlano(shown.i), portoPreco);
  const fish = kind === 'peixaria';
  const small = compactUI();
  const closed = portoTarde()
    ? small
      ? 'Fechado por hoje'
      : 'Compraram tudo por hoje'
    : small
      ? 'Volte à tarde'
      : 'Compraram tudo nesta manhã: volte à tarde';
  const what = small
    ? 'Vender tudo'
    : fish
      ? 'Vender todo o pescado'
      : 'Vender tudo, menos material';
  const sum = isFootNarrow()
    ? overCoins(what, total)
    : html`${what} · ${ico('moeda', 's')}\u00a0${fmtN(total)}`;
  const none = sellAllItems(shown.i).length
    ? 'Guardado para os pedidos'
    : small
      ? 'Nada a vender'
      : fish
        ? 'Sem pescado para vender'
        : 'Nada para vender';
  return html`
    <button id="portoAll" class="btn sun" ?disabled=${total < 1} @click=${thenRefresh(() => portoVendeTudo({ i: shown.i }))}>
      ${!portoLeft() ? closed : total ? sum : none}
    </button>
  `;
}

function draw() {
  const { kind } = shop();
  const cats = PORTO_CATS[kind];
  const cat = cats.find(({ key }) => key === shown.cat[kind])?.key ?? cats[0].key;
  const keys = sortedItems(kind, cat);
  const item = keys.find((key) => key === shown.item[kind]) ?? keys[0];
  return board({
    id: `porto:${kind}:${cat}`,
    listId: 'portoList',
    cats: catTabs<string>(cats, cat, (to) => thenRefresh(() => (shown.cat[kind] = to))()),
    grid: goodsGrid(),
    empty: 'Nada para vender nesta parte.',
    cards: keys.map((key) =>
      counterCard(key, portoPreco(key), extraPercent(key), {
        on: key === item,
        press: thenRefresh(() => (shown.item[kind] = key)),
      }),
    ),
    foot: sellAll(),
    side: item
      ? counterSide(item, portoPreco(item), portoLeft(), (n) =>
          thenRefresh(() => portoVende({ i: shown.i, k: item, n })),
        )
      : nothing,
  });
}

const panel = makePanel({
  id: 'portoPanel',
  title: () => shop().shop,
  wide: true,
  head,
  draw,
});

openPortoFeira.answer((i) => {
  shown.i = PORTO_VENDORS[i] ? i : 0;
  document.getElementById('portoPanel')?.classList.toggle('fish', shop().kind === 'peixaria');
  if (panel.open()) document.getElementById('portoPanelClose')?.focus({ preventScroll: true });
});

import { html, nothing } from 'lit-html';
import { fmtN } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { have } from '../../../farm/bag';
import {
  board,
  categoryTabs,
  goodsGridSize,
  isFooterNarrow,
  labelWithCoins,
  stableOrder,
} from '../../../shell/board';
import { compactUI } from '../../../shell/layout';
import { makePanel } from '../../../shell/panels';
import { traderHead } from '../../trade/trader-head';
import { openPortoFeira } from '../port';
import { PORTO_VENDORS, type Vendor } from '../vendors';
import { shopItemCard, shopItemDetails } from './counter-view';
import { saleValue } from './sale';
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
const panelState = {
  shopIndex: 0,
  selectedCategory: {} as Record<string, string>,
  selectedItem: {} as Record<string, string>,
};
const currentVendor = () => PORTO_VENDORS[panelState.shopIndex] as Vendor;

/** Returns a click handler that calls `action`, then redraws the panel. */
const thenRefresh = (action: () => unknown) => () => {
  action();
  panel.refresh();
};

function drawHead() {
  const { look, greet } = currentVendor();
  const halfDayText = portoTarde() ? 'nesta tarde' : 'nesta manhã';
  return traderHead({
    look,
    greeting: `“${greet}”`,
    demandText: `${portoLeft()} ${compactUI() ? 'itens' : `itens ${halfDayText}`}`,
    demandTooltip: 'Quanto as lojas do porto ainda compram hoje',
  });
}

/** Items of a category: those that the player has come first, then the most expensive. */
function sortedItems(kind: Vendor['kind'], category: string) {
  const heldRank = (item: string) => (have(item) > 0 ? 0 : 1);
  const items = portoLista(kind, category).sort(
    (a, b) => heldRank(a) - heldRank(b) || portoPreco(b) - portoPreco(a) || a.localeCompare(b),
  );
  return stableOrder(`${kind}:${category}`, items);
}

function sellAllButton() {
  const { kind } = currentVendor();
  const totalValue = saleValue(portoPlano(panelState.shopIndex), portoPreco);
  const isFishShop = kind === 'peixaria';
  const isCompact = compactUI();
  const closedText = portoTarde()
    ? isCompact
      ? 'Fechado por hoje'
      : 'Compraram tudo por hoje'
    : isCompact
      ? 'Volte à tarde'
      : 'Compraram tudo nesta manhã: volte à tarde';
  const buttonText = isCompact
    ? 'Vender tudo'
    : isFishShop
      ? 'Vender todo o pescado'
      : 'Vender tudo, menos material';
  const buttonContent = isFooterNarrow()
    ? labelWithCoins(buttonText, totalValue)
    : html`${buttonText} · ${ico('moeda', 's')}\u00a0${fmtN(totalValue)}`;
  const emptyText = sellAllItems(panelState.shopIndex).length
    ? 'Guardado para os pedidos'
    : isCompact
      ? 'Nada a vender'
      : isFishShop
        ? 'Sem pescado para vender'
        : 'Nada para vender';
  return html`
    <button id="portoAll" class="btn sun" ?disabled=${totalValue < 1} @click=${thenRefresh(() => portoVendeTudo({ i: panelState.shopIndex }))}>
      ${!portoLeft() ? closedText : totalValue ? buttonContent : emptyText}
    </button>
  `;
}

function drawContent() {
  const { kind } = currentVendor();
  const categories = PORTO_CATS[kind];
  const selectedCategory =
    categories.find(({ key }) => key === panelState.selectedCategory[kind])?.key ??
    categories[0].key;
  const items = sortedItems(kind, selectedCategory);
  const item = items.find((key) => key === panelState.selectedItem[kind]) ?? items[0];
  return board({
    id: `porto:${kind}:${selectedCategory}`,
    listId: 'portoList',
    categories: categoryTabs<string>(categories, selectedCategory, (category) =>
      thenRefresh(() => (panelState.selectedCategory[kind] = category))(),
    ),
    gridSize: goodsGridSize(),
    emptyText: 'Nada para vender nesta parte.',
    cards: items.map((key) =>
      shopItemCard(key, portoPreco(key), extraPercent(key), {
        isSelected: key === item,
        onPress: thenRefresh(() => (panelState.selectedItem[kind] = key)),
      }),
    ),
    footer: sellAllButton(),
    details: item
      ? shopItemDetails(item, portoPreco(item), portoLeft(), (count) =>
          thenRefresh(() => portoVende({ i: panelState.shopIndex, k: item, n: count })),
        )
      : nothing,
  });
}

const panel = makePanel({
  id: 'portoPanel',
  title: () => currentVendor().shop,
  isWide: true,
  headerContent: drawHead,
  draw: drawContent,
});

openPortoFeira.answer((i) => {
  panelState.shopIndex = PORTO_VENDORS[i] ? i : 0;
  document
    .getElementById('portoPanel')
    ?.classList.toggle('fish', currentVendor().kind === 'peixaria');
  if (panel.open()) document.getElementById('portoPanelClose')?.focus({ preventScroll: true });
});

import { setFields } from '../../engine/core/set';
import { countWithName, fmtN, plural } from '../../engine/core/texts';
import './panel.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { pick } from '../../engine/core/random';
import { onLeaveFarm } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import {
  card,
  cardBoard,
  categoryTabs,
  goodsGridSize,
  itemDetails,
  keepPreviousOrder,
} from '../../shell/board';
import { sellPrice } from '../../shell/market/trade';
import { makePanel } from '../../shell/panels';
import { countVisit } from '../crossing/visits';
import { lineText } from '../speech/lines';
import { falaSay, refuseTalkIfBusy } from '../speech/say';
import { falaTap } from '../speech/talking';
import { renderTraderHeader } from '../trade/trader-head';
import { findNeighbour, type NeighbourDef, vizAsleep } from './neighbours';
import { falaGuest } from './tonico';
import { vizBuy, vizLeft, vizMult, vizPrice, vizSell, vizStock } from './trade';

declare module '../../farm/money' {
  interface Counters {
    vizVisita: number;
  }
}

type PanelTab = 'talk' | 'buy' | 'sell';

/** State of the panel in which the player trades with a neighbour. */
const panelState = {
  neighbour: null as NeighbourDef | null,
  tab: 'buy' as PanelTab,
  /** number of the greeting shown, 1 to 3 */
  greetingNumber: 1,
  /** index of the selected item on the tab "Comprar" */
  selectedStockIndex: 0,
  /** key of the selected item on the tab "Vender" */
  selectedItem: '',
};

/** Neighbours visited since the farm was loaded: a first visit always gets the first greeting. */
const visitedNeighbours = new Set<string>();
onLeaveFarm(() => visitedNeighbours.clear());

/** Returns what a neighbour says about a mission, for the panel's tab "Conversa". If it is null, the tab is hidden. */
export const missaoTalk = hook((_id: string): TemplateResult | null => null);

// --- the neighbour's voice while the player trades ---

/** Minimum seconds between two lines with which a neighbour thanks the player for a trade. */
const THANKS_INTERVAL = 4;
/** Game time in seconds from which a neighbour may thank the player again. */
const thanksPause = { until: 0 };

/**
 * Makes a neighbour say a line for an event in the panel: "g1" to "g3" are greetings, "compra" and "vende" thanks for a
 * trade, "cheia" means that the daily limit is reached, and "tchau" is the goodbye.
 */
export function vizVoz(id: string, event: string): void {
  const character = findNeighbour(id);
  if (!character || (character.neighbour.hasConversations && !character.neighbour.alsoTrades))
    return;
  const isThanks = event === 'compra' || event === 'vende';
  if (isThanks && game.time < thanksPause.until) return;
  if (!/^g\d$/.test(event)) thanksPause.until = game.time + THANKS_INTERVAL;
  const line = isThanks ? pick([`${event}1`, `${event}2`]) : event;
  falaSay(character, line, undefined, undefined, { bubble: event === 'tchau' });
}

// --- the panel's content ---

const makeTabAction = (tab: PanelTab) => () => {
  panelState.tab = tab;
};

function renderBuyTab(neighbour: NeighbourDef) {
  const stock = vizStock(neighbour);
  const selected = stock[panelState.selectedStockIndex] ?? stock[0];
  const shownStockIndex = selected ? stock.indexOf(selected) : 0;
  const makeBuyAction = (quantity: number) => () => {
    const canPay = selected !== undefined && game.coins >= selected.price * quantity;
    vizBuy({ id: neighbour.id, i: shownStockIndex, n: quantity });
    if (canPay) vizVoz(neighbour.id, 'compra');
  };
  const button = (quantity: number) => html`
    <button class="btn ${quantity === 1 ? 'go' : 'plain'}" ?disabled=${!selected || game.coins < selected.price * quantity} @click=${makeBuyAction(quantity)}>
      ${quantity === 1 ? 'Comprar' : `×${quantity}`}
    </button>
  `;
  return {
    cards: stock.map(({ id, name, shortName, icon, price }, index) =>
      card({
        key: id,
        icon,
        name: shortName ?? name,
        isSelected: index === shownStockIndex,
        isDimmed: game.coins < price,
        subtitle: html`${ico('moeda', 's')}${price}`,
        onPress: () => (panelState.selectedStockIndex = index),
      }),
    ),
    details: selected
      ? itemDetails(
          {
            label: 'Sua compra',
            icon: selected.icon,
            name: selected.name,
            description: selected.note,
            subtitle: `${countWithName(selected.price, 'moeda')} cada`,
          },
          button(5),
          button(1),
        )
      : nothing,
  };
}

function renderSellTab(neighbour: NeighbourDef) {
  const heldItems = neighbour.wantedItems.filter((item) => have(item) > 0);
  const shownItems = neighbour.showsMissingItems
    ? [...heldItems, ...neighbour.wantedItems.filter((item) => !have(item))]
    : heldItems;
  const orderedItems = keepPreviousOrder(neighbour.id, shownItems);
  const selected = orderedItems.includes(panelState.selectedItem)
    ? panelState.selectedItem
    : (orderedItems[0] ?? '');
  const maxCount = Math.min(have(selected), vizLeft(neighbour.id));
  const makeSellAction = (quantity: number) => () => {
    if (quantity > 0) vizSell({ id: neighbour.id, k: selected, n: quantity });
    vizVoz(neighbour.id, vizLeft(neighbour.id) > 0 ? 'vende' : 'cheia');
  };
  const extraPricePercent = Math.round(100 * (vizMult(neighbour) - 1));
  return {
    cards: orderedItems.map((item) =>
      card({
        key: item,
        icon: item,
        name: itemName(item),
        isSelected: item === selected,
        isDimmed: !have(item),
        subtitle: html`${ico('moeda', 's')}${vizPrice(item, neighbour)}`,
        count: have(item) ? fmtN(have(item)) : undefined,
        onPress: () => (panelState.selectedItem = item),
      }),
    ),
    details: selected
      ? itemDetails(
          {
            label: 'Sua venda',
            icon: selected,
            name: itemName(selected),
            subtitle: have(selected) ? `Você tem ${fmtN(have(selected))}` : 'Você não tem',
            description: html`Aqui ${vizPrice(selected, neighbour)} · mercado ${sellPrice(selected)} <b>(+${extraPricePercent}%)</b>`,
          },
          html`
            <button class="btn plain" ?disabled=${maxCount <= 1} @click=${makeSellAction(maxCount)}>Tudo (${maxCount})</button>
          `,
          html`<button class="btn go" ?disabled=${maxCount < 1} @click=${makeSellAction(1)}>Vender 1</button>`,
        )
      : nothing,
  };
}

/** Lists what the neighbour buys. Shown if the player has none of it. */
const renderWishList = ({ name, wantedItems }: NeighbourDef) => html`
  <div class="none-here">
    <p>Você não tem nada que ${name.split(' ').at(-1)} queira comprar agora.</p>
    <p>Adora: ${wantedItems.map((item) => html`<span title=${itemName(item)}>${ico(item)}</span>`)}</p>
  </div>
`;

function renderContent() {
  const { neighbour } = panelState;
  if (!neighbour) return nothing;
  const talk = missaoTalk(neighbour.id);
  const hasStock = vizStock(neighbour).length > 0;
  if (panelState.tab === 'talk' && !talk) panelState.tab = 'buy';
  if (panelState.tab === 'buy' && !hasStock) panelState.tab = 'sell';
  const tabs = [
    ...(talk ? [{ key: 'talk' as PanelTab, label: 'Conversa', icon: 'fala' }] : []),
    ...(hasStock ? [{ key: 'buy' as PanelTab, label: 'Comprar', icon: 'barraca' }] : []),
    { key: 'sell' as PanelTab, label: 'Vender', icon: 'moeda' },
  ];
  const tabButtons = categoryTabs(tabs, panelState.tab, (tab) => makeTabAction(tab)());
  if (panelState.tab === 'talk')
    return html`<div class="board no-side"><div class="cats">${tabButtons}</div>${talk}</div>`;
  const { cards, details } =
    panelState.tab === 'buy' ? renderBuyTab(neighbour) : renderSellTab(neighbour);
  if (!cards.length)
    return html`<div class="board no-side"><div class="cats">${tabButtons}</div>${renderWishList(neighbour)}</div>`;
  const isLimitReached = panelState.tab === 'sell' && !vizLeft(neighbour.id);
  return cardBoard({
    id: `viz:${neighbour.id}:${panelState.tab}`,
    categoryColumn: tabButtons,
    cards,
    gridSize: goodsGridSize(),
    details,
    footer: isLimitReached
      ? html`<span>${neighbour.name} já comprou o que podia hoje. Volte amanhã!</span>`
      : nothing,
  });
}

function renderHead() {
  const { neighbour, tab, greetingNumber } = panelState;
  if (!neighbour) return nothing;
  const greetingText = lineText(neighbour.id, `g${greetingNumber}`);
  return renderTraderHeader({
    look: neighbour.look,
    greeting: greetingText ? `“${greetingText}”` : '',
    ...(tab === 'sell' && {
      demandText: `${plural(vizLeft(neighbour.id), 'item', 'itens')} hoje`,
      demandTooltip: 'Quanto ainda compra hoje',
    }),
  });
}

const panel = makePanel({
  id: 'vizPanel',
  title: () =>
    panelState.neighbour ? `${panelState.neighbour.name} · ${panelState.neighbour.place}` : '',
  isWide: true,
  headerContent: renderHead,
  draw: renderContent,
});

/**
 * Opens the panel for trading with a neighbour. Without `tab`, it shows the talk about a mission if there is one.
 * Otherwise it shows the tab for buying or selling, whichever was open last.
 */
export function vizPanelOpen(id: string, tab?: PanelTab): void {
  const neighbour = findNeighbour(id)?.neighbour;
  if (!neighbour) return;
  const lastTab: PanelTab = panelState.tab === 'sell' ? 'sell' : 'buy';
  setFields(panelState, {
    neighbour,
    selectedStockIndex: 0,
    selectedItem: '',
    tab: tab ?? (missaoTalk(id) ? 'talk' : lastTab),
  });
  panelState.greetingNumber = visitedNeighbours.has(id) ? pick([1, 2, 3]) : 1;
  visitedNeighbours.add(id);
  if (!panel.open()) return;
  countVisit({ k: 'vizVisita' });
  vizVoz(id, `g${panelState.greetingNumber}`);
}

/** Called when the player interacts with a neighbour: starts a conversation or opens the trade panel. */
export const openViz = hook((id: string): void => {
  const character = findNeighbour(id);
  if (!character) return;
  const { name, hasConversations } = character.neighbour;
  if (falaGuest() && !hasConversations) toast('Quem cuida da fazenda negocia com os vizinhos.');
  else if (vizAsleep()) toast(`${name} está dormindo. Volte de manhã.`);
  else if (hasConversations) falaTap(character);
  else if (!refuseTalkIfBusy(character)) vizPanelOpen(id);
});

SPOT_KINDS.viz = {
  use: (id) => openViz(id),
  buttonLabel: 'Conversar',
  isPerson: true,
  body: { radius: 0.5, height: 2.1 },
};

// the neighbour says goodbye when the player closes the panel by its cross or the backdrop
document.getElementById('vizPanel')?.addEventListener(
  'click',
  ({ target, currentTarget }) => {
    const isClosing = target === currentTarget || (target as Element).closest('.cross');
    if (isClosing && panelState.neighbour) vizVoz(panelState.neighbour.id, 'tchau');
  },
  true,
);

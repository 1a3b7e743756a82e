import { set } from '../../engine/core/set';
import { count, fmtN, plural } from '../../engine/core/texts';
import './panel.css';
import { html, nothing, type TemplateResult } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { onLeaveFarm } from '../../engine/core/later';
import { pick } from '../../engine/core/random';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { toast } from '../../farm/page';
import { SPOT_KINDS } from '../../farm/use';
import { board, card, catTabs, goodsGrid, side, stableOrder } from '../../shell/board';
import { sellPrice } from '../../shell/market/trade';
import { makePanel } from '../../shell/panels';
import { countVisit } from '../crossing/landed';
import { lineText } from '../speech/lines';
import { falaTap } from '../speech/near';
import { continueTalk, falaSay } from '../speech/say';
import { traderHead } from '../trade/head';
import { findNeighbour, type NeighbourDef, vizAsleep } from './neighbours';
import { falaGuest } from './tonico';
import { vizBuy, vizLeft, vizMult, vizPrice, vizSell, vizStock } from './trade';

declare module '../../farm/money' {
  interface Counters {
    vizVisita: number;
  }
}

type Tab = 'talk' | 'buy' | 'sell';

/** State of the panel. */
const shown = {
  v: null as NeighbourDef | null,
  tab: 'buy' as Tab,
  greeting: 1,
  /** the selected item on each tab */
  buy: 0,
  sell: '',
};

/** Neighbours visited since the farm was loaded: a first visit always gets the first greeting. */
const visited = new Set<string>();
onLeaveFarm(() => visited.clear());

/** Content of the panel's tab "Conversa" for a neighbour; null if no mission has something to say there. */
export const missaoTalk = hook((_id: string): TemplateResult | null => null);

// --- the neighbour's voice while the player trades ---

/** Minimum seconds between two lines of thanks. */
const THANKS_INTERVAL = 4;
const thanksPause = { until: 0 };

/** Makes a neighbour say a line for an event in the panel: greeting, thanks, daily limit reached, goodbye. */
export function vizVoz(id: string, kind: string): void {
  const site = findNeighbour(id);
  if (!site || (site.v.talker && !site.v.trade)) return;
  const thanks = kind === 'compra' || kind === 'vende';
  if (thanks && game.time < thanksPause.until) return;
  if (!/^g\d$/.test(kind)) thanksPause.until = game.time + THANKS_INTERVAL;
  const line = thanks ? pick([`${kind}1`, `${kind}2`]) : kind;
  falaSay(site, line, undefined, undefined, { bubble: kind === 'tchau' });
}

// --- the panel's content ---

const go = (tab: Tab) => () => {
  shown.tab = tab;
  panel.refresh();
};

function buyTab(neighbour: NeighbourDef) {
  const stock = vizStock(neighbour);
  const good = stock[shown.buy] ?? stock[0];
  const i = good ? stock.indexOf(good) : 0;
  const buy = (n: number) => () => {
    const paid = good !== undefined && game.coins >= good.price * n;
    vizBuy({ id: neighbour.id, i, n });
    if (paid) vizVoz(neighbour.id, 'compra');
    panel.refresh();
  };
  const button = (n: number) => html`
    <button class="btn ${n === 1 ? 'go' : 'plain'}" ?disabled=${!good || game.coins < good.price * n} @click=${buy(n)}>
      ${n === 1 ? 'Comprar' : `×${n}`}
    </button>
  `;
  return {
    cards: stock.map(({ id, name, short, icon, price }, at) =>
      card({
        key: id,
        icon,
        name: short ?? name,
        on: at === i,
        dim: game.coins < price,
        line: html`${ico('moeda', 's')}${price}`,
        press: () => {
          shown.buy = at;
          panel.refresh();
        },
      }),
    ),
    side: good
      ? side(
          {
            label: 'Sua compra',
            icon: good.icon,
            name: good.name,
            text: good.note,
            line: `${count(good.price, 'moeda')} cada`,
          },
          button(5),
          button(1),
        )
      : nothing,
  };
}

function sellTab(neighbour: NeighbourDef) {
  const held = neighbour.loves.filter((k) => have(k) > 0);
  const wanted = neighbour.tabela ? [...held, ...neighbour.loves.filter((k) => !have(k))] : held;
  const list = stableOrder(neighbour.id, wanted);
  const k = list.includes(shown.sell) ? shown.sell : (list[0] ?? '');
  const all = Math.min(have(k), vizLeft(neighbour.id));
  const sell = (n: number) => () => {
    if (n > 0) vizSell({ id: neighbour.id, k, n });
    vizVoz(neighbour.id, vizLeft(neighbour.id) > 0 ? 'vende' : 'cheia');
    panel.refresh();
  };
  const more = Math.round(100 * (vizMult(neighbour) - 1));
  return {
    cards: list.map((item) =>
      card({
        key: item,
        icon: item,
        name: itemName(item),
        on: item === k,
        dim: !have(item),
        line: html`${ico('moeda', 's')}${vizPrice(item, neighbour)}`,
        count: have(item) ? fmtN(have(item)) : undefined,
        press: () => {
          shown.sell = item;
          panel.refresh();
        },
      }),
    ),
    side: k
      ? side(
          {
            label: 'Sua venda',
            icon: k,
            name: itemName(k),
            line: have(k) ? `Você tem ${fmtN(have(k))}` : 'Você não tem',
            text: html`Aqui ${vizPrice(k, neighbour)} · mercado ${sellPrice(k)} <b>(+${more}%)</b>`,
          },
          html`
            <button class="btn plain" ?disabled=${all <= 1} @click=${sell(all)}>Tudo (${all})</button>
          `,
          html`<button class="btn go" ?disabled=${all < 1} @click=${sell(1)}>Vender 1</button>`,
        )
      : nothing,
  };
}

/** Shown if the player has nothing that the neighbour buys: what the neighbour would like. */
const wishList = ({ name, loves }: NeighbourDef) => html`
  <div class="none-here">
    <p>Você não tem nada que ${name.split(' ').at(-1)} queira comprar agora.</p>
    <p>Adora: ${loves.map((k) => html`<span title=${itemName(k)}>${ico(k)}</span>`)}</p>
  </div>
`;

function draw() {
  const { v: neighbour } = shown;
  if (!neighbour) return nothing;
  const talk = missaoTalk(neighbour.id);
  const sells = vizStock(neighbour).length > 0;
  if (shown.tab === 'talk' && !talk) shown.tab = 'buy';
  if (shown.tab === 'buy' && !sells) shown.tab = 'sell';
  const tabs = [
    ...(talk ? [{ key: 'talk' as Tab, label: 'Conversa', icon: 'fala' }] : []),
    ...(sells ? [{ key: 'buy' as Tab, label: 'Comprar', icon: 'barraca' }] : []),
    { key: 'sell' as Tab, label: 'Vender', icon: 'moeda' },
  ];
  const cats = catTabs(tabs, shown.tab, (tab) => go(tab)());
  if (shown.tab === 'talk')
    return html`<div class="board no-side"><div class="cats">${cats}</div>${talk}</div>`;
  const { cards, side: chosen } = shown.tab === 'buy' ? buyTab(neighbour) : sellTab(neighbour);
  if (!cards.length)
    return html`<div class="board no-side"><div class="cats">${cats}</div>${wishList(neighbour)}</div>`;
  const full = shown.tab === 'sell' && !vizLeft(neighbour.id);
  return board({
    id: `viz:${neighbour.id}:${shown.tab}`,
    cats,
    cards,
    grid: goodsGrid(),
    side: chosen,
    foot: full
      ? html`<span>${neighbour.name} já comprou o que podia hoje. Volte amanhã!</span>`
      : nothing,
  });
}

function head() {
  const { v: neighbour, tab, greeting } = shown;
  if (!neighbour) return nothing;
  const words = lineText(neighbour.id, `g${greeting}`);
  return traderHead({
    look: neighbour.look,
    says: words ? `“${words}”` : '',
    ...(tab === 'sell' && {
      takes: `${plural(vizLeft(neighbour.id), 'item', 'itens')} hoje`,
      title: 'Quanto ainda compra hoje',
    }),
  });
}

const panel = makePanel({
  id: 'vizPanel',
  title: () => (shown.v ? `${shown.v.name} · ${shown.v.place}` : ''),
  wide: true,
  head,
  draw,
});

/** Opens the trade panel with a neighbour, optionally on a certain tab. */
export function vizPanelOpen(id: string, tab?: Tab): void {
  const neighbour = findNeighbour(id)?.v;
  if (!neighbour) return;
  const last: Tab = shown.tab === 'sell' ? 'sell' : 'buy';
  set(shown, { v: neighbour, buy: 0, sell: '', tab: tab ?? (missaoTalk(id) ? 'talk' : last) });
  shown.greeting = visited.has(id) ? pick([1, 2, 3]) : 1;
  visited.add(id);
  if (!panel.open()) return;
  countVisit({ k: 'vizVisita' });
  vizVoz(id, `g${shown.greeting}`);
}

/** Called when the player interacts with a neighbour: starts a conversation or opens the trade panel. */
export const openViz = hook((id: string): void => {
  const site = findNeighbour(id);
  if (!site) return;
  const { name, talker } = site.v;
  if (falaGuest() && !talker) toast('Quem cuida da fazenda negocia com os vizinhos.');
  else if (vizAsleep()) toast(`${name} está dormindo. Volte de manhã.`);
  else if (talker) falaTap(site);
  else if (!continueTalk(site)) vizPanelOpen(id);
});

SPOT_KINDS.viz = { use: (id) => openViz(id), verb: 'Conversar', person: true, body: [0.5, 2.1] };

// the neighbour says goodbye when the player closes the panel by its cross or the backdrop
document.getElementById('vizPanel')?.addEventListener(
  'click',
  ({ target, currentTarget }) => {
    const left = target === currentTarget || (target as Element).closest('.cross');
    if (left && shown.v) vizVoz(shown.v.id, 'tchau');
  },
  true,
);

import '../items.css';
import './backpack.css';
import { html, nothing } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { waiting } from '../../farm/animals/homes';
import { bag, have, INV0 } from '../../farm/bag';
import { catOf, type ItemCat, isGoods, itemsOn } from '../../farm/items';
import { player } from '../../farm/player';
import { panelKey } from '../controls/keys';
import { canBar, counted, hotbar, SLOTS, slotName } from '../hotbar';
import { sellPrice } from '../market/trade';
import { makePanel } from '../panels';
import { bagView, renderBagDetail } from './detail';
import { dragIn, type Place } from './drag';
import {
  BAG_CAP,
  bagOrder,
  bagSwap,
  barPut,
  barSwap,
  barToBag,
  cellBadge,
  inGrid,
  itemTitle,
  syncBag,
} from './order';

const CAT_LIST: [cat: ItemCat | 'tudo', label: string, icon: string][] = [
  ['tudo', 'Tudo', 'mochila'],
  ['ferramentas', 'Ferramentas', 'machado'],
  ['sementes', 'Sementes', 'sem_milho'],
  ['colheita', 'Colheita', 'cenoura'],
  ['animais', 'Animais e pesca', 'ovo'],
  ['pratos', 'Pratos', 'torta'],
  ['materiais', 'Materiais', 'madeira'],
];

const itemsOf = (cat: ItemCat | 'tudo') =>
  cat === 'tudo' ? bagOrder.filter(Boolean) : itemsOn(cat).filter(inGrid);

const panel = makePanel({ id: 'bag', title: 'Mochila', icon: 'mochila', head: drawTop, draw });
const redraw = () => panel.refresh();

/** Opens the backpack, on an item and a category if they are named. */
export function openBag(item?: string, cat?: ItemCat): void {
  Object.assign(bagView, { pick: '', move: -1 });
  if (item) bagView.sel = item;
  if (cat) bagView.cat = cat;
  panel.open();
}

// --- drawing ---

function drawTop() {
  return html`
    <p class="bag-hint">
      Arraste os itens para organizar do seu jeito. Clique num item para ver os detalhes.
      <span><kbd>Tab</kbd> fecha.</span>
    </p>
  `;
}

function draw() {
  syncBag();
  const { cat, move } = bagView;
  return html`
    <div class="bag-layout" ${ref(bindDrag)}>
      ${drawBar()}
      <div id="bagCats" class="cats">${CAT_LIST.map(drawTab)}</div>
      <div class="bag-places">
        <h3>
          ${CAT_LIST.find(([c]) => c === cat)?.[1]}
          <small>${itemsOf('tudo').length}/${BAG_CAP} espaços</small>
        </h3>
        <div id="bagGrid" class=${move < 0 ? '' : 'moving'}>${drawCells(cat)}</div>
      </div>
      <aside id="bagItem" class="card">${renderBagDetail(redraw)}</aside>
    </div>
    ${drawSums()}
  `;
}

/** A pointer's press is answered by the dragging; this is for keys. */
const onKey = (place: Place) => (e: MouseEvent) => {
  if (e.detail !== 0) return;
  tap(place);
};

function drawBar() {
  const { pick } = bagView;
  return html`
    <div id="bagBar">
      <b>Barra</b>
      ${SLOTS.map(({ key, tool, name }, i) => {
        const looks = [
          key ? '' : 'none',
          key && player.tool === tool ? 'held' : '',
          pick && canBar(pick) && key !== pick ? 'target' : '',
        ];
        return html`
          <button
            class="slot ${looks.join(' ')}"
            data-bar=${i}
            title=${name}
            @click=${onKey({ bar: true, i })}
          >
            <kbd>${i + 1}</kbd>${key ? ico(key) : nothing}
            <span class="count">${key && counted(key) ? `x${have(key)}` : ''}</span>
          </button>
        `;
      })}
      <small>
        ${
          pick
            ? html`Toque num espaço para pôr <b>${slotName(pick).toLowerCase()}</b>`
            : 'Arraste itens para cá'
        }
      </small>
      <span class="room">${itemsOf('tudo').length}/${BAG_CAP}</span>
    </div>
  `;
}

function drawTab([cat, label, icon]: (typeof CAT_LIST)[number]) {
  const choose = () => {
    bagView.cat = cat;
    redraw();
  };
  return html`
    <button
      class="tab ${cat === bagView.cat ? 'on' : ''}"
      data-cat=${cat}
      title=${label}
      aria-pressed=${cat === bagView.cat}
      @click=${choose}
    >
      ${ico(icon)}<span>${label}</span><i>${itemsOf(cat).length}</i>
    </button>
  `;
}

/** All places, or those that hold something of the category. */
function drawCells(cat: ItemCat | 'tudo') {
  const places = bagOrder
    .map((k, i) => ({ k, i }))
    .filter(({ k }) => cat === 'tudo' || catOf(k) === cat);
  if (!places.length) return html`<p class="none-here">Nada nesta categoria ainda.</p>`;
  return places.map(
    ({ k, i }) => html`
      <button
        class="slot ${k ? '' : 'none'} ${k && k === bagView.sel ? 'sel' : ''} ${i === bagView.move ? 'from' : ''}"
        data-slot=${i}
        title=${k ? itemTitle(k) : ''}
        tabindex=${k || bagView.move >= 0 ? 0 : -1}
        @click=${onKey({ bar: false, i })}
      >
        ${k ? ico(k) : nothing}<span class="count">${k ? cellBadge(k) : ''}</span>
      </button>
    `,
  );
}

function drawSums() {
  const worth = Object.keys(INV0)
    .filter(isGoods)
    .reduce((sum, k) => sum + (bag.inv[k] ?? 0) * sellPrice(k), 0);
  const homeless = Object.entries(waiting).filter(([, n]) => n > 0);
  return html`
    <footer id="bagSums">
      <span>${ico('moeda', 's')} <b>${fmtN(game.coins)}</b> moedas</span>
      <span><b>${fmtN(worth)}</b> em itens para vender</span>
      ${homeless.map(([kind, n]) => html`<span>${ico(kind, 's')} <b>${n}</b> sem abrigo</span>`)}
    </footer>
  `;
}

// --- pressing and dragging ---

function tap({ bar, i }: Place) {
  const k = (bar ? hotbar[i] : bagOrder[i]) ?? '';
  const { pick, move } = bagView;
  if (bar) {
    const lays = pick && canBar(pick) && k !== pick;
    if (lays) barPut(pick, i);
    bagView.sel = lays ? pick : k;
    bagView.pick = lays ? '' : k;
  } else if (move >= 0) {
    bagView.sel = bagOrder[move] ?? '';
    bagView.move = -1;
    if (move !== i) bagSwap(move, i);
  } else if (k) {
    bagView.sel = k;
    bagView.pick = canBar(k) ? k : '';
  }
  redraw();
}

function drop(from: Place, to: Place | null) {
  if (to && to.bar === from.bar && to.i === from.i) return;
  const k = (from.bar ? hotbar[from.i] : bagOrder[from.i]) ?? '';
  if (from.bar) {
    if (to?.bar) barSwap(from.i, to.i);
    else barToBag(from.i, to?.i);
  } else if (to?.bar) barPut(k, to.i);
  else if (to) bagSwap(from.i, to.i);
  else return;
  bagView.sel = k;
}

function done() {
  bagView.pick = '';
  redraw();
}

function bindDrag(area?: Element) {
  if (area instanceof HTMLElement) dragIn(area, { tap, drop, done });
}

panelKey('tab', panel.isOpen, () => openBag());

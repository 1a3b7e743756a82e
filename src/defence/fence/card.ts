import './card.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { playerLevel } from '../../engine/world/land';
import { have } from '../../farm/bag';
import { materialName } from '../../farm/items';
import { closePanels } from '../../farm/page';
import { costChips } from '../../shell/building/costs';
import { makePanel } from '../../shell/panels';
import { forHands } from '../../shell/words';
import { findPiece } from './fence';
import { firstShort, fixCost, gateCost, lacking, upPrice } from './hammer';
import { damaged, type FencePiece, hpPct, pieceMax, tierOf } from './piece';
import { fenceWorkStart } from './work';

/** Names of the tiers, for a piece of fence and for a gate. */
const FC_NAME = ['', 'Madeira', 'Reforçada', 'Pedra', 'Muro reforçado'];
const FC_GNAME = ['', 'Madeira', 'Reforçado', 'Ferro', 'Lanças'];

/** Where to get each material. */
const WHERE_TIP: Record<string, string> = {
  madeira: 'Madeira: corte árvores com o machado.',
  pedra: 'Pedra: quebre pedras com a picareta.',
  cobre: 'Cobre: quebre as pedras verdes dentro da mina.',
  ferro: 'Ferro: no salão do fundo da mina.',
};

type Price = ReturnType<typeof gateCost>;

/** Id of the piece shown. Only the id, because buying land may remove the piece while the card is open. */
const shown = { id: '' };

const panel = makePanel({
  id: 'fencePanel',
  title: () => {
    const p = findPiece(shown.id);
    if (!p?.built) return 'Colocar portão';
    return p.kind === 'gate' ? 'Melhorar portão' : 'Melhorar cerca';
  },
  icon: 'martelo',
  draw: () => {
    const p = findPiece(shown.id);
    if (!p) return nothing;
    return html`<div id="fcBody" class="fence-card">${p.built ? better(p) : newGate(p)}</div>`;
  },
});

export function openFence(p: FencePiece): void {
  shown.id = p.id;
  panel.open();
}

/** Closes the card when its piece no longer exists. */
export function checkCard(): void {
  if (panel.isOpen() && !findPiece(shown.id)) closePanels();
}

/** Renders one tier of the piece: its picture, its name and its hit points. */
const side = (p: FencePiece, tier: number, next = false) => {
  const gate = p.kind === 'gate';
  return html`
    <figure class=${next ? 'next' : ''}>
      ${ico(`${gate ? 'portao' : 'cerca'}${tier}`)}
      <figcaption>${(gate ? FC_GNAME : FC_NAME)[tier]}</figcaption>
      <b class="shield" title="Quanto aguenta">${pieceMax(p, tier)}</b>
    </figure>
  `;
};

const needRow = (icon: string, name: string, needed: number, there: number) => html`
  <li class=${there < needed ? 'miss' : ''}>
    ${ico(icon)}<span>${name}</span><b>${fmtN(needed)}</b><small>você tem ${fmtN(Math.floor(there))}</small>
  </li>
`;

const needRows = ({ cost, coins }: Price) => html`
  <section class="needs">
    <h3>Precisa de</h3>
    <ul>
      ${Object.entries(cost).map(([k, n]) => needRow(k, materialName(k), n, have(k)))}
      ${coins > 0 ? needRow('moeda', 'Moedas', coins, game.coins) : nothing}
    </ul>
  </section>
`;

const tip = (price: Price) => {
  const text = WHERE_TIP[firstShort(price) ?? ''];
  return text ? html`<p class="tip">${text}</p>` : nothing;
};

const go = (label: string, able: boolean, run: () => void) => html`
  <button id="fcGo" class="btn sun" ?disabled=${!able} @click=${run}>${ico('martelo', 's')}${label}</button>
`;

const newGate = (p: FencePiece) => {
  const price = gateCost();
  const able = !lacking(price);
  return html`
    <div class="change">
      ${side(p, 1, true)}
      <p>${forHands('Você abre e fecha tocando nele.')} Seus trabalhadores também passam; os bichos, não.</p>
    </div>
    ${needRows(price)}
    <footer>${go('Colocar portão', able, () => fenceWorkStart(p, 'gate'))}${able ? nothing : tip(price)}</footer>
  `;
};

function better(p: FencePiece) {
  const price = upPrice(p);
  if (!price)
    return html`${repair(p)}<div class="change">${side(p, p.tier)}<p>Já está no nível máximo</p></div>`;
  const { lvl } = tierOf(p.tier + 1);
  const locked = playerLevel() < lvl;
  const able = !lacking(price);
  return html`
    ${repair(p)}
    <div class="change">${side(p, p.tier)}<i class="to" aria-hidden="true"></i>${side(p, p.tier + 1, true)}</div>
    ${needRows(price)}
    <footer>
      ${go(locked ? `Libera no nível ${lvl}` : 'Melhorar', able && !locked, () => fenceWorkStart(p, 'up'))}
      ${locked ? html`<p class="tip">Você está no nível ${playerLevel()}.</p>` : able ? nothing : tip(price)}
    </footer>
  `;
}

/** Renders the repair section, for a piece that was damaged while the card was open. */
function repair(p: FencePiece) {
  if (!damaged(p)) return nothing;
  const price = fixCost(p);
  return html`
    <section class="repair">
      <b>${p.broken ? 'Quebrado!' : `Estragado · ${Math.ceil(p.hp)}/${p.max}`}</b>
      <i style="--left:${hpPct(p)}%"></i>
      <span class="costs">${costChips(price.cost)}</span>
      <button id="fcFix1" class="btn" ?disabled=${lacking(price) !== ''} @click=${() => fenceWorkStart(p, 'fix')}>
        Consertar
      </button>
    </section>
  `;
}

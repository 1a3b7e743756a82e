import './card.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { playerLevel } from '../../engine/world/land';
import { have } from '../../farm/bag';
import { shortItemName } from '../../farm/items';
import { costChips } from '../../shell/building/costs';
import { makePanel } from '../../shell/panels';
import { adaptTextToControls } from '../../shell/words';
import { findPiece } from './fence';
import {
  firstMissingMaterial,
  fixCost,
  gateCost,
  missingForFenceWorkText,
  upPrice,
} from './hammer';
import { fenceWorkStart } from './hammering';
import { type FencePiece, fenceTier, hpPct, isDamaged, pieceMax } from './piece';

/** Names of the tiers (1 to 4) of a piece of fence. */
const FC_NAME = ['', 'Madeira', 'Reforçada', 'Pedra', 'Muro reforçado'];
/** Names of the tiers (1 to 4) of a gate. */
const FC_GNAME = ['', 'Madeira', 'Reforçado', 'Ferro', 'Lanças'];

/** Hints that tell the player where to get each material. */
const WHERE_TIP: Record<string, string> = {
  madeira: 'Madeira: corte árvores com o machado.',
  pedra: 'Pedra: quebre pedras com a picareta.',
  cobre: 'Cobre: quebre as pedras verdes dentro da mina.',
  ferro: 'Ferro: no salão do fundo da mina.',
};

type Price = ReturnType<typeof gateCost>;

/**
 * Id of the piece of fence that the panel shows. The piece itself may disappear while the panel is open, because the
 * farm gets new land there.
 */
const shownPiece = { id: '' };

const fencePanel = makePanel({
  id: 'fencePanel',
  title: () => {
    const piece = findPiece(shownPiece.id);
    if (!piece?.built) return 'Colocar portão';
    return piece.kind === 'gate' ? 'Melhorar portão' : 'Melhorar cerca';
  },
  icon: 'martelo',
  draw: () => {
    const piece = findPiece(shownPiece.id);
    if (!piece) return nothing;
    return html`<div id="fcBody" class="fence-card">${piece.built ? upgradeCard(piece) : newGateCard(piece)}</div>`;
  },
  isObsolete: () => !findPiece(shownPiece.id),
});

/** Opens the panel for upgrading a piece of fence or for building a gate. */
export function openFence(piece: FencePiece): void {
  shownPiece.id = piece.id;
  fencePanel.open();
}

/** Renders one tier of the piece: its picture, its name and its hit points. */
const renderTier = (piece: FencePiece, tier: number, isNext = false) => {
  const isGate = piece.kind === 'gate';
  return html`
    <figure class=${isNext ? 'next' : ''}>
      ${ico(`${isGate ? 'portao' : 'cerca'}${tier}`)}
      <figcaption>${(isGate ? FC_GNAME : FC_NAME)[tier]}</figcaption>
      <b class="shield" title="Quanto aguenta">${pieceMax(piece, tier)}</b>
    </figure>
  `;
};

const needRow = (icon: string, name: string, needed: number, available: number) => html`
  <li class=${available < needed ? 'miss' : ''}>
    ${ico(icon)}<span>${name}</span><b>${fmtN(needed)}</b><small>você tem ${fmtN(Math.floor(available))}</small>
  </li>
`;

const needRows = ({ cost, coins }: Price) => html`
  <section class="needs">
    <h3>Precisa de</h3>
    <ul>
      ${Object.entries(cost).map(([material, count]) => needRow(material, shortItemName(material), count, have(material)))}
      ${coins > 0 ? needRow('moeda', 'Moedas', coins, game.coins) : nothing}
    </ul>
  </section>
`;

const materialTip = (price: Price) => {
  const text = WHERE_TIP[firstMissingMaterial(price) ?? ''];
  return text ? html`<p class="tip">${text}</p>` : nothing;
};

const workButton = (label: string, isAffordable: boolean, onClick: () => void) => html`
  <button id="fcGo" class="btn sun" ?disabled=${!isAffordable} @click=${onClick}>${ico('martelo', 's')}${label}</button>
`;

const newGateCard = (piece: FencePiece) => {
  const price = gateCost();
  const isAffordable = !missingForFenceWorkText(price);
  return html`
    <div class="change">
      ${renderTier(piece, 1, true)}
      <p>${adaptTextToControls('Você abre e fecha tocando nele.')} Seus trabalhadores também passam; os bichos, não.</p>
    </div>
    ${needRows(price)}
    <footer>${workButton('Colocar portão', isAffordable, () => fenceWorkStart(piece, 'gate'))}${isAffordable ? nothing : materialTip(price)}</footer>
  `;
};

function upgradeCard(piece: FencePiece) {
  const price = upPrice(piece);
  if (!price)
    return html`${repairSection(piece)}<div class="change">${renderTier(piece, piece.tier)}<p>Já está no nível máximo</p></div>`;
  const { requiredLevel } = fenceTier(piece.tier + 1);
  const isLocked = playerLevel() < requiredLevel;
  const isAffordable = !missingForFenceWorkText(price);
  return html`
    ${repairSection(piece)}
    <div class="change">${renderTier(piece, piece.tier)}<i class="to" aria-hidden="true"></i>${renderTier(piece, piece.tier + 1, true)}</div>
    ${needRows(price)}
    <footer>
      ${workButton(isLocked ? `Libera no nível ${requiredLevel}` : 'Melhorar', isAffordable && !isLocked, () => fenceWorkStart(piece, 'up'))}
      ${isLocked ? html`<p class="tip">Você está no nível ${playerLevel()}.</p>` : isAffordable ? nothing : materialTip(price)}
    </footer>
  `;
}

/**
 * Renders the repair section if the piece is damaged. That happens only while the panel is open, because a click on a
 * piece that is already damaged repairs it without opening the panel.
 */
function repairSection(piece: FencePiece) {
  if (!isDamaged(piece)) return nothing;
  const price = fixCost(piece);
  return html`
    <section class="repair">
      <b>${piece.broken ? 'Quebrado!' : `Estragado · ${Math.ceil(piece.hp)}/${piece.maxHp}`}</b>
      <i style="--left:${hpPct(piece)}%"></i>
      <span class="costs">${costChips(price.cost)}</span>
      <button id="fcFix1" class="btn" ?disabled=${missingForFenceWorkText(price) !== ''} @click=${() => fenceWorkStart(piece, 'fix')}>
        Consertar
      </button>
    </section>
  `;
}

/*
 * Turns the data of one tracker card into a lit-html template: title with step dots, rows of goods
 * or tasks, the next instruction and the prize. rtCartao puts these parts together and reads the
 * card without changing it. The instruction also depends on live state, such as whether the player
 * is in the mine, uses touch or must wait for a hint, so the same card can give different text
 * later.
 */
import { html, nothing } from 'lit-html';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { itemCountText } from '../../farm/items';
import { distanceToPlayerOnFarm, inside } from '../../farm/player';
import { dicaFalta } from '../../places/story/mission';
import { touch } from '../../shell/controls/touch';
import { adaptTextToControls } from '../../shell/words';
import { hasAllGoods, isRowComplete, type TrackerCard, type TrackerRow } from './cards';

// HTML of a card in the tracker, the list of accepted missions and orders on the screen.

const rowHtml = (row: TrackerRow) =>
  'txt' in row
    ? html`<span class="rt-row tarefa">${row.txt}</span>`
    : html`
        <span class=${isRowComplete(row) ? 'rt-row ok' : 'rt-row'}>
          ${ico(row.item, 's')}<span>${row.name}</span><b>${row.have}/${row.need}</b>
        </span>
      `;

/**
 * Progress [2, 5] gives the title "Etapa 3 de 5", two finished dots, a current one and two plain
 * ones. Cards with a single step, such as orders, get no dots.
 */
const stepDots = ([stepIndex, stepCount]: TrackerCard['progress']) =>
  stepCount < 2
    ? nothing
    : html`
        <span class="rt-dots" title="Etapa ${stepIndex + 1} de ${stepCount}">
          ${Array.from({ length: stepCount }, (_, i) => html`<i class=${i < stepIndex ? 'feita' : i === stepIndex ? 'agora' : ''}></i>`)}
        </span>
      `;

/**
 * The distance is measured on the farm, so it is left out while the player is in the mine.
 */
const distanceHtml = ({ destination }: TrackerCard) =>
  destination && !inside.inMine
    ? html`<small>${Math.round(distanceToPlayerOnFarm(destination))} m</small>`
    : nothing;

/** Renders where the player has to go next. Phones hide the parts in `<i>`, because they have no room for them. */
function instructionHtml(card: TrackerCard) {
  const { recipient } = card;
  const isCardReady = hasAllGoods(card);
  const recipientHtml =
    recipient &&
    html`${recipient.article} <b>${recipient.name}</b>${recipient.location ? html` <em>${recipient.location}</em>` : nothing}`;
  // Missing ores come before the recipient, since the player can't deliver until they have been
  // mined.
  if (card.missingOreNames && !isCardReady) {
    return html`<i>Buscar </i><b>${card.missingOreNames}</b> na <b>mina</b>${touch.on ? nothing : distanceHtml(card)}`;
  }
  // Only rows of goods have `need`. An order to pass on a message has a recipient but a row in
  // words, so it falls through to "Fale com".
  if (recipient && card.rows.some((row) => 'need' in row)) {
    return html`<i>${isCardReady ? 'Tudo pronto! Entregue para ' : 'Entregar para '}</i>${recipientHtml}${distanceHtml(card)}`;
  }
  if (recipient) return html`<i>Fale com </i>${recipientHtml}`;
  // The name can be an empty string, which `||` also replaces with "o destino"; `??` would keep
  // it.
  if (card.destination)
    return html`<i>Ir até </i><b>${card.destinationName || 'o destino'}</b>${distanceHtml(card)}`;
  if (!card.isDestinationSecret) return nothing;
  const timeUntilHint = dicaFalta();
  // While the wait lasts, the card counts down; at zero it invites the player to tap for a hint.
  return timeUntilHint > 0
    ? `Procure por perto · dica em ${fmtTime(timeUntilHint)}`
    : adaptTextToControls('Toque aqui para pedir uma dica');
}

/**
 * Parts missing from the reward default to zero or to no items, and a zero amount isn't shown.
 */
const prizeHtml = ({ reward: { coins = 0, xp = 0, items = {} } }: TrackerCard) => html`
  <span class="rt-prize">
    Prêmio ${coins ? html`<b>${ico('moeda', 's')}${fmtN(coins)}</b>` : nothing}
    ${xp ? html`<b>${xp} XP</b>` : nothing}
    ${Object.entries(items).map(([item, count]) => html`<b>${itemCountText(count, item)}</b>`)}
  </span>
`;

/** Renders the card of a mission or an order. A new card slides in. */
export function rtCartao(
  card: TrackerCard,
  isNew: boolean,
  isPulsing: boolean,
  onClick: () => void,
) {
  // Rendered before the template, so that the goal's element can be left out when there is no
  // instruction.
  const instructionContent = instructionHtml(card);
  const classes = [
    'rt-card',
    card.kind,
    hasAllGoods(card) && 'pronto',
    isNew && 'nova',
    isPulsing && 'pulsa',
  ];
  return html`
    <button class=${classes.filter(Boolean).join(' ')} data-id=${card.id} @click=${onClick}>
      <span class="rt-title"><b class="rt-tx">${card.title}</b>${stepDots(card.progress)}</span>
      <span class="rt-rows">${card.rows.map(rowHtml)}</span>
      ${instructionContent === nothing ? nothing : html`<span class="rt-goal">${instructionContent}</span>`}${prizeHtml(card)}
    </button>
  `;
}

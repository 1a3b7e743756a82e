import { html, nothing } from 'lit-html';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { itemCountText } from '../../farm/items';
import { distanceToOutdoorPos, inside } from '../../farm/player';
import { dicaFalta } from '../../places/story/mission';
import { touch } from '../../shell/controls/touch';
import { textForControls } from '../../shell/words';
import { isReady, isThere, type TrackerCard, type TrackerRow } from './cards';

// HTML of a card of the tracker.

const rowHtml = (row: TrackerRow) =>
  'txt' in row
    ? html`<span class="rt-row tarefa">${row.txt}</span>`
    : html`
        <span class=${isThere(row) ? 'rt-row ok' : 'rt-row'}>
          ${ico(row.k, 's')}<span>${row.nome}</span><b>${row.have}/${row.need}</b>
        </span>
      `;

const dots = ([now, all]: TrackerCard['etapa']) =>
  all < 2
    ? nothing
    : html`
        <span class="rt-dots" title="Etapa ${now + 1} de ${all}">
          ${Array.from({ length: all }, (_, i) => html`<i class=${i < now ? 'feita' : i === now ? 'agora' : ''}></i>`)}
        </span>
      `;

const far = ({ to }: TrackerCard) =>
  to && !inside.inMine ? html`<small>${Math.round(distanceToOutdoorPos(to))} m</small>` : nothing;

/** Where the player has to go next. Phones hide the parts in `<i>`, because they have no room for them. */
function goal(card: TrackerCard) {
  const { alvo } = card;
  const pronto = isReady(card);
  const who =
    alvo &&
    html`${alvo.art} <b>${alvo.nome}</b>${alvo.onde ? html` <em>${alvo.onde}</em>` : nothing}`;
  if (card.busca && !pronto) {
    return html`<i>Buscar </i><b>${card.busca}</b> na <b>mina</b>${touch.on ? nothing : far(card)}`;
  }
  if (alvo && card.rows.some((row) => 'need' in row)) {
    return html`<i>${pronto ? 'Tudo pronto! Entregue para ' : 'Entregar para '}</i>${who}${far(card)}`;
  }
  if (alvo) return html`<i>Fale com </i>${who}`;
  if (card.to) return html`<i>Ir até </i><b>${card.rotulo || 'o destino'}</b>${far(card)}`;
  if (!card.secreto) return nothing;
  const wait = dicaFalta();
  return wait > 0
    ? `Procure por perto · dica em ${fmtTime(wait)}`
    : textForControls('Toque aqui para pedir uma dica');
}

const prize = ({ premio: { coins = 0, xp = 0, items = {} } }: TrackerCard) => html`
  <span class="rt-prize">
    Prêmio ${coins ? html`<b>${ico('moeda', 's')}${fmtN(coins)}</b>` : nothing}
    ${xp ? html`<b>${xp} XP</b>` : nothing}
    ${Object.entries(items).map(([k, n]) => html`<b>${itemCountText(n, k)}</b>`)}
  </span>
`;

/** Renders a card. `nova` slides it in, `pulsa` lets it pulse. */
export function rtCartao(card: TrackerCard, nova: boolean, pulsa: boolean, mark: () => void) {
  const next = goal(card);
  const looks = ['rt-card', card.tipo, isReady(card) && 'pronto', nova && 'nova', pulsa && 'pulsa'];
  return html`
    <button class=${looks.filter(Boolean).join(' ')} data-id=${card.id} @click=${mark}>
      <span class="rt-title"><b class="rt-tx">${card.titulo}</b>${dots(card.etapa)}</span>
      <span class="rt-rows">${card.rows.map(rowHtml)}</span>
      ${next === nothing ? nothing : html`<span class="rt-goal">${next}</span>`}${prize(card)}
    </button>
  `;
}

import { html, nothing } from 'lit-html';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { countOf } from '../../farm/items';
import { fromOutdoorPos, inside } from '../../farm/player';
import { dicaFalta } from '../../places/story/mission';
import { touch } from '../../shell/controls/touch';
import { forHands } from '../../shell/words';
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
  to && !inside.inMine ? html`<small>${Math.round(fromOutdoorPos(to))} m</small>` : nothing;

/** Where the player has to go next. Phones hide the parts in `<i>`, because they have no room for them. */
function goal(c: TrackerCard) {
  const { alvo } = c;
  const pronto = isReady(c);
  const who =
    alvo &&
    html`${alvo.art} <b>${alvo.nome}</b>${alvo.onde ? html` <em>${alvo.onde}</em>` : nothing}`;
  if (c.busca && !pronto) {
    return html`<i>Buscar </i><b>${c.busca}</b> na <b>mina</b>${touch.on ? nothing : far(c)}`;
  }
  if (alvo && c.rows.some((row) => 'need' in row)) {
    return html`<i>${pronto ? 'Tudo pronto! Entregue para ' : 'Entregar para '}</i>${who}${far(c)}`;
  }
  if (alvo) return html`<i>Fale com </i>${who}`;
  if (c.to) return html`<i>Ir até </i><b>${c.rotulo || 'o destino'}</b>${far(c)}`;
  if (!c.secreto) return nothing;
  const wait = dicaFalta();
  return wait > 0
    ? `Procure por perto · dica em ${fmtTime(wait)}`
    : forHands('Toque aqui para pedir uma dica');
}

const prize = ({ premio: { coins = 0, xp = 0, items = {} } }: TrackerCard) => html`
  <span class="rt-prize">
    Prêmio ${coins ? html`<b>${ico('moeda', 's')}${fmtN(coins)}</b>` : nothing}
    ${xp ? html`<b>${xp} XP</b>` : nothing}
    ${Object.entries(items).map(([k, n]) => html`<b>${countOf(n, k)}</b>`)}
  </span>
`;

/** Renders a card. `nova` slides it in, `pulsa` lets it pulse. */
export function rtCartao(c: TrackerCard, nova: boolean, pulsa: boolean, mark: () => void) {
  const next = goal(c);
  const looks = ['rt-card', c.tipo, isReady(c) && 'pronto', nova && 'nova', pulsa && 'pulsa'];
  return html`
    <button class=${looks.filter(Boolean).join(' ')} data-id=${c.id} @click=${mark}>
      <span class="rt-title"><b class="rt-tx">${c.titulo}</b>${dots(c.etapa)}</span>
      <span class="rt-rows">${c.rows.map(rowHtml)}</span>
      ${next === nothing ? nothing : html`<span class="rt-goal">${next}</span>`}${prize(c)}
    </button>
  `;
}

import './panel.css';
import { html, nothing } from 'lit-html';
import { falta, fmtN, plural, withArticle } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { makePanel } from '../../shell/panels';
import { textForControls } from '../../shell/words';
import { CRIA } from '../kinds';
import { criaIcone } from '../looks/model';
import { criaTemMacho } from '../places';
import {
  CHOC_CAP,
  CHOC_CHANCE,
  chocFalta,
  chocPoe,
  chocTira,
  type HatchSlot,
  hatcheryOf,
  isHatching,
} from './hatching';

/** Id of the hatchery whose panel is open. */
let openHatchery = 0;

const slots = () => hatcheryOf(openHatchery)?.choc ?? [];

const panel = makePanel({
  id: 'chocPanel',
  title: 'Chocadeira',
  icon: 'b_chocadeira',
  draw: () => html`
    <p class="choc-line">
      <b>${slots().length} de ${CHOC_CAP} lugares</b> · cada ovo tem ${CHOC_CHANCE * 100}% de chance · ovo
      colocado fica trancado até o fim
    </p>
    <div id="chocSlots">
      ${Array.from({ length: CHOC_CAP }, (_, n) => slotTile(slots()[n], n))}
    </div>
    <div id="chocEggs">${Object.keys(CRIA).map(eggCard)}</div>
  `,
});

export function chocOpen(id: number): void {
  if (!hatcheryOf(id)) return;
  openHatchery = id;
  panel.open();
}

/** Returns a handler that calls `work` and redraws the panel. */
const andRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

const padlock = () => html`
  <svg class="choc-lock" viewBox="0 0 16 18" role="img" aria-label="Trancado">
    <path d="M4.5 8V5.5a3.5 3.5 0 0 1 7 0V8" fill="none" stroke="currentColor" stroke-width="2" />
    <rect x="2" y="8" width="12" height="9" rx="2" fill="currentColor" />
  </svg>
`;

function slotTile(slot: HatchSlot | undefined, n: number) {
  if (!slot) return html`<div class="choc-slot none">${ico('ovo')}<small>vazio</small></div>`;
  const { k, t, p, x } = slot;
  const egg = itemName(k).replace(/^Ovo de /, '');
  const [name, line] = p
    ? ['Chocou!', textForControls('toque para levar')]
    : x
      ? ['Não chocou', textForControls('toque para limpar')]
      : [egg.charAt(0).toUpperCase() + egg.slice(1), falta(chocFalta(slot))];
  return html`
    <button class="choc-slot ${p ? 'born' : x ? 'lost' : ''}" data-slot=${n} @click=${andRefresh(() => chocTira(openHatchery, n))}>
      ${ico(p ? criaIcone({ type: t, bb: 1 }) : k)}${isHatching(slot) ? padlock() : nothing}
      <b>${name}</b><small>${line}</small>
    </button>
  `;
}

function eggCard(type: string) {
  const { ovo: k, m, choca = 1 } = CRIA[type] ?? {};
  if (!k || !m) return nothing;
  const n = have(k);
  const room = CHOC_CAP - slots().length;
  const hasMale = criaTemMacho(type);
  const canAdd = n > 0 && hasMale && room > 0;
  const note = !hasMale
    ? `falta ${withArticle(m)}`
    : room < 1
      ? 'chocadeira cheia'
      : `choca em ${plural(choca, 'dia', 'dias')}`;
  return html`
    <article class="card ${canAdd ? '' : 'dim'}">
      ${ico(k)}
      <h3>${itemName(k)}</h3>
      <p>Você tem ${fmtN(n)} · ${note}</p>
      <div>
        <button class="btn" data-egg=${k} ?disabled=${!canAdd} @click=${andRefresh(() => chocPoe(openHatchery, k))}>
          Colocar
        </button>
        <button
          class="btn plain"
          data-fill=${k}
          ?disabled=${!canAdd || n < 2 || room < 2}
          @click=${andRefresh(() => chocPoe(openHatchery, k, true))}
        >
          Encher
        </button>
      </div>
    </article>
  `;
}

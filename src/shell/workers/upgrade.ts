import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import {
  HOUSE_UP,
  houseUpCost,
  houseUpLocked,
  houseUpLvl,
  houseUpOk,
} from '../../farm/workers/house-up';
import { workHouse } from '../../farm/workers/worker';

/** The icon of the workers' house at a level. */
export const houseIcon = (lvl: number) =>
  lvl < 2 ? 'b_casa_trab' : `b_casa_trab${Math.min(lvl, 6)}`;

/** On what isn't open yet. */
export const padlock = html`
  <svg class="wk-lock" viewBox="0 0 40 40" aria-hidden="true">
    <path d="M13 19v-6a7 7 0 0 1 14 0v6" fill="none" stroke="#8a6a44" stroke-width="4" />
    <rect x="8" y="18" width="24" height="17" rx="5" fill="#d8b27c" stroke="#8a6a44" stroke-width="3" />
    <path d="M20 24v5" stroke="#8a6a44" stroke-width="4" stroke-linecap="round" />
  </svg>
`;

const chip = (icon: string, n: number, held: number) =>
  html`<span class="chip ${held < n ? 'short' : ''}">${ico(icon, 's')}${fmtN(n)}</span>`;

/** The next level of the workers' house, and what it takes. */
export function renderHouseUp(_redraw: () => void) {
  const house = workHouse();
  if (!house) return nothing;
  const { lvl } = house;
  const row = HOUSE_UP[lvl + 1];
  if (!row) {
    return html`
      <section id="houseUp" class="card">
        ${ico(houseIcon(lvl))}
        <b>Casa no máximo</b><span>Nível ${lvl}: cabem ${lvl} trabalhadores</span>
      </section>
    `;
  }
  const locked = houseUpLocked(lvl + 1);
  return html`
    <section id="houseUp" class="card ${locked ? 'dim' : houseUpOk(row) ? 'ready' : ''}">
      ${ico(houseIcon(lvl + 1))}
      <b>Casa nível ${lvl + 1}</b>
      <span>+1 vaga${lvl + 1 === 4 ? (locked ? ', com 2º andar' : ' · ganha o 2º andar') : ''}</span>
      ${
        locked
          ? html`<em class="chip">${padlock}Nv ${houseUpLvl(lvl + 1)}</em>`
          : html`
              <p class="chips">
                ${Object.entries(houseUpCost(row)).map(([k, n]) => chip(k, n, have(k)))}
                ${chip('moeda', row.coins ?? 0, game.coins)}
              </p>
            `
      }
    </section>
  `;
}

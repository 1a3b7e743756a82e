import { html, nothing } from 'lit-html';
import { fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { upgradeWorkerHouse } from '../../farm/building/upgrades';
import { planWork, workOn, workPct } from '../../farm/building/works';
import {
  HOUSE_UP,
  houseUpCost,
  houseUpLocked,
  houseUpLvl,
  houseUpOk,
} from '../../farm/workers/house-up';
import { workHouse } from '../../farm/workers/worker';
import { costChips } from '../building/costs';

/** Returns the icon of the workers' house at a level. */
const houseIcon = (lvl: number) => (lvl < 2 ? 'b_casa_trab' : `b_casa_trab${Math.min(lvl, 6)}`);

/** Padlock on what isn't unlocked yet. */
export const padlock = html`
  <svg class="wk-lock" viewBox="0 0 40 40" aria-hidden="true">
    <path d="M13 19v-6a7 7 0 0 1 14 0v6" fill="none" stroke="#8a6a44" stroke-width="4" />
    <rect x="8" y="18" width="24" height="17" rx="5" fill="#d8b27c" stroke="#8a6a44" stroke-width="3" />
    <path d="M20 24v5" stroke="#8a6a44" stroke-width="4" stroke-linecap="round" />
  </svg>
`;

/** Draws the next level of the workers' house, and what it costs. */
export function renderHouseUp(redraw: () => void) {
  const house = workHouse();
  if (!house) return nothing;
  const { id, lvl } = house;
  const next = lvl + 1;
  const row = HOUSE_UP[next];
  if (!row) {
    return html`
      <section id="houseUp" class="card">
        ${ico(houseIcon(lvl))}
        <b>Casa no máximo</b><span>Nível ${lvl}: cabem ${lvl} trabalhadores</span>
      </section>
    `;
  }
  const floor = next === 4;
  if (houseUpLocked(next)) {
    return html`
      <section id="houseUp" class="card dim">
        ${ico(houseIcon(next))}
        <b>Casa nível ${next}</b><span>+1 vaga${floor ? ', com 2º andar' : ''}</span>
        <em>${padlock}Nv ${houseUpLvl(next)}</em>
      </section>
    `;
  }
  const work = workOn('trab', id);
  const seconds = planWork('trab', id)?.total ?? 0;
  const upgrade = () => {
    upgradeWorkerHouse({});
    redraw();
  };
  return html`
    <section id="houseUp" class="card ${!work && houseUpOk(row) ? 'ready' : ''}">
      ${ico(houseIcon(next))}
      <b>Casa nível ${next}</b>
      <span>
        ${
          work
            ? `Em obra: ${workPct(work)}%`
            : `+1 vaga${floor ? ' · ganha o 2º andar' : ''} · obra de ${fmtTime(seconds)}`
        }
      </span>
      ${work ? nothing : html`<p class="costs">${costChips(houseUpCost(row), row.coins)}</p>`}
      <button id="houseUpBtn" class="btn sun go" ?disabled=${work !== undefined} @click=${upgrade}>
        ${work ? 'Em obra' : 'Melhorar'}
      </button>
    </section>
  `;
}

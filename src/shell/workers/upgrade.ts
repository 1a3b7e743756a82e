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
} from '../../farm/workers/house-upgrades';
import { workHouse } from '../../farm/workers/worker';
import { costChips } from '../building/costs';

/** Returns the icon of the workers' house at a level. */
const houseIcon = (level: number) =>
  level < 2 ? 'b_casa_trab' : `b_casa_trab${Math.min(level, 6)}`;

/** Padlock on what isn't unlocked yet. */
export const padlock = html`
  <svg class="wk-lock" viewBox="0 0 40 40" aria-hidden="true">
    <path d="M13 19v-6a7 7 0 0 1 14 0v6" fill="none" stroke="#8a6a44" stroke-width="4" />
    <rect x="8" y="18" width="24" height="17" rx="5" fill="#d8b27c" stroke="#8a6a44" stroke-width="3" />
    <path d="M20 24v5" stroke="#8a6a44" stroke-width="4" stroke-linecap="round" />
  </svg>
`;

/** Returns the card that offers the next level of the workers' house, with its cost. */
export function renderHouseUpgrade() {
  const house = workHouse();
  if (!house) return nothing;
  const { id, lvl: level } = house;
  const nextLevel = level + 1;
  const levelDef = HOUSE_UP[nextLevel];
  if (!levelDef) {
    return html`
      <section id="houseUp" class="card">
        ${ico(houseIcon(level))}
        <b>Casa no máximo</b><span>Nível ${level}: cabem ${level} trabalhadores</span>
      </section>
    `;
  }
  const addsFloor = nextLevel === 4;
  if (houseUpLocked(nextLevel)) {
    return html`
      <section id="houseUp" class="card dim">
        ${ico(houseIcon(nextLevel))}
        <b>Casa nível ${nextLevel}</b><span>+1 vaga${addsFloor ? ', com 2º andar' : ''}</span>
        <em>${padlock}Nv ${houseUpLvl(nextLevel)}</em>
      </section>
    `;
  }
  const currentWork = workOn('trab', id);
  const seconds = planWork('trab', id)?.duration ?? 0;
  return html`
    <section id="houseUp" class="card ${!currentWork && houseUpOk(levelDef) ? 'ready' : ''}">
      ${ico(houseIcon(nextLevel))}
      <b>Casa nível ${nextLevel}</b>
      <span>
        ${
          currentWork
            ? `Em obra: ${workPct(currentWork)}%`
            : `+1 vaga${addsFloor ? ' · ganha o 2º andar' : ''} · obra de ${fmtTime(seconds)}`
        }
      </span>
      ${currentWork ? nothing : html`<p class="costs">${costChips(houseUpCost(levelDef), levelDef.coins)}</p>`}
      <button id="houseUpBtn" class="btn sun go" ?disabled=${currentWork !== undefined} @click=${() => upgradeWorkerHouse({})}>
        ${currentWork ? 'Em obra' : 'Melhorar'}
      </button>
    </section>
  `;
}

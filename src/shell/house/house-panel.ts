import './house-panel.css';
import { html, nothing } from 'lit-html';
import { capitalize, countWithName, falta, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { playerLevel } from '../../engine/world/land';
import { costText } from '../../farm/catalogue';
import { HOUSE_MAX, house, houseL, nextHouseLevel } from '../../farm/house';
import {
  reformaSite,
  renovationProgress,
  renovationTimeLeft,
} from '../../farm/interior/renovation';
import { SPOT_KINDS } from '../../farm/use';
import { makePanel } from '../panels';
import { adaptTextToControls } from '../words';
import { beginRenovation } from './house-card';
import { houseRows, missingForRenovation, requirementChips } from './levels';

const starArt = html`
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="m12 1.8 3.1 6.6 7.2.9-5.3 5 1.4 7.1L12 17.9l-6.4 3.5L7 14.3l-5.3-5 7.2-.9Z" />
  </svg>
`;

const housePanel = makePanel({
  id: 'housePanel',
  title: 'Sua casa',
  icon: 'b_casa2',
  draw: () => html`
    <div class="house-look">
      <section class="card house-now">
        ${ico(`b_casa${house.lvl}`)}
        <h3>${houseL().name}</h3>
        <p class="stars">
          ${Array.from({ length: HOUSE_MAX }, (_, i) => html`<i class=${i < house.lvl ? 'lit' : ''}>${starArt}</i>`)}
        </p>
        <small>Nível ${house.lvl} de ${HOUSE_MAX}</small>
      </section>
      ${renderLevelTable()}
    </div>
    <footer class="house-foot">${renderFooter()}</footer>
  `,
});

SPOT_KINDS.quadro = {
  use: () => void housePanel.open(),
  buttonLabel: 'Nível',
  isRingVisibleFromAfar: true,
};

function renderLevelTable() {
  const nextLevel = nextHouseLevel();
  const nextRows = nextLevel ? houseRows(house.lvl + 1) : [];
  return html`
    <table class="card house-table ${nextLevel ? '' : 'max'}">
      <thead>
        <tr>
          <th></th>
          <th>Agora</th>
          ${nextLevel ? html`<th class="then">${nextLevel.name}</th>` : nothing}
        </tr>
      </thead>
      <tbody>
        ${houseRows(house.lvl).map(
          ([icon, label, value], i) => html`
            <tr>
              <th>${ico(icon)}${label}</th>
              <td>${value}</td>
              ${nextLevel ? html`<td class="then">${nextRows[i]?.[2]}</td>` : nothing}
            </tr>
          `,
        )}
      </tbody>
    </table>
  `;
}

function renderFooter() {
  const nextLevel = nextHouseLevel();
  if (!nextLevel) return html`<p>Sua casa está no nível máximo. 🎉</p>`;
  const site = reformaSite();
  if (site?.workedTime !== undefined) {
    const percent = Math.floor(100 * renovationProgress(site));
    return html`
      <p>
        <span>
          A reforma está sendo construída: <b>${percent}%</b> (${falta(fmtTime(renovationTimeLeft(site)))}).
        </span>
        <span class="bar"><i style="width:${percent}%"></i></span>
      </p>
    `;
  }
  if (site) {
    return html`
      <p>
        <span>
          Reforma em andamento: traga <b>${costText(nextLevel.cost ?? {}, site.delivered)}</b>
          ${adaptTextToControls('e toque na casa para entregar.')}
        </span>
      </p>
    `;
  }
  const missing = missingForRenovation();
  const label = !missing
    ? 'Começar reforma'
    : 'coins' in missing
      ? capitalize(falta(countWithName(missing.coins, 'moeda')))
      : `Chegue ao nível ${missing.level} (você: ${playerLevel()})`;
  return html`
    <p>
      Reforma para ${nextLevel.name}:
      <span class="costs">${requirementChips(nextLevel)}</span>
    </p>
    <button class="btn sun" data-reforma ?disabled=${!!missing} @click=${beginRenovation}>${label}</button>
  `;
}

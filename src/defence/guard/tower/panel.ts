import './panel.css';
import { html, nothing } from 'lit-html';
import { game } from '../../../engine/core/game';
import { capitalize, falta } from '../../../engine/core/texts';
import { ico } from '../../../engine/icons/icons';
import { sfx } from '../../../engine/sound/sfx';
import { have, missingGoodsText, take } from '../../../farm/bag';
import { relocateBuilding } from '../../../farm/building/building';
import { type Building, findBuilding } from '../../../farm/buildings';
import { multiplayerRole } from '../../../farm/deed';
import { spend } from '../../../farm/money';
import { showNewsBanner } from '../../../farm/news';
import { closePanels, toast } from '../../../farm/page';
import { SPOT_KINDS } from '../../../farm/use';
import { costChips, costProgressChips } from '../../../shell/building/costs';
import { makePanel } from '../../../shell/panels';
import { highlightRing } from './alarm';
import { TORRE, TOWER_BUILDING_TYPE, torreR, type UpgradePrice } from './towers';

/** Id of the tower whose panel is open. */
let torreCur = 0;

const findShownTower = () => {
  const tower = findBuilding(torreCur);
  return tower?.type === TOWER_BUILDING_TYPE ? tower : undefined;
};

const panel = makePanel({
  id: 'torrePanel',
  title: () => `Torre de alerta · nível ${findShownTower()?.lvl ?? 1}`,
  icon: `b_${TOWER_BUILDING_TYPE}`,
  draw: () => {
    const tower = findShownTower();
    return tower ? draw(tower) : nothing;
  },
  isObsolete: () => !findShownTower(),
});

SPOT_KINDS.torre = {
  use: (buildingId) => {
    torreCur = Number(buildingId);
    const tower = findShownTower();
    if (!tower) return;
    highlightRing(tower);
    panel.open();
  },
  buttonLabel: 'Torre',
};

/** Returns what the player lacks to upgrade a tower, like "20 madeiras e 50 moedas", or '' if nothing is missing. */
function missingForUpgradeText({ lvl }: Building): string {
  const upgradePrice = TORRE.upgradePrices[lvl + 1];
  return upgradePrice ? missingGoodsText(upgradePrice.cost, upgradePrice.coins) : '';
}

/** Renders the price of an upgrade. Where the player has too little, it also shows how much they have. */
const priceChips = ({ cost, coins }: UpgradePrice) => [
  ...Object.entries(cost).map(([item, count]) =>
    (have(item) < count ? costProgressChips : costChips)({ [item]: count }),
  ),
  game.coins < coins
    ? costProgressChips({ moeda: coins }, { moeda: game.coins })
    : costChips({}, coins),
];

function draw(tower: Building) {
  const upgradePrice = TORRE.upgradePrices[tower.lvl + 1];
  const isGuest = multiplayerRole() === 'guest';
  const lacksMaterials = !isGuest && missingForUpgradeText(tower) !== '';
  return html`
    <p class="tower-line">
      Toca o sino quando vem assombração a até <b>${torreR(tower)} m</b> daqui.
    </p>
    <section class="card tower-next">
      ${[1, 2, 3].map((lvl) => html`<i class=${lvl <= tower.lvl ? 'on' : ''} style="--r:${torreR({ lvl })}"></i>`)}
      <div>
        ${
          upgradePrice
            ? html`
                <h3>Melhorar para o nível ${tower.lvl + 1}</h3>
                <p>
                  O raio passa de ${torreR(tower)} m para ${torreR(tower, 1)} m.
                  ${isGuest ? 'Quem cuida da fazenda é que melhora a torre.' : nothing}
                </p>
                <p class="costs">${priceChips(upgradePrice)}</p>
              `
            : html`
                <h3>Nível máximo</h3>
                <p>Ela já vigia o maior raio: ${torreR(tower)} m.</p>
              `
        }
      </div>
    </section>
    <footer class="tower-foot">
      <button class="btn plain" @click=${() => closePanels()}>Fechar</button>
      ${
        upgradePrice
          ? html`
              <button id="torreUp" class="btn sun" ?disabled=${isGuest || lacksMaterials} @click=${() => torreMelhora(tower)}>
                ${ico('martelo', 's')}${lacksMaterials ? 'Falta material' : 'Melhorar'}
              </button>
            `
          : nothing
      }
    </footer>
  `;
}

/** Upgrades a tower by one level and takes the price. Does nothing for a guest, because only the host can upgrade. */
export function torreMelhora(tower: Building): void {
  const upgradePrice = TORRE.upgradePrices[tower.lvl + 1];
  if (!upgradePrice || multiplayerRole() === 'guest') return;
  const missing = missingForUpgradeText(tower);
  if (missing) {
    toast(`${capitalize(falta(missing))} para melhorar a torre.`);
    return;
  }
  for (const [item, count] of Object.entries(upgradePrice.cost)) take(item, count);
  spend(upgradePrice.coins, 'construir', 'torre de alerta');
  tower.lvl++;
  const upgradedTower = relocateBuilding(tower, tower.x, tower.z, tower.quarterTurns);
  closePanels();
  sfx.level();
  showNewsBanner(
    `Torre de alerta nível ${upgradedTower.lvl}`,
    `Agora vigia ${torreR(upgradedTower)} m em volta`,
  );
}

import './panel.css';
import { html, nothing } from 'lit-html';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { addIcons } from '../../engine/icons/factory';
import { ico } from '../../engine/icons/icons';
import { buildSyrupBottle, hiveModel, honeyJar } from '../../engine/models/hive';
import { have } from '../../farm/bag';
import type { Building } from '../../farm/buildings';
import { feedTimeLeft, feedTimeOf } from '../../farm/feeding';
import { itemName } from '../../farm/items';
import { SPOT_KINDS } from '../../farm/use';
import { compactUI } from '../../shell/layout';
import { makePanel } from '../../shell/panels';
import {
  findHive,
  flowersNear,
  HIVE_FOODS,
  hiveFeed,
  hiveTake,
  hiveYield,
  hiveYieldText,
} from './hives';

/** Id of the hive whose panel is open. */
let openHiveId = 0;

const panel = makePanel({
  id: 'hivePanel',
  title: 'Colmeia',
  icon: 'b_colmeia',
  draw: () => {
    const building = findHive(openHiveId);
    return building && draw(building);
  },
  isObsolete: () => !findHive(openHiveId),
});

SPOT_KINDS.colmeia = {
  halfWidth: 0.65,
  use: (buildingId) => {
    if (!findHive(Number(buildingId))) return;
    openHiveId = Number(buildingId);
    panel.open();
  },
  buttonLabel: 'Colmeia',
};

function stateText(building: Building) {
  if (building.fed) {
    const food = itemName(building.lastFood ?? '').toLowerCase();
    return `Fazendo ${hiveYieldText(building)} com ${food} · pronto em ${fmtTime(feedTimeLeft(building))}`;
  }
  return building.honey
    ? 'Mel pronto! Pegue e dê comida de novo'
    : 'Com fome: escolha a comida abaixo';
}

function draw(building: Building) {
  const { honey = 0, fed, fedT } = building;
  const hasFlowers = flowersNear(building.x, building.z);
  const percent = Math.min(100, (100 * fedT) / feedTimeOf(building));
  return html`
    <p class="hive-intro">
      As abelhas fazem mel com o que você der. A horta a até 6 m cresce 20% mais rápido.
    </p>
    <article id="hvInfo" class="card">
      ${ico('mel')}
      <b class="honey">${honey}</b>
      <div>
        <h3>${honey === 1 ? 'pote pronto' : 'potes prontos'}</h3>
        <p>${stateText(building)} · você tem ${fmtN(have('mel'))} na mochila</p>
        ${fed ? html`<div class="bar"><i style="width:${percent.toFixed(1)}%"></i></div>` : nothing}
      </div>
      <button id="hvTake" class="btn" ?disabled=${!honey} @click=${() => hiveTake({ id: building.id })}>
        Pegar ${honey || ''}
      </button>
    </article>
    <p id="hvBonus" class=${hasFlowers ? 'on' : ''}>
      ${
        hasFlowers
          ? html`🌻 <b>Tem flores perto</b> (girassol ou pé de fruta): +1 pote`
          : '🌱 Sem flores perto: plante girassol ou um pé de fruta a até 6 m para ganhar +1 pote'
      }
    </p>
    <h3 class="hive-foods">Comida das abelhas</h3>
    <div id="hvList">${Object.keys(HIVE_FOODS).map((foodItem) => foodCard(building, foodItem, hasFlowers))}</div>
  `;
}

function foodCard(building: Building, foodItem: string, hasFlowers: boolean) {
  const ownedCount = have(foodItem);
  const hint = building.fed
    ? 'As abelhas já estão trabalhando'
    : !hiveYield(building, foodItem)
      ? 'A colmeia está cheia: pegue o mel primeiro'
      : ownedCount
        ? `Você tem ${fmtN(ownedCount)}`
        : HIVE_FOODS[foodItem]?.sourceText;
  return html`
    <article class="card">
      <span class="pic">${ico(foodItem)}<i class="count">${fmtN(ownedCount)}</i></span>
      <div>
        <h3>${itemName(foodItem)}</h3>
        ${
          compactUI()
            ? html`<p>${hiveYieldText(building, foodItem)} de mel · ${hint}</p>`
            : html`
                <p>Dá <b>${hiveYieldText(building, foodItem)}</b> de mel${hasFlowers ? ' (com o bônus das flores)' : ''}</p>
                <small>${hint}</small>
              `
        }
      </div>
      <button class="btn" data-hive=${foodItem} ?disabled=${building.fed || !ownedCount} @click=${() => hiveFeed({ id: building.id, k: foodItem })}>
        Colocar
      </button>
    </article>
  `;
}

addIcons(() => [
  ['b_colmeia', () => hiveModel().group],
  ['mel', honeyJar],
  ['xarope', buildSyrupBottle],
]);

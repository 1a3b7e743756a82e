import './panel.css';
import { html, nothing } from 'lit-html';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { addIcons } from '../../engine/icons/factory';
import { ico } from '../../engine/icons/icons';
import { hiveModel, honeyJar, syrupBottle } from '../../engine/models/hive';
import { have } from '../../farm/bag';
import type { Building } from '../../farm/buildings';
import { feedTimeLeft, feedTimeOf } from '../../farm/feeding';
import { itemName } from '../../farm/items';
import { SPOT_KINDS } from '../../farm/use';
import { compactUI } from '../../shell/layout';
import { makePanel } from '../../shell/panels';
import {
  flowersNear,
  HIVE_FOODS,
  hiveChanged,
  hiveFeed,
  hiveOf,
  hiveTake,
  hiveYield,
  potsText,
} from './hives';

/** Id of the hive whose panel is open. */
let openHive = 0;

const panel = makePanel({
  id: 'hivePanel',
  title: 'Colmeia',
  icon: 'b_colmeia',
  draw: () => {
    const building = hiveOf(openHive);
    return building && draw(building);
  },
  gone: () => !hiveOf(openHive),
});

hiveChanged.after((_, building) => {
  if (building.id === openHive) panel.refresh();
});

SPOT_KINDS.colmeia = {
  half: 0.65,
  use: (ref) => {
    if (!hiveOf(Number(ref))) return;
    openHive = Number(ref);
    panel.open();
  },
  verb: 'Colmeia',
};

function stateText(building: Building) {
  if (building.fed) {
    const food = itemName(building.hf ?? '').toLowerCase();
    return `Fazendo ${potsText(building)} com ${food} · pronto em ${fmtTime(feedTimeLeft(building))}`;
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
    <div id="hvList">${Object.keys(HIVE_FOODS).map((k) => foodCard(building, k, hasFlowers))}</div>
  `;
}

function foodCard(building: Building, k: string, hasFlowers: boolean) {
  const n = have(k);
  const note = building.fed
    ? 'As abelhas já estão trabalhando'
    : !hiveYield(building, k)
      ? 'A colmeia está cheia: pegue o mel primeiro'
      : n
        ? `Você tem ${fmtN(n)}`
        : HIVE_FOODS[k]?.hint;
  return html`
    <article class="card">
      <span class="pic">${ico(k)}<i class="count">${fmtN(n)}</i></span>
      <div>
        <h3>${itemName(k)}</h3>
        ${
          compactUI()
            ? html`<p>${potsText(building, k)} de mel · ${note}</p>`
            : html`
                <p>Dá <b>${potsText(building, k)}</b> de mel${hasFlowers ? ' (com o bônus das flores)' : ''}</p>
                <small>${note}</small>
              `
        }
      </div>
      <button class="btn" data-hive=${k} ?disabled=${building.fed || !n} @click=${() => hiveFeed({ id: building.id, k })}>
        Colocar
      </button>
    </article>
  `;
}

addIcons(() => [
  ['b_colmeia', () => hiveModel().group],
  ['mel', honeyJar],
  ['xarope', syrupBottle],
]);

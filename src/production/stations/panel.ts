import './panel.css';
import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { fmtN, fmtTime, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { type Building, findBuilding } from '../../farm/buildings';
import { itemCountText, itemName } from '../../farm/items';
import { makePanel } from '../../shell/panels';
import { stepperHtml } from '../../shell/stepper';
import {
  attendantTitle,
  readyText,
  type StationDef,
  type StationJob,
  type StationOption,
  stationCap,
  stationChanged,
  stationDefOf,
  stationMax,
  stationStart,
  stationTake,
} from './station';

/** What the player chose last at each type of station; forgotten when the page closes. */
const choices = {
  /** id of the building whose panel is open */
  id: 0,
  /** key of the chosen item, by building type */
  option: {} as Record<string, string>,
  /** chosen quantity, by building type and item */
  qty: {} as Record<string, number>,
};

const openStation = () => {
  const building = findBuilding(choices.id);
  const def = building && stationDefOf(building);
  return building && def ? { b: building, def } : null;
};

const panel = makePanel({
  id: 'estPanel',
  title: () => openStation()?.def.title ?? 'Encomenda',
  icon: () => openStation()?.def.icon ?? 'martelo',
  head: () => {
    const station = openStation();
    return station && html`<span class="coins">${station.def.res(station.b)}</span>`;
  },
  draw: () => {
    const station = openStation();
    return station && draw(station.b, station.def);
  },
  gone: () => !openStation(),
});

stationChanged.after((_, building) => {
  if (building.id === choices.id) panel.refresh();
});

/** Takes the results of finished jobs that aren't orders, for example repaired tools. True if there were any. */
export const takeOtherGoods = hook((_b: Building): boolean => false);

/** Uses a station: takes what is ready, or opens its panel. */
export function stationUse(building: Building): void {
  const others = takeOtherGoods(building);
  if (building.job?.done) stationTake({ id: building.id });
  else if (!others) {
    choices.id = building.id;
    panel.open();
  }
}

function draw(building: Building, def: StationDef) {
  return html`
    <p class="station-intro">${def.intro}</p>
    ${building.job ? drawJob(building, def, building.job) : drawOrder(building, def)}
    ${def.extra?.(building) ?? nothing}
    ${def.soon && !building.job ? html`<p class="station-soon">${ico('martelo', 's')} Mais itens em breve · ${def.soon}</p>` : nothing}
  `;
}

function drawJob(building: Building, def: StationDef, job: StationJob) {
  const { out, t, total, done } = job;
  if (done) {
    return html`
      <article class="card station-job">
        ${ico(out.k)}
        <div>
          <h3>${readyText(job)}!</h3>
          <p>${attendantTitle(building, def)} está esperando você pegar.</p>
        </div>
        <button id="estTake" class="btn" @click=${() => stationTake({ id: building.id })}>Pegar ${out.n}</button>
      </article>
    `;
  }
  const share = Math.floor((100 * t) / total);
  const left = Math.max(1, (total - t) / (def.speed?.() ?? 1));
  return html`
    <article class="card station-job">
      ${ico(out.k)}
      <div>
        <h3>${def.doing(job)}</h3>
        <p>${attendantTitle(building, def)} está trabalhando · pronto em <b>${fmtTime(left)}</b></p>
        <div class="bar"><i style="width:${share}%"></i><span>${share}%</span></div>
      </div>
      <button class="btn" disabled>Trabalhando…</button>
    </article>
  `;
}

function drawOrder(building: Building, def: StationDef) {
  const options = def.options(building);
  const option = options.find(({ k }) => k === choices.option[building.type]) ?? options[0];
  if (!option) return html`<p class="station-empty">${def.empty}</p>`;
  const pick = (k: string) => () => {
    choices.option[building.type] = k;
    panel.refresh();
  };
  return html`
    ${
      options.length > 1
        ? html`<div class="station-tabs">
            ${options.map(
              ({ k, icon, name, stock }) => html`
                <button class="tab ${k === option.k ? 'on' : ''}" aria-pressed=${k === option.k} @click=${pick(k)}>
                  ${ico(icon, 's')}<span>${name}</span><i>${fmtN(stock)}</i>
                </button>
              `,
            )}
          </div>`
        : nothing
    }
    ${drawOption(building, def, option)}
  `;
}

function drawOption(building: Building, def: StationDef, option: StationOption) {
  const key = `${building.type}:${option.k}`;
  const max = stationMax(building, def, option);
  const n = clamp(choices.qty[key] ?? Math.min(10, max), 1, Math.max(1, max));
  choices.qty[key] = n;
  const out = def.out(building, option, n);
  const cost = def.cost(building, option, n);
  const canStart =
    max >= 1 && out.n >= 1 && Object.entries(cost).every(([k, quantity]) => have(k) >= quantity);
  const setQuantity = (to: number) => {
    choices.qty[key] = clamp(to, 1, Math.max(1, max));
    panel.refresh();
  };
  const cap = stationCap(def);
  return html`
    <article class="card station-order">
      <header>
        ${ico(option.icon)}
        <div><h3>${option.name}</h3><p>${def.note?.(building, option, n, out) ?? option.hint}</p></div>
      </header>
      <dl>
        <div>
          <dt>Material</dt>
          <dd>
            ${Object.entries(cost).map(
              ([k, quantity]) => html`
                <span class="chip ${have(k) < quantity ? 'missing' : ''}" title=${itemName(k)}>
                  ${ico(k, 's')} ${quantity}
                </span>
              `,
            )}
          </dd>
        </div>
        <div><dt>Tempo</dt><dd>${ico('martelo', 's')} ${fmtTime(def.sec(building, option, n))}</dd></div>
        <div><dt>Rende</dt><dd>${ico(out.k, 's')} ${itemCountText(out.n, out.k)}</dd></div>
      </dl>
      <p class="limit">
        Até ${cap} por vez com o seu nível${max < cap ? ` · você tem material para ${max}` : ''}
      </p>
      <footer>
        <span>Quantidade</span>
        ${stepperHtml(`est:${key}`, n, Math.max(1, max), (by) => setQuantity(n + by))}
        <button class="btn plain" ?disabled=${n >= max} @click=${() => setQuantity(max)}>Máx</button>
        <button
          id="estGo"
          class="btn"
          ?disabled=${!canStart}
          @click=${() => stationStart({ id: building.id, k: option.k, n })}
        >
          ${def.verb} ${plural(n, ...def.noun)}
        </button>
      </footer>
    </article>
  `;
}

/*
 * Draws the panel where the player orders work from a station, follows its progress and takes the
 * goods. `stationUse` is the way in: it takes finished goods directly, or stores the building's id
 * and opens the panel. The panel's callbacks look the building up again from that id, and the
 * drawing then depends on its job: an order form, a progress bar or a button to collect. Choices
 * of item and quantity stay in `panelChoices`; orders change only through `stationStart` and
 * `stationTake`.
 */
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
  finishedGoodsText,
  type StationDef,
  type StationJob,
  type StationOption,
  stationCap,
  stationDefOf,
  stationMax,
  stationStart,
  stationTake,
} from './station';

/** The player's choices in the panel of a station. They are lost when the page closes. */
const panelChoices = {
  /** id of the building whose panel is open */
  buildingId: 0,
  /** key of the chosen item, by building type */
  itemByStation: {} as Record<string, string>,
  /** chosen quantity, by building type and item */
  countByItem: {} as Record<string, number>,
};

/**
 * Null when the building is gone or its type is not a station. The panel then counts as obsolete,
 * and its title and icon use their fallbacks.
 */
const findOpenStation = () => {
  const building = findBuilding(panelChoices.buildingId);
  const def = building && stationDefOf(building);
  return building && def ? { building, def } : null;
};

const panel = makePanel({
  id: 'estPanel',
  title: () => findOpenStation()?.def.title ?? 'Encomenda',
  icon: () => findOpenStation()?.def.icon ?? 'martelo',
  headerContent: () => {
    const station = findOpenStation();
    return station && html`<span class="coins">${station.def.stockHtml(station.building)}</span>`;
  },
  // The inner `draw` is the module's function further down, not this property.
  draw: () => {
    const station = findOpenStation();
    return station && draw(station.building, station.def);
  },
  isObsolete: () => !findOpenStation(),
});

/** Gives the player back their tools that have been repaired or upgraded at a building. True if there were any. */
export const takeFinishedTools = hook((_building: Building): boolean => false);

/** Uses a station: takes what is ready, or opens its panel. */
export function stationUse(building: Building): void {
  // Runs before the goods are checked, so one use can hand over both tools and goods. The panel
  // opens only when there was neither.
  const hasTakenTools = takeFinishedTools(building);
  if (building.job?.done) stationTake({ id: building.id });
  else if (!hasTakenTools) {
    // Must be set before the panel opens, because its callbacks find the station through this id.
    panelChoices.buildingId = building.id;
    panel.open();
  }
}

function draw(building: Building, def: StationDef) {
  return html`
    <p class="station-intro">${def.intro}</p>
    ${building.job ? renderJob(building, def, building.job) : renderOrder(building, def)}
    ${def.extraCard?.(building) ?? nothing}
    ${def.plannedText && !building.job ? html`<p class="station-soon">${ico('martelo', 's')} Mais itens em breve · ${def.plannedText}</p>` : nothing}
  `;
}

function renderJob(building: Building, def: StationDef, job: StationJob) {
  const { goods, workedTime, total: totalTime, done: isDone } = job;
  if (isDone) {
    return html`
      <article class="card station-job">
        ${ico(goods.item)}
        <div>
          <h3>${finishedGoodsText(job)}!</h3>
          <p>${attendantTitle(building, def)} está esperando você pegar.</p>
        </div>
        <button id="estTake" class="btn" @click=${() => stationTake({ id: building.id })}>Pegar ${goods.count}</button>
      </article>
    `;
  }
  // Rounded down, so unfinished work never shows 100%: 29.9 of 30 seconds gives 99%.
  const percent = Math.floor((100 * workedTime) / totalTime);
  // Converts remaining work into real time: 32 seconds of work at speed 1.6 show as 20. The
  // minimum of 1 avoids announcing zero seconds while the order is still running.
  const secondsLeft = Math.max(1, (totalTime - workedTime) / (def.workSpeed?.() ?? 1));
  return html`
    <article class="card station-job">
      ${ico(goods.item)}
      <div>
        <h3>${def.progressText(job)}</h3>
        <p>${attendantTitle(building, def)} está trabalhando · pronto em <b>${fmtTime(secondsLeft)}</b></p>
        <div class="bar"><i style="width:${percent}%"></i><span>${percent}%</span></div>
      </div>
      <button class="btn" disabled>Trabalhando…</button>
    </article>
  `;
}

/**
 * Shows the options as tabs, if there are several, and the order form for the chosen one. A
 * remembered item that is no longer offered gives way to the first option, but the memory stays,
 * so it is selected again once it returns.
 */
function renderOrder(building: Building, def: StationDef) {
  const options = def.options(building);
  const option =
    options.find(({ item }) => item === panelChoices.itemByStation[building.type]) ?? options[0];
  if (!option) return html`<p class="station-empty">${def.noItemsText}</p>`;
  // Returns a handler instead of acting, because the template calls this while drawing; the choice
  // is stored only on a click.
  const chooseOption = (item: string) => () => {
    panelChoices.itemByStation[building.type] = item;
  };
  return html`
    ${
      options.length > 1
        ? html`<div class="station-tabs">
            ${options.map(
              ({ item, icon, name, ownedCount }) => html`
                <button class="tab ${item === option.item ? 'on' : ''}" aria-pressed=${item === option.item} @click=${chooseOption(item)}>
                  ${ico(icon, 's')}<span>${name}</span><i>${fmtN(ownedCount)}</i>
                </button>
              `,
            )}
          </div>`
        : nothing
    }
    ${renderOption(building, def, option)}
  `;
}

function renderOption(building: Building, def: StationDef, option: StationOption) {
  // Joins type and item, so each item keeps its own quantity, and buildings of the same type share
  // it.
  const key = `${building.type}:${option.item}`;
  const maxCount = stationMax(building, def, option);
  // Limited at each draw without changing the stored number: a stored 8 shows as 5 while only 5
  // are possible, and as 8 again later. With no stored number it starts at 10 or the maximum, if
  // lower. A maximum of 0 still shows 1, so that the player sees the cost of one.
  const count = clamp(
    panelChoices.countByItem[key] ?? Math.min(10, maxCount),
    1,
    Math.max(1, maxCount),
  );
  const goods = def.producedGoods(building, option, count);
  const cost = def.cost(building, option, count);
  // The first check is needed because `count` is at least 1 even when nothing can be made. The
  // last covers every material in the cost, whatever the station's own maximum took into account.
  // `startOrder` repeats such checks when the order is placed.
  const canStart =
    maxCount >= 1 &&
    goods.count >= 1 &&
    Object.entries(cost).every(([item, quantity]) => have(item) >= quantity);
  // Keeps what the stepper and the maximum button store between 1 and the maximum found in this
  // draw.
  const setQuantity = (newCount: number) => {
    panelChoices.countByItem[key] = clamp(newCount, 1, Math.max(1, maxCount));
  };
  // Compared with `maxCount` to tell which limit applies: with a level limit of 10 and material
  // for 6, the text mentions both numbers; with material for 10 or more, only the level limit.
  const levelLimit = stationCap(def);
  return html`
    <article class="card station-order">
      <header>
        ${ico(option.icon)}
        <div><h3>${option.name}</h3><p>${def.note?.(building, option, count, goods) ?? option.hint}</p></div>
      </header>
      <dl>
        <div>
          <dt>Material</dt>
          <dd>
            ${Object.entries(cost).map(
              ([item, quantity]) => html`
                <span class="chip ${have(item) < quantity ? 'missing' : ''}" title=${itemName(item)}>
                  ${ico(item, 's')} ${quantity}
                </span>
              `,
            )}
          </dd>
        </div>
        <div><dt>Tempo</dt><dd>${ico('martelo', 's')} ${fmtTime(def.workSeconds(building, option, count))}</dd></div>
        <div><dt>Rende</dt><dd>${ico(goods.item, 's')} ${itemCountText(goods.count, goods.item)}</dd></div>
      </dl>
      <p class="limit">
        Até ${levelLimit} por vez com o seu nível${maxCount < levelLimit ? ` · você tem material para ${maxCount}` : ''}
      </p>
      <footer>
        <span>Quantidade</span>
        ${stepperHtml(`est:${key}`, count, Math.max(1, maxCount), (change) => setQuantity(count + change))}
        <button class="btn plain" ?disabled=${count >= maxCount} @click=${() => setQuantity(maxCount)}>Máx</button>
        <button
          id="estGo"
          class="btn"
          ?disabled=${!canStart}
          @click=${() => stationStart({ id: building.id, k: option.item, n: count })}
        >
          ${def.orderVerb} ${plural(count, ...def.countedNoun)}
        </button>
      </footer>
    </article>
  `;
}

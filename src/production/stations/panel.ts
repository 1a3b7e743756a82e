import './panel.css';
import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import { fmtN, fmtTime, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { type Building, buildingOf } from '../../farm/buildings';
import { countOf, itemName } from '../../farm/items';
import { makePanel } from '../../shell/panels';
import { stepperHtml } from '../../shell/stepper';
import {
  defOf,
  goodsReady,
  type StationDef,
  type StationJob,
  type StationOption,
  stationCap,
  stationChanged,
  stationMax,
  stationStart,
  stationTake,
  whoWorks,
} from './station';

/** What the player chose last at each type of station; forgotten when the page closes. */
const chosen = {
  /** id of the building whose panel is open */
  id: 0,
  /** key of the chosen item, by building type */
  option: {} as Record<string, string>,
  /** chosen quantity, by building type and item */
  qty: {} as Record<string, number>,
};

const current = () => {
  const b = buildingOf(chosen.id);
  const def = b && defOf(b);
  return b && def ? { b, def } : null;
};

const panel = makePanel({
  id: 'estPanel',
  title: () => current()?.def.title ?? 'Encomenda',
  icon: () => current()?.def.icon ?? 'martelo',
  head: () => {
    const station = current();
    return station && html`<span class="coins">${station.def.res(station.b)}</span>`;
  },
  draw: () => {
    const station = current();
    return station && draw(station.b, station.def);
  },
  gone: () => !current(),
});

stationChanged.after((_, b) => {
  if (b.id === chosen.id) panel.refresh();
});

/** Takes the results of finished jobs that aren't orders, for example repaired tools. True if there were any. */
export const takeOthers = hook((_b: Building): boolean => false);

/** Uses a station: takes what is ready, or opens its panel. */
export function stationUse(b: Building): void {
  const others = takeOthers(b);
  if (b.job?.done) stationTake({ id: b.id });
  else if (!others) {
    chosen.id = b.id;
    panel.open();
  }
}

function draw(b: Building, def: StationDef) {
  return html`
    <p class="station-intro">${def.intro}</p>
    ${b.job ? drawJob(b, def, b.job) : drawOrder(b, def)}
    ${def.extra?.(b) ?? nothing}
    ${def.soon && !b.job ? html`<p class="station-soon">${ico('martelo', 's')} Mais itens em breve · ${def.soon}</p>` : nothing}
  `;
}

function drawJob(b: Building, def: StationDef, job: StationJob) {
  const { out, t, total, done } = job;
  if (done) {
    return html`
      <article class="card station-job">
        ${ico(out.k)}
        <div>
          <h3>${goodsReady(job)}!</h3>
          <p>${whoWorks(b, def)} está esperando você pegar.</p>
        </div>
        <button id="estTake" class="btn" @click=${() => stationTake({ id: b.id })}>Pegar ${out.n}</button>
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
        <p>${whoWorks(b, def)} está trabalhando · pronto em <b>${fmtTime(left)}</b></p>
        <div class="bar"><i style="width:${share}%"></i><span>${share}%</span></div>
      </div>
      <button class="btn" disabled>Trabalhando…</button>
    </article>
  `;
}

function drawOrder(b: Building, def: StationDef) {
  const options = def.options(b);
  const o = options.find(({ k }) => k === chosen.option[b.type]) ?? options[0];
  if (!o) return html`<p class="station-empty">${def.empty}</p>`;
  const pick = (k: string) => () => {
    chosen.option[b.type] = k;
    panel.refresh();
  };
  return html`
    ${
      options.length > 1
        ? html`<div class="station-tabs">
            ${options.map(
              ({ k, icon, name, stock }) => html`
                <button class="tab ${k === o.k ? 'on' : ''}" aria-pressed=${k === o.k} @click=${pick(k)}>
                  ${ico(icon, 's')}<span>${name}</span><i>${fmtN(stock)}</i>
                </button>
              `,
            )}
          </div>`
        : nothing
    }
    ${drawOption(b, def, o)}
  `;
}

function drawOption(b: Building, def: StationDef, o: StationOption) {
  const key = `${b.type}:${o.k}`;
  const most = stationMax(b, def, o);
  const n = clamp(chosen.qty[key] ?? Math.min(10, most), 1, Math.max(1, most));
  chosen.qty[key] = n;
  const out = def.out(b, o, n);
  const cost = def.cost(b, o, n);
  const able =
    most >= 1 && out.n >= 1 && Object.entries(cost).every(([k, some]) => have(k) >= some);
  const set = (to: number) => {
    chosen.qty[key] = clamp(to, 1, Math.max(1, most));
    panel.refresh();
  };
  const cap = stationCap(def);
  return html`
    <article class="card station-order">
      <header>
        ${ico(o.icon)}
        <div><h3>${o.name}</h3><p>${def.note?.(b, o, n, out) ?? o.hint}</p></div>
      </header>
      <dl>
        <div>
          <dt>Material</dt>
          <dd>
            ${Object.entries(cost).map(
              ([k, some]) => html`
                <span class="chip ${have(k) < some ? 'missing' : ''}" title=${itemName(k)}>
                  ${ico(k, 's')} ${some}
                </span>
              `,
            )}
          </dd>
        </div>
        <div><dt>Tempo</dt><dd>${ico('martelo', 's')} ${fmtTime(def.sec(b, o, n))}</dd></div>
        <div><dt>Rende</dt><dd>${ico(out.k, 's')} ${countOf(out.n, out.k)}</dd></div>
      </dl>
      <p class="limit">
        Até ${cap} por vez com o seu nível${most < cap ? ` · você tem material para ${most}` : ''}
      </p>
      <footer>
        <span>Quantidade</span>
        ${stepperHtml(`est:${key}`, n, Math.max(1, most), (by) => set(n + by))}
        <button class="btn plain" ?disabled=${n >= most} @click=${() => set(most)}>Máx</button>
        <button
          id="estGo"
          class="btn"
          ?disabled=${!able}
          @click=${() => stationStart({ id: b.id, k: o.k, n })}
        >
          ${def.verb} ${plural(n, ...def.noun)}
        </button>
      </footer>
    </article>
  `;
}

import './workshop-panel.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { playerLevel } from '../../engine/world/land';
import { bag, have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { closeAllPanels } from '../../farm/page';
import { costChips } from '../../shell/building/costs';
import { makePanel } from '../../shell/panels';
import { toolAdPode, toolFixAd } from './ad-fix';
import {
  existingWorkshop,
  MARKET_WORKSHOP,
  toolDoFix,
  toolDoUp,
  toolTake,
  toolTakeAt,
  type Workshop,
} from './jobs';
import {
  MERCADO_MULT,
  toolFixCost,
  toolFixPrice,
  toolFixSec,
  toolMiss,
  toolUpCost,
} from './prices';
import {
  TOOL_TIERS,
  type ToolJob,
  toolBroken,
  toolDurOf,
  toolEnd,
  toolMax,
  toolPlace,
  toolPronto,
  toolTier,
  type WearTool,
  wearDefOf,
  wearTools,
} from './wear';

/** Workshop for which the panel was opened. */
let shownWorkshop = MARKET_WORKSHOP;

const panel = makePanel({
  id: 'toolsPanel',
  title: () =>
    existingWorkshop(shownWorkshop).where === 'carp'
      ? 'Carpintaria · ferramentas'
      : 'Oficina de ferramentas',
  icon: 'martelo',
  head: () => html`
    <span class="coins workshop-has">
      ${['madeira', 'ferro', 'ouro'].map((k) => html`<span>${ico(k, 's')}<b>${fmtN(have(k))}</b></span>`)}
      <span>${ico('moeda', 's')}<b>${fmtN(game.coins)}</b></span>
    </span>
  `,
  draw: () => {
    const at = existingWorkshop(shownWorkshop);
    return html`
      <p class="workshop-lede">
        ${
          at.where === 'carp'
            ? `Na sua fazenda sai ${MERCADO_MULT} vezes mais barato que na oficina do Mercado.`
            : `Conserte, refaça ou melhore. Aqui sai ${MERCADO_MULT} vezes mais caro que na Carpintaria da sua fazenda.`
        }
        Leva um tempinho: a ferramenta fica aqui até ficar pronta.
      </p>
      <div class="workshop-tools">
        ${wearTools().map((tool) => {
          const job = bag.toolDur.jobs[tool];
          return job ? awayRow(tool, job, at) : handRow(tool, at);
        })}
      </div>
    `;
  },
});

/** Opens the panel of a workshop. Closes any other panel. */
export function openTools(at: Workshop): void {
  shownWorkshop = at;
  closeAllPanels();
  panel.open();
}

/** Returns a click handler that runs `work` and refreshes the panel. */
const runAndRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

/** Returns the remaining uses in percent, rounded. */
export const usesPercent = (tool: WearTool) => Math.round((100 * toolDurOf(tool)) / toolMax(tool));

/** Returns the state of a tool, which is also its CSS class. */
export const toolState = (tool: WearTool) =>
  bag.toolDur.jobs[tool]
    ? 'away'
    : toolBroken(tool)
      ? 'broken'
      : usesPercent(tool) <= 25
        ? 'worn'
        : '';

function awayRow(tool: WearTool, job: ToolJob, at: Workshop) {
  const label = itemName(tool);
  const place = toolPlace(job);
  const here = job.where === at.where && job.bid === at.bid;
  const take = () => {
    toolTake({ t: tool });
    toolTakeAt(at);
  };
  const [line, control] = !job.done
    ? [
        `Você usa de novo quando ficar ${toolPronto(tool)} e você buscar.`,
        html`
          <p class="workshop-time">
            <b>${fmtTime(job.total - job.t)}</b>
            ${job.kind === 'up' ? 'melhorando' : 'consertando'} ${place}
          </p>
        `,
      ]
    : here
      ? [
          `Ficou ${toolPronto(tool)}! Pegue de volta.`,
          html`<button class="btn sun" data-take=${tool} @click=${runAndRefresh(take)}>Pegar</button>`,
        ]
      : [
          `Ficou ${toolPronto(tool)}! Vá buscar ${place}.`,
          html`<p class="workshop-time">Pront${toolEnd(tool)} ${place}: busque lá</p>`,
        ];
  const share = Math.round((100 * job.t) / job.total);
  return html`
    <article class="card workshop-tool away ${job.done ? 'ready' : ''}">
      ${ico(tool)}
      <div>
        <h3>${label} <small>na oficina</small></h3>
        <span class="bar"><i style="width:${share}%"></i></span>
        <p>${line}</p>
      </div>
      <div class="workshop-do">${control}</div>
    </article>
  `;
}

function handRow(tool: WearTool, at: Workshop) {
  const tier = toolTier(tool);
  const level =
    tool === 'espada' ? `Nv ${bag.swordLvl}` : `${TOOL_TIERS[tier - 1]?.name} · Nv ${tier}`;
  const ways = repairButtons(tool, at);
  const left = toolBroken(tool)
    ? `Quebrad${toolEnd(tool)}`
    : `${toolDurOf(tool)}/${toolMax(tool)} usos`;
  return html`
    <article class="card workshop-tool ${toolState(tool)}">
      ${ico(tool)}
      <div>
        <h3>${itemName(tool)} <small>${level}</small></h3>
        <span class="bar"><i style="width:${usesPercent(tool)}%"></i></span>
        <p><b>${left}</b> · ${wearDefOf(tool).better}</p>
      </div>
      <div class="workshop-do">${ways}${ways.length > 1 ? nothing : upgradeButton(tool, at)}</div>
    </article>
  `;
}

/** Returns the buttons for a repair: paid, with an ad that gives what is missing, or both. */
function repairButtons(tool: WearTool, at: Workshop) {
  const name = toolBroken(tool) ? 'Refazer' : 'Consertar';
  const time = html`<small>${fmtTime(toolFixSec(tool))}</small>`;
  if (toolDurOf(tool) >= toolMax(tool))
    return [html`<button class="btn" disabled>${name}</button>`];
  const price = toolFixPrice(tool, at.where);
  const lacks = toolMiss(price) !== '';
  const missing = toolMiss(toolFixCost(tool, at.where));
  const fix = html`
    <button class="btn ${lacks ? 'plain' : ''}" data-fix=${tool} @click=${runAndRefresh(() => toolDoFix({ t: tool, ...at }))}>
      <b>${name}</b>
      <span>${costChips(price.cost, price.coins)}${time}</span>
    </button>
  `;
  if (!missing || !toolAdPode()) return [fix];
  const ad = html`
    <button
      class="btn sun"
      title="O anúncio dá o que falta: ${missing}"
      data-ad=${tool}
      @click=${runAndRefresh(() => toolFixAd(tool, at))}
    >
      <b>▶ ${name} com anúncio</b>${time}
    </button>
  `;
  return lacks ? [ad] : [ad, fix];
}

function upgradeButton(tool: WearTool, at: Workshop) {
  const up = toolUpCost(tool, at.where);
  if (!up) {
    const note = tool === 'espada' ? `Nível ${bag.swordLvl}: suba no mercado` : 'Nível máximo';
    return html`<p class="workshop-time">${note}</p>`;
  }
  if (toolBroken(tool)) {
    return html`
      <button class="btn" disabled title="Refaça a ferramenta antes de melhorar">Refaça antes</button>
    `;
  }
  const locked = playerLevel() < up.lvl;
  return html`
    <button
      class="btn plain"
      data-up=${tool}
      ?disabled=${locked}
      @click=${runAndRefresh(() => toolDoUp({ t: tool, ...at }))}
    >
      <b>${locked ? `Nível ${up.lvl}` : 'Melhorar'}</b>
      <span>${costChips(up.cost, up.coins)}${locked ? nothing : html`<small>${fmtTime(up.sec)}</small>`}</span>
    </button>
  `;
}

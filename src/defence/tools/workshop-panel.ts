import './workshop-panel.css';
import { html, nothing } from 'lit-html';
import { game } from '../../engine/core/game';
import { fmtN, fmtTime } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { playerLevel } from '../../engine/world/land';
import { bag, have } from '../../farm/bag';
import { itemName } from '../../farm/items';
import { closeAll } from '../../farm/page';
import { costChips } from '../../shell/building/costs';
import { makePanel } from '../../shell/panels';
import { toolAdPode, toolFixAd } from './ad-fix';
import {
  MARKET_SHOP,
  toolDoFix,
  toolDoUp,
  toolTake,
  toolTakeAt,
  type Workshop,
  workshop,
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
  TIERS,
  type ToolJob,
  toolBroken,
  toolDurOf,
  toolEnd,
  toolMax,
  toolPlace,
  toolPronto,
  toolTier,
  type WearTool,
  wearOf,
  wearTools,
} from './wear';

/** Workshop for which the panel was opened. */
let opened = MARKET_SHOP;

const panel = makePanel({
  id: 'toolsPanel',
  title: () =>
    workshop(opened).where === 'carp' ? 'Carpintaria · ferramentas' : 'Oficina de ferramentas',
  icon: 'martelo',
  head: () => html`
    <span class="coins workshop-has">
      ${['madeira', 'ferro', 'ouro'].map((k) => html`<span>${ico(k, 's')}<b>${fmtN(have(k))}</b></span>`)}
      <span>${ico('moeda', 's')}<b>${fmtN(game.coins)}</b></span>
    </span>
  `,
  draw: () => {
    const at = workshop(opened);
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
        ${wearTools().map((t) => {
          const job = bag.toolDur.jobs[t];
          return job ? awayRow(t, job, at) : handRow(t, at);
        })}
      </div>
    `;
  },
});

/** Opens the panel of a workshop. Closes any other panel. */
export function openTools(at: Workshop): void {
  opened = at;
  closeAll();
  panel.open();
}

/** Returns a click handler that runs `work` and refreshes the panel. */
const andShow = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

/** Returns the remaining uses in percent, rounded. */
export const percentOf = (t: WearTool) => Math.round((100 * toolDurOf(t)) / toolMax(t));

/** Returns the state of a tool, which is also its CSS class. */
export const stateOf = (t: WearTool) =>
  bag.toolDur.jobs[t] ? 'away' : toolBroken(t) ? 'broken' : percentOf(t) <= 25 ? 'worn' : '';

function awayRow(t: WearTool, job: ToolJob, at: Workshop) {
  const label = itemName(t);
  const place = toolPlace(job);
  const here = job.where === at.where && job.bid === at.bid;
  const take = () => {
    toolTake({ t });
    toolTakeAt(at);
  };
  const [line, control] = !job.done
    ? [
        `Você usa de novo quando ficar ${toolPronto(t)} e você buscar.`,
        html`
          <p class="workshop-time">
            <b>${fmtTime(job.total - job.t)}</b>
            ${job.kind === 'up' ? 'melhorando' : 'consertando'} ${place}
          </p>
        `,
      ]
    : here
      ? [
          `Ficou ${toolPronto(t)}! Pegue de volta.`,
          html`<button class="btn sun" data-take=${t} @click=${andShow(take)}>Pegar</button>`,
        ]
      : [
          `Ficou ${toolPronto(t)}! Vá buscar ${place}.`,
          html`<p class="workshop-time">Pront${toolEnd(t)} ${place}: busque lá</p>`,
        ];
  const share = Math.round((100 * job.t) / job.total);
  return html`
    <article class="card workshop-tool away ${job.done ? 'ready' : ''}">
      ${ico(t)}
      <div>
        <h3>${label} <small>na oficina</small></h3>
        <span class="bar"><i style="width:${share}%"></i></span>
        <p>${line}</p>
      </div>
      <div class="workshop-do">${control}</div>
    </article>
  `;
}

function handRow(t: WearTool, at: Workshop) {
  const tier = toolTier(t);
  const level = t === 'espada' ? `Nv ${bag.swordLvl}` : `${TIERS[tier - 1]?.name} · Nv ${tier}`;
  const ways = mending(t, at);
  const left = toolBroken(t) ? `Quebrad${toolEnd(t)}` : `${toolDurOf(t)}/${toolMax(t)} usos`;
  return html`
    <article class="card workshop-tool ${stateOf(t)}">
      ${ico(t)}
      <div>
        <h3>${itemName(t)} <small>${level}</small></h3>
        <span class="bar"><i style="width:${percentOf(t)}%"></i></span>
        <p><b>${left}</b> · ${wearOf(t).better}</p>
      </div>
      <div class="workshop-do">${ways}${ways.length > 1 ? nothing : bettering(t, at)}</div>
    </article>
  `;
}

/** Returns the buttons for a repair: paid, with an ad that gives what is missing, or both. */
function mending(t: WearTool, at: Workshop) {
  const name = toolBroken(t) ? 'Refazer' : 'Consertar';
  const time = html`<small>${fmtTime(toolFixSec(t))}</small>`;
  if (toolDurOf(t) >= toolMax(t)) return [html`<button class="btn" disabled>${name}</button>`];
  const price = toolFixPrice(t, at.where);
  const lacks = toolMiss(price) !== '';
  const missing = toolMiss(toolFixCost(t, at.where));
  const fix = html`
    <button class="btn ${lacks ? 'plain' : ''}" data-fix=${t} @click=${andShow(() => toolDoFix({ t, ...at }))}>
      <b>${name}</b>
      <span>${costChips(price.cost, price.coins)}${time}</span>
    </button>
  `;
  if (!missing || !toolAdPode()) return [fix];
  const ad = html`
    <button
      class="btn sun"
      title="O anúncio dá o que falta: ${missing}"
      data-ad=${t}
      @click=${andShow(() => toolFixAd(t, at))}
    >
      <b>▶ ${name} com anúncio</b>${time}
    </button>
  `;
  return lacks ? [ad] : [ad, fix];
}

function bettering(t: WearTool, at: Workshop) {
  const up = toolUpCost(t, at.where);
  if (!up) {
    const note = t === 'espada' ? `Nível ${bag.swordLvl}: suba no mercado` : 'Nível máximo';
    return html`<p class="workshop-time">${note}</p>`;
  }
  if (toolBroken(t)) {
    return html`
      <button class="btn" disabled title="Refaça a ferramenta antes de melhorar">Refaça antes</button>
    `;
  }
  const locked = playerLevel() < up.lvl;
  return html`
    <button
      class="btn plain"
      data-up=${t}
      ?disabled=${locked}
      @click=${andShow(() => toolDoUp({ t, ...at }))}
    >
      <b>${locked ? `Nível ${up.lvl}` : 'Melhorar'}</b>
      <span>${costChips(up.cost, up.coins)}${locked ? nothing : html`<small>${fmtTime(up.sec)}</small>`}</span>
    </button>
  `;
}

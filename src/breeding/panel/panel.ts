import './panel.css';
import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { fmtN, fmtTime, oA, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { Animal } from '../../farm/animals/animals';
import { have } from '../../farm/bag';
import { type Building, buildingOf } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { feedTimeLeft } from '../../farm/feeding';
import { closePanels, tutorialOn } from '../../farm/page';
import { useSpot } from '../../farm/use';
import { board } from '../../shell/board';
import { showBuild } from '../../shell/building/build-panel';
import { pager } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { lotadoDe, lotOutro, warning } from '../crowded/crowded';
import { criaAdulto, criaGordoNome, criaNome, criaOf, isMale } from '../kinds';
import { criaIcone } from '../looks/model';
import { criaSal, criaSalPorque } from '../mating';
import {
  criaCap,
  criaCheio,
  criaConta,
  criaDoLar,
  criaLares,
  criaLarNome,
  criaMacho,
  criaOcupa,
  criaTeto,
} from '../places';
import { lotTemAbate } from '../slaughter/slaughter';
import { criaStatus } from '../status';
import { criaMove, criaMovePorque, criaValor, criaVende } from '../trade';
import { criaOpen } from '../trough';

/** State of the panel. */
const shown = {
  /** id of the house */
  cur: 0,
  /** number of the animal whose sale must be confirmed with a second click; 0 if there is none */
  conf: 0,
  /** number of the animal that is being moved; 0 if there is none */
  mov: 0,
};

/** Opens the slaughterhouse's screen, on the given house. Only called if the farm has a slaughterhouse. */
export const abateOpen = hook((_home?: number): void => {});

const house = () => buildingOf(shown.cur);

/** Returns a handler that calls `work` and redraws the panel. */
const andShow = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

const placesOf = (b: Building) => `${Math.max(0, criaOcupa(b))} de ${criaCap(b)} lugares`;

// --- the house ---

function info(b: Building) {
  const young = criaDoLar(b.id).filter((a) => !criaAdulto(a)).length;
  const full = lotadoDe(b);
  const limit = `${criaConta(b)} de ${criaTeto(b)}`;
  return html`
    <p class="cria-info">
      <span>
        ${
          full
            ? html`<b class="lot-chip">${warning()}Lotad${oA(nameOf(b))}: ${full.n} adultos para ${full.cap} lugares</b>`
            : placesOf(b)
        }
        ${criaMacho(b) ? '+ o macho' : nothing}
      </span>
      ${young ? html`<span>${plural(young, 'filhote', 'filhotes')}</span>` : nothing}
      <span>
        ${criaCheio(b) ? html`<b class="bad">${limit}: cheio, não dá mais cria</b>` : `${limit} no máximo`}
      </span>
      <span>${b.fed ? `cocho cheio: produz em ${fmtTime(feedTimeLeft(b))}` : 'cocho vazio'}</span>
    </p>
  `;
}

const nameOf = ({ type }: Building) => BUILDS[type]?.name ?? '';

/** Hint on what the player can do now, after the buttons. */
function advice(b: Building): string {
  const row = criaOf(BUILDS[b.type]?.animal ?? '');
  const expects = criaDoLar(b.id).some((a) => a.preg);
  const why = criaSalPorque(b);
  if (why && !(row?.sal && expects)) return why;
  if (expects) return 'Dê ração todo dia: prenha sem comer pode perder a cria.';
  return `Com o sal, uma fêmea fica prenha: a cria nasce em ${row?.gest} dias (ela pode perder a cria).`;
}

/** Returns a handler that closes the panel and then calls `to`. */
const leave = (to: () => unknown) => () => {
  closePanels();
  to();
};

function bar(b: Building) {
  const { id } = b;
  const row = criaOf(BUILDS[b.type]?.animal ?? '');
  const full = lotadoDe(b);
  const other = lotOutro(b);
  return html`
    <div class="cria-bar ${full ? 'lot' : ''}">
      ${
        b.fed || !criaDoLar(id).length
          ? nothing
          : html`<button class="btn" id="criaRacao" @click=${leave(() => useSpot(`cocho:${id}`))}>
              ${ico('racao')}Pôr ração
            </button>`
      }
      ${
        row?.sal
          ? html`<button class="btn plain" id="criaSal" data-quick ?disabled=${!!criaSalPorque(b)} @click=${andShow(() => criaSal(id))}>
              ${ico('sal_mineral')}Dar sal mineral · tem ${fmtN(have('sal_mineral'))}
            </button>`
          : nothing
      }
      ${full ? crowdedButtons(b, other) : html`<p>${advice(b)}</p>`}
    </div>
  `;
}

function crowdedButtons(b: Building, other: string) {
  const abate = lotTemAbate();
  const name = nameOf(b).toLowerCase();
  const end = abate
    ? ', venda ou leve alguns para o abatedouro.'
    : ' ou venda alguns aqui embaixo.';
  return html`
    <button class="btn" id="criaLotFaz" @click=${leave(() => showBuild('animais'))}>
      ${ico('martelo')}Construir ${other}
    </button>
    ${
      abate
        ? html`<button class="btn plain" id="criaLotAbate" @click=${leave(() => abateOpen(b.id))}>
            ${ico('b_abatedouro')}Abatedouro
          </button>`
        : nothing
    }
    <p class="lot-lede">Quem passou do limite não produz. Faça ${other} ${name}${end}</p>
  `;
}

// --- its animals ---

const sexChip = (a: Animal) =>
  html`<i class="cria-chip ${isMale(a) ? 'm' : 'f'}">${isMale(a) ? '♂' : '♀'}</i>`;

function animalRow(a: Animal) {
  const num = a.num ?? 0;
  const grown = criaAdulto(a);
  const sure = shown.conf === num;
  return html`
    <article class="card cria-row" data-animal=${num}>
      ${ico(criaIcone(a))}
      <div>
        <b>
          ${criaNome(a)} ${grown ? nothing : html`<i class="cria-chip young">filhote</i>`} ${sexChip(a)}
          ${a.perdeu && !a.preg ? html`<i class="cria-chip lost">💔 perdeu a cria</i>` : nothing}
        </b>
        <small>${criaStatus(a)}${grown ? ` · ${criaGordoNome(a).toLowerCase()}` : nothing}</small>
      </div>
      <div class="cria-do">
        <span class="cria-price">${ico('moeda', 's')}${criaValor(a)}</span>
        ${
          criaLares(a.type).length > 1
            ? html`<button class="btn plain" data-move @click=${andShow(() => {
                set(shown, { mov: num, conf: 0 });
                pager[`criam:${shown.cur}`] = 0;
              })}>Mover</button>`
            : nothing
        }
        ${
          tutorialOn() // the tutorial still needs these hens
            ? nothing
            : html`<button class="btn ${sure ? 'berry' : 'plain'}" data-sell ?data-quick=${!sure} @click=${andShow(
                () => {
                  shown.conf = sure ? 0 : num;
                  if (sure) criaVende(a);
                },
              )}>${sure ? 'Confirmar' : 'Vender'}</button>`
        }
      </div>
    </article>
  `;
}

// --- moving an animal to another house ---

function moving(b: Building, a: Animal) {
  const others = criaLares(a.type).filter(({ id }) => id !== b.id);
  return html`
    <div class="cria-bar">
      <button class="btn plain" id="criaVolta" @click=${andShow(() => (shown.mov = 0))}>Voltar</button>
      <p>Para onde vai <b>${criaNome(a)}</b>? O 1º macho e os filhotes não ocupam vaga.</p>
    </div>
    ${board({
      id: `criam:${b.id}`,
      cards: others.map((to) => {
        const why = criaMovePorque(a, to);
        return html`
          <article class="card cria-row ${why ? 'dim' : ''}" data-house=${to.id}>
            ${ico(`b_${to.type}`)}
            <div>
              <b>${criaLarNome(to)}</b>
              <small>
                ${placesOf(to)} ${criaMacho(to) ? '+ o macho' : '· sem macho'}${why ? ` · ${why.toLowerCase()}` : nothing}
              </small>
            </div>
            <div class="cria-do">
              <button class="btn" ?disabled=${!!why} @click=${andShow(() => {
                shown.mov = 0;
                criaMove(a, to.id);
              })}>Mover para cá</button>
            </div>
          </article>
        `;
      }),
    })}
  `;
}

const panel = makePanel({
  id: 'criaPanel',
  wide: true,
  title: () => {
    const b = house();
    return b ? criaLarNome(b) : '';
  },
  icon: () => `b_${house()?.type ?? ''}`,
  draw: () => {
    const b = house();
    if (!b) {
      // another player has removed the house
      queueMicrotask(closePanels);
      return nothing;
    }
    const all = criaDoLar(b.id);
    const goes = all.find(({ num }) => num === shown.mov && num);
    if (!goes) shown.mov = 0;
    return html`
      <div class="cria">
        ${info(b)}
        ${
          goes
            ? moving(b, goes)
            : html`${bar(b)}${board({
                id: `cria:${b.id}`,
                cards: all.map(animalRow),
                empty: 'Nenhum bicho aqui ainda. Compre no mercado.',
              })}`
        }
      </div>
    `;
  },
});

criaOpen.answer((id) => {
  const b = buildingOf(id);
  if (!b || !BUILDS[b.type]?.animal) return false;
  set(shown, { cur: id, conf: 0, mov: 0 });
  pager[`cria:${id}`] = 0;
  return panel.open();
});

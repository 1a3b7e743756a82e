import './panel.css';
import { html, nothing } from 'lit-html';
import { hook } from '../../engine/core/hook';
import { set } from '../../engine/core/set';
import { articleOf, fmtN, fmtTime, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import type { Animal } from '../../farm/animals/animals';
import { have } from '../../farm/bag';
import { type Building, findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { feedTimeLeft } from '../../farm/feeding';
import { closePanels, tutorialOn } from '../../farm/page';
import { useSpot } from '../../farm/use';
import { board } from '../../shell/board';
import { openBuildTab } from '../../shell/building/build-panel';
import { pager } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { lotadoDe, lotOutro, warningSign } from '../crowded/crowded';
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
const panelState = {
  /** id of the house */
  cur: 0,
  /** number of the animal whose sale must be confirmed with a second click; 0 if there is none */
  conf: 0,
  /** number of the animal that is being moved; 0 if there is none */
  mov: 0,
};

/** Opens the slaughterhouse's screen, on the given house. Only called if the farm has a slaughterhouse. */
export const abateOpen = hook((_home?: number): void => {});

const shownHouse = () => findBuilding(panelState.cur);

/** Returns a handler that calls `work` and redraws the panel. */
const andRefresh = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

const placesText = (b: Building) => `${Math.max(0, criaOcupa(b))} de ${criaCap(b)} lugares`;

// --- the house ---

function renderInfo(building: Building) {
  const young = criaDoLar(building.id).filter((a) => !criaAdulto(a)).length;
  const full = lotadoDe(building);
  const limit = `${criaConta(building)} de ${criaTeto(building)}`;
  return html`
    <p class="cria-info">
      <span>
        ${
          full
            ? html`<b class="lot-chip">${warningSign()}Lotad${articleOf(houseName(building))}: ${full.n} adultos para ${full.cap} lugares</b>`
            : placesText(building)
        }
        ${criaMacho(building) ? '+ o macho' : nothing}
      </span>
      ${young ? html`<span>${plural(young, 'filhote', 'filhotes')}</span>` : nothing}
      <span>
        ${criaCheio(building) ? html`<b class="bad">${limit}: cheio, não dá mais cria</b>` : `${limit} no máximo`}
      </span>
      <span>${building.fed ? `cocho cheio: produz em ${fmtTime(feedTimeLeft(building))}` : 'cocho vazio'}</span>
    </p>
  `;
}

const houseName = ({ type }: Building) => BUILDS[type]?.name ?? '';

/** Hint on what the player can do now, after the buttons. */
function adviceText(building: Building): string {
  const def = criaOf(BUILDS[building.type]?.animal ?? '');
  const isPregnant = criaDoLar(building.id).some((a) => a.preg);
  const reason = criaSalPorque(building);
  if (reason && !(def?.sal && isPregnant)) return reason;
  if (isPregnant) return 'Dê ração todo dia: prenha sem comer pode perder a cria.';
  return `Com o sal, uma fêmea fica prenha: a cria nasce em ${def?.gest} dias (ela pode perder a cria).`;
}

/** Returns a handler that closes the panel and then calls `to`. */
const closeThen = (to: () => unknown) => () => {
  closePanels();
  to();
};

function renderActions(building: Building) {
  const { id } = building;
  const def = criaOf(BUILDS[building.type]?.animal ?? '');
  const full = lotadoDe(building);
  const other = lotOutro(building);
  return html`
    <div class="cria-bar ${full ? 'lot' : ''}">
      ${
        building.fed || !criaDoLar(id).length
          ? nothing
          : html`<button class="btn" id="criaRacao" @click=${closeThen(() => useSpot(`cocho:${id}`))}>
              ${ico('racao')}Pôr ração
            </button>`
      }
      ${
        def?.sal
          ? html`<button class="btn plain" id="criaSal" data-quick ?disabled=${!!criaSalPorque(building)} @click=${andRefresh(() => criaSal(id))}>
              ${ico('sal_mineral')}Dar sal mineral · tem ${fmtN(have('sal_mineral'))}
            </button>`
          : nothing
      }
      ${full ? renderCrowdedButtons(building, other) : html`<p>${adviceText(building)}</p>`}
    </div>
  `;
}

function renderCrowdedButtons(building: Building, other: string) {
  const abate = lotTemAbate();
  const name = houseName(building).toLowerCase();
  const end = abate
    ? ', venda ou leve alguns para o abatedouro.'
    : ' ou venda alguns aqui embaixo.';
  return html`
    <button class="btn" id="criaLotFaz" @click=${closeThen(() => openBuildTab('animais'))}>
      ${ico('martelo')}Construir ${other}
    </button>
    ${
      abate
        ? html`<button class="btn plain" id="criaLotAbate" @click=${closeThen(() => abateOpen(building.id))}>
            ${ico('b_abatedouro')}Abatedouro
          </button>`
        : nothing
    }
    <p class="lot-lede">Quem passou do limite não produz. Faça ${other} ${name}${end}</p>
  `;
}

// --- its animals ---

const renderSex = (animal: Animal) =>
  html`<i class="cria-chip ${isMale(animal) ? 'm' : 'f'}">${isMale(animal) ? '♂' : '♀'}</i>`;

function renderAnimal(animal: Animal) {
  const num = animal.num ?? 0;
  const grown = criaAdulto(animal);
  const isConfirming = panelState.conf === num;
  return html`
    <article class="card cria-row" data-animal=${num}>
      ${ico(criaIcone(animal))}
      <div>
        <b>
          ${criaNome(animal)} ${grown ? nothing : html`<i class="cria-chip young">filhote</i>`} ${renderSex(animal)}
          ${animal.perdeu && !animal.preg ? html`<i class="cria-chip lost">💔 perdeu a cria</i>` : nothing}
        </b>
        <small>${criaStatus(animal)}${grown ? ` · ${criaGordoNome(animal).toLowerCase()}` : nothing}</small>
      </div>
      <div class="cria-do">
        <span class="cria-price">${ico('moeda', 's')}${criaValor(animal)}</span>
        ${
          criaLares(animal.type).length > 1
            ? html`<button class="btn plain" data-move @click=${andRefresh(() => {
                set(panelState, { mov: num, conf: 0 });
                pager[`criam:${panelState.cur}`] = 0;
              })}>Mover</button>`
            : nothing
        }
        ${
          tutorialOn() // the tutorial still needs these hens
            ? nothing
            : html`<button class="btn ${isConfirming ? 'berry' : 'plain'}" data-sell ?data-quick=${!isConfirming} @click=${andRefresh(
                () => {
                  panelState.conf = isConfirming ? 0 : num;
                  if (isConfirming) criaVende(animal);
                },
              )}>${isConfirming ? 'Confirmar' : 'Vender'}</button>`
        }
      </div>
    </article>
  `;
}

// --- moving an animal to another house ---

function renderMoveTargets(building: Building, animal: Animal) {
  const others = criaLares(animal.type).filter(({ id }) => id !== building.id);
  return html`
    <div class="cria-bar">
      <button class="btn plain" id="criaVolta" @click=${andRefresh(() => (panelState.mov = 0))}>Voltar</button>
      <p>Para onde vai <b>${criaNome(animal)}</b>? O 1º macho e os filhotes não ocupam vaga.</p>
    </div>
    ${board({
      id: `criam:${building.id}`,
      cards: others.map((to) => {
        const reason = criaMovePorque(animal, to);
        return html`
          <article class="card cria-row ${reason ? 'dim' : ''}" data-house=${to.id}>
            ${ico(`b_${to.type}`)}
            <div>
              <b>${criaLarNome(to)}</b>
              <small>
                ${placesText(to)} ${criaMacho(to) ? '+ o macho' : '· sem macho'}${reason ? ` · ${reason.toLowerCase()}` : nothing}
              </small>
            </div>
            <div class="cria-do">
              <button class="btn" ?disabled=${!!reason} @click=${andRefresh(() => {
                panelState.mov = 0;
                criaMove(animal, to.id);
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
    const building = shownHouse();
    return building ? criaLarNome(building) : '';
  },
  icon: () => `b_${shownHouse()?.type ?? ''}`,
  draw: () => {
    const building = shownHouse();
    if (!building) {
      // another player has removed the house
      queueMicrotask(closePanels);
      return nothing;
    }
    const all = criaDoLar(building.id);
    const movedAnimal = all.find(({ num }) => num === panelState.mov && num);
    if (!movedAnimal) panelState.mov = 0;
    return html`
      <div class="cria">
        ${renderInfo(building)}
        ${
          movedAnimal
            ? renderMoveTargets(building, movedAnimal)
            : html`${renderActions(building)}${board({
                id: `cria:${building.id}`,
                cards: all.map(renderAnimal),
                empty: 'Nenhum bicho aqui ainda. Compre no mercado.',
              })}`
        }
      </div>
    `;
  },
});

criaOpen.answer((id) => {
  const building = findBuilding(id);
  if (!building || !BUILDS[building.type]?.animal) return false;
  set(panelState, { cur: id, conf: 0, mov: 0 });
  pager[`cria:${id}`] = 0;
  return panel.open();
});

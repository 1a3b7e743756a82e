import './screen.css';
import { html, nothing } from 'lit-html';
import { set } from '../../engine/core/set';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { type Animal, animals } from '../../farm/animals/animals';
import { have } from '../../farm/bag';
import { type Building, buildingOf, buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { board } from '../../shell/board';
import { fitPaged, pageLine, pager, pageTurned } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { criaAdulto, criaGordo, criaGordoNome, criaNome, isMale } from '../kinds';
import { criaIcone } from '../looks/model';
import { abateOpen } from '../panel/panel';
import { criaDoLar, criaLarNome, criaSobra } from '../places';
import { abate, abateCarnes, abatePorque } from './slaughter';

/** Key of the list of houses in `pager`. */
const HOUSES = 'abate';

/** State of the screen; kept until the page is closed. */
const AB = {
  /** id of the chosen house */
  lar: 0,
  /** id of the house for which the list was last turned to the right page */
  larVisto: 0,
  /** number of the animal whose slaughter must be confirmed with a second click; 0 if there is none */
  conf: 0,
  /** true if this applies to all animals without a place */
  confTodos: false,
};

/** True if an animal can be slaughtered now. */
const may = (a: Animal) => !abatePorque(a);
/** True if it can be slaughtered and has no place in its house. */
const over = (a: Animal) => criaSobra(a) && may(a);

/** Returns all animal houses, sorted by type. */
export const abLares = (): Building[] =>
  buildings
    .filter(({ type }) => BUILDS[type]?.animal)
    .sort((a, b) => (a.type === b.type ? a.id - b.id : a.type < b.type ? -1 : 1));

/** Name of a house, always with its number: "Chiqueiro 1". */
export const abNome = (b: Building) => criaLarNome(b, true);

/** Returns the house to show: the chosen one, or the first with animals that have no place or can be slaughtered. */
function chosen(houses: Building[]): Building | undefined {
  const some = (what: (a: Animal) => boolean) => houses.find(({ id }) => criaDoLar(id).some(what));
  const b = houses.find(({ id }) => id === AB.lar) ?? some(over) ?? some(may) ?? houses[0];
  AB.lar = b?.id ?? 0;
  return b;
}

/** Returns a handler that calls `work` and redraws the panel. */
const andShow = (work: () => unknown) => () => {
  work();
  panel.refresh();
};

function houseTab(b: Building) {
  const here = criaDoLar(b.id);
  const many = here.filter(over).length;
  const ready = here.filter(may).length;
  return html`
    <button
      class="tab ${b.id === AB.lar ? 'on' : ''}"
      data-house=${b.id}
      aria-pressed=${b.id === AB.lar}
      @click=${andShow(() => set(AB, { lar: b.id, larVisto: b.id, conf: 0, confTodos: false }))}
    >
      ${ico(BUILDS[b.type]?.animal ?? '')}
      <span>
        ${abNome(b)}
        <small>
          ${plural(here.length, 'bicho', 'bichos')}
          ${
            many
              ? html`· <b class="over">${plural(many, 'sobra', 'sobram')}</b>`
              : ready
                ? html`· <b class="ready">${plural(ready, 'pronto', 'prontos')}</b>`
                : nothing
          }
        </small>
      </span>
    </button>
  `;
}

/** Renders the list of houses. If the house was chosen elsewhere, the list turns to its page, once. */
function column(houses: Building[]) {
  let page = fitPaged(HOUSES, houses);
  if (AB.larVisto !== AB.lar) {
    AB.larVisto = AB.lar;
    for (let n = 0; n < page.pages && !page.items.some(({ id }) => id === AB.lar); n++) {
      pager[HOUSES] = n;
      page = fitPaged(HOUSES, houses);
    }
  }
  return html`
    <div class="ab-houses" data-fit=${HOUSES} data-held=${page.held}>${page.items.map(houseTab)}</div>
    ${pageLine(HOUSES, page)}
  `;
}

function animalCard(a: Animal) {
  const num = a.num ?? 0;
  const why = abatePorque(a);
  const many = criaSobra(a);
  const sure = AB.conf === num;
  const mark = criaAdulto(a) ? (isMale(a) ? '♂' : '♀') : 'filhote';
  return html`
    <article class="card ab-card ${why ? 'dim' : many ? 'many' : ''}" data-animal=${num}>
      <div class="ab-face">${ico(criaIcone(a))}${many ? html`<em>sobra</em>` : nothing}</div>
      <div>
        <b>${criaNome(a)} <i class=${criaAdulto(a) ? (isMale(a) ? 'm' : 'f') : ''}>${mark}</i></b>
        ${
          criaAdulto(a)
            ? html`<span class="ab-fat" style="--full:${Math.round(100 * criaGordo(a))}%"></span>
              <small>${criaGordoNome(a)}</small>`
            : html`<small>ainda crescendo</small>`
        }
      </div>
      ${
        why
          ? html`<p>${why}</p>`
          : html`<div class="ab-do">
              <span>${ico('carne', 's')}+${abateCarnes(a)}</span>
              <button class="btn ${sure ? 'berry' : ''}" ?data-quick=${!sure} @click=${andShow(
                () => {
                  set(AB, { conf: sure ? 0 : num, confTodos: false });
                  if (sure) abate(a);
                },
              )}>${sure ? 'Confirmar' : 'Abater'}</button>
            </div>`
      }
    </article>
  `;
}

/** Button that slaughters all animals without a place in the chosen house, on the second click. */
function allOver(many: Animal[]) {
  if (!many.length) {
    AB.confTodos = false;
    return nothing;
  }
  const { confTodos } = AB;
  const meat = many.reduce((sum, a) => sum + abateCarnes(a), 0);
  const what = many.length > 1 ? `os ${many.length} que sobram` : 'o que sobra';
  return html`
    <button class="btn ${confTodos ? 'berry' : 'sun'}" id="abTodos" @click=${andShow(() => {
      set(AB, { confTodos: !confTodos, conf: 0 });
      if (confTodos) many.forEach(abate);
    })}>
      ${confTodos ? `Confirmar: abater ${many.length}?` : html`Abater ${what} ${ico('carne', 's')}+${meat}`}
    </button>
  `;
}

/** Sort order of the animals: those without a place, the others that can be slaughtered, the rest. */
const rank = (a: Animal) => (over(a) ? 0 : may(a) ? 1 : 2);

function draw() {
  const houses = abLares();
  const b = chosen(houses);
  if (!b) return html`<p class="none-here">Você ainda não tem abrigo de bichos.</p>`;
  const here = criaDoLar(b.id);
  const ready = here.filter(may).length;
  return html`
    <div class="abate">
      <header>
        <h3>${abNome(b)}</h3>
        <p>
          ${plural(here.length, 'bicho', 'bichos')} ·
          ${ready ? plural(ready, 'pronto', 'prontos') : 'nenhum pronto'}
        </p>
        ${allOver(here.filter(over))}
      </header>
      ${board({
        id: `abate:${b.id}`,
        cats: column(houses),
        cards: [...here].sort((a, c) => rank(a) - rank(c)).map(animalCard),
        empty: 'Nenhum bicho neste curral.',
      })}
    </div>
  `;
}

function chips() {
  const ready = animals.filter(may).length;
  const many = animals.filter(over).length;
  return html`
    <span class="ab-chip">${ico('carne', 's')}${fmtN(have('carne'))} de carne</span>
    <span class="ab-chip ready">${plural(ready, 'pronto', 'prontos')} para abater</span>
    ${many ? html`<span class="ab-chip over">${many} sobrando</span>` : nothing}
  `;
}

const panel = makePanel({
  id: 'abatePanel',
  title: 'Abatedouro',
  icon: 'b_abatedouro',
  wide: true,
  head: chips,
  draw,
});

// another page shows other animals, so the one to confirm may no longer be visible
pageTurned.wrap((inner) => () => {
  AB.conf = 0;
  inner();
});

abateOpen.answer((home) => {
  set(AB, { conf: 0, confTodos: false, larVisto: 0 });
  if (home && buildingOf(home)) AB.lar = home;
  panel.open();
});

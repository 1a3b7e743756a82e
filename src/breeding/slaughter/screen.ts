import './screen.css';
import { html, nothing } from 'lit-html';
import { setFields } from '../../engine/core/set';
import { fmtN, plural } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { type Animal, animals } from '../../farm/animals/animals';
import { have } from '../../farm/bag';
import { type Building, buildings, findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { cardBoard } from '../../shell/board';
import { fitPaged, pageNavigation, pager, redrawOpenPanel } from '../../shell/pages';
import { makePanel } from '../../shell/panels';
import { criaAdulto, criaGordo, criaGordoNome, criaNome, isMale } from '../kinds';
import { animalIconKey } from '../looks/model';
import { abateOpen } from '../panel/panel';
import { criaDoLar, criaLarNome, criaSobra } from '../places';
import { abate, abateCarnes, abatePorque } from './slaughter';

/** Key under which `pager` keeps the current page of the list of houses. */
const HOUSES_PAGE_KEY = 'abate';

/** State of the slaughterhouse's screen; kept while it is closed. */
const AB = {
  /** id of the chosen house */
  houseId: 0,
  /** id of the house to whose page the list has already turned by itself; then the player can turn to other pages */
  lastRevealedHouseId: 0,
  /** `idNumber` of the animal whose slaughter must be confirmed with a second click; 0 if there is none */
  idToSlaughter: 0,
  /** true while the slaughter of all animals without a place waits for a second click */
  isConfirmingAll: false,
};

/** True if an animal can be slaughtered now. */
const canSlaughter = (a: Animal) => !abatePorque(a);
/** True if an animal can be slaughtered and has no place in its house. */
const isSurplus = (a: Animal) => criaSobra(a) && canSlaughter(a);

/** Returns all animal houses, sorted by type. */
export const abLares = (): Building[] =>
  buildings
    .filter(({ type }) => BUILDS[type]?.animalKind)
    .sort((a, b) => (a.type === b.type ? a.id - b.id : a.type < b.type ? -1 : 1));

/** Name of a house, always with its number: "Chiqueiro 1". */
export const abNome = (b: Building) => criaLarNome(b, true);

/** Returns the house to show: the chosen one, or the first with animals that have no place or can be slaughtered. */
function findShownHouse(houses: Building[]): Building | undefined {
  const findHouse = (isMatch: (a: Animal) => boolean) =>
    houses.find(({ id }) => criaDoLar(id).some(isMatch));
  const building =
    houses.find(({ id }) => id === AB.houseId) ??
    findHouse(isSurplus) ??
    findHouse(canSlaughter) ??
    houses[0];
  AB.houseId = building?.id ?? 0;
  return building;
}

function renderHouseTab(building: Building) {
  const residents = criaDoLar(building.id);
  const surplusCount = residents.filter(isSurplus).length;
  const slaughterableCount = residents.filter(canSlaughter).length;
  return html`
    <button
      class="tab ${building.id === AB.houseId ? 'on' : ''}"
      data-house=${building.id}
      aria-pressed=${building.id === AB.houseId}
      @click=${() => setFields(AB, { houseId: building.id, lastRevealedHouseId: building.id, idToSlaughter: 0, isConfirmingAll: false })}
    >
      ${ico(BUILDS[building.type]?.animalKind ?? '')}
      <span>
        ${abNome(building)}
        <small>
          ${plural(residents.length, 'bicho', 'bichos')}
          ${
            surplusCount
              ? html`· <b class="over">${plural(surplusCount, 'sobra', 'sobram')}</b>`
              : slaughterableCount
                ? html`· <b class="ready">${plural(slaughterableCount, 'pronto', 'prontos')}</b>`
                : nothing
          }
        </small>
      </span>
    </button>
  `;
}

/**
 * Renders the list of houses. If the chosen house has changed without a click in the list, the list turns once to the
 * page that shows it.
 */
function renderHouses(houses: Building[]) {
  let page = fitPaged(HOUSES_PAGE_KEY, houses);
  // until it is known how many houses fit, the first page contains all
  if (AB.lastRevealedHouseId !== AB.houseId && page.items.length < houses.length) {
    AB.lastRevealedHouseId = AB.houseId;
    for (
      let pageIndex = 0;
      pageIndex < page.pageCount && !page.items.some(({ id }) => id === AB.houseId);
      pageIndex++
    ) {
      pager[HOUSES_PAGE_KEY] = pageIndex;
      page = fitPaged(HOUSES_PAGE_KEY, houses);
    }
  }
  return html`
    <div class="ab-houses" data-fit=${HOUSES_PAGE_KEY} data-held=${page.layoutKey}>${page.items.map(renderHouseTab)}</div>
    ${pageNavigation(HOUSES_PAGE_KEY, page)}
  `;
}

function renderAnimalCard(animal: Animal) {
  const idNumber = animal.idNumber ?? 0;
  const reason = abatePorque(animal);
  const hasNoPlace = criaSobra(animal);
  const isConfirmingSlaughter = AB.idToSlaughter === idNumber;
  const sexMark = criaAdulto(animal) ? (isMale(animal) ? '♂' : '♀') : 'filhote';
  return html`
    <article class="card ab-card ${reason ? 'dim' : hasNoPlace ? 'many' : ''}" data-animal=${idNumber}>
      <div class="ab-face">${ico(animalIconKey(animal))}${hasNoPlace ? html`<em>sobra</em>` : nothing}</div>
      <div>
        <b>${criaNome(animal)} <i class=${criaAdulto(animal) ? (isMale(animal) ? 'm' : 'f') : ''}>${sexMark}</i></b>
        ${
          criaAdulto(animal)
            ? html`<span class="ab-fat" style="--full:${Math.round(100 * criaGordo(animal))}%"></span>
              <small>${criaGordoNome(animal)}</small>`
            : html`<small>ainda crescendo</small>`
        }
      </div>
      ${
        reason
          ? html`<p>${reason}</p>`
          : html`<div class="ab-do">
              <span>${ico('carne', 's')}+${abateCarnes(animal)}</span>
              <button class="btn ${isConfirmingSlaughter ? 'berry' : ''}" ?data-quick=${!isConfirmingSlaughter} @click=${() => {
                setFields(AB, {
                  idToSlaughter: isConfirmingSlaughter ? 0 : idNumber,
                  isConfirmingAll: false,
                });
                if (isConfirmingSlaughter) abate(animal);
              }}>${isConfirmingSlaughter ? 'Confirmar' : 'Abater'}</button>
            </div>`
      }
    </article>
  `;
}

/** Button that slaughters all animals without a place in the chosen house, on the second click. */
function renderSlaughterAll(surplus: Animal[]) {
  if (!surplus.length) {
    AB.isConfirmingAll = false;
    return nothing;
  }
  const { isConfirmingAll } = AB;
  const meatCount = surplus.reduce((sum, a) => sum + abateCarnes(a), 0);
  const surplusText = surplus.length > 1 ? `os ${surplus.length} que sobram` : 'o que sobra';
  return html`
    <button class="btn ${isConfirmingAll ? 'berry' : 'sun'}" id="abTodos" @click=${() => {
      setFields(AB, { isConfirmingAll: !isConfirmingAll, idToSlaughter: 0 });
      if (isConfirmingAll) surplus.forEach(abate);
    }}>
      ${isConfirmingAll ? `Confirmar: abater ${surplus.length}?` : html`Abater ${surplusText} ${ico('carne', 's')}+${meatCount}`}
    </button>
  `;
}

/** Sort order of the animals: those without a place, the others that can be slaughtered, the rest. */
const animalSortOrder = (a: Animal) => (isSurplus(a) ? 0 : canSlaughter(a) ? 1 : 2);

function renderScreen() {
  const houses = abLares();
  const building = findShownHouse(houses);
  if (!building) return html`<p class="none-here">Você ainda não tem abrigo de bichos.</p>`;
  const residents = criaDoLar(building.id);
  const slaughterableCount = residents.filter(canSlaughter).length;
  return html`
    <div class="abate">
      <header>
        <h3>${abNome(building)}</h3>
        <p>
          ${plural(residents.length, 'bicho', 'bichos')} ·
          ${slaughterableCount ? plural(slaughterableCount, 'pronto', 'prontos') : 'nenhum pronto'}
        </p>
        ${renderSlaughterAll(residents.filter(isSurplus))}
      </header>
      ${cardBoard({
        id: `abate:${building.id}`,
        categoryColumn: renderHouses(houses),
        cards: [...residents]
          .sort((a, b) => animalSortOrder(a) - animalSortOrder(b))
          .map(renderAnimalCard),
        emptyText: 'Nenhum bicho neste curral.',
      })}
    </div>
  `;
}

function renderChips() {
  const slaughterableCount = animals.filter(canSlaughter).length;
  const surplusCount = animals.filter(isSurplus).length;
  return html`
    <span class="ab-chip">${ico('carne', 's')}${fmtN(have('carne'))} de carne</span>
    <span class="ab-chip ready">${plural(slaughterableCount, 'pronto', 'prontos')} para abater</span>
    ${surplusCount ? html`<span class="ab-chip over">${surplusCount} sobrando</span>` : nothing}
  `;
}

const slaughterPanel = makePanel({
  id: 'abatePanel',
  title: 'Abatedouro',
  icon: 'b_abatedouro',
  isWide: true,
  headerContent: renderChips,
  draw: renderScreen,
});

// When the player turns a page, cancel the slaughter that waits for a second click: its animal may be out of view.
redrawOpenPanel.wrap((inner) => () => {
  AB.idToSlaughter = 0;
  inner();
});

abateOpen.answer((houseId) => {
  setFields(AB, { idToSlaughter: 0, isConfirmingAll: false, lastRevealedHouseId: 0 });
  if (houseId && findBuilding(houseId)) AB.houseId = houseId;
  slaughterPanel.open();
});

import './screen.css';
import { html, nothing, render } from 'lit-html';
import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { ico } from '../../engine/icons/icons';
import { cancelPlacing } from '../../farm/building/placing';
import { closePanels } from '../../farm/page';
import { acct } from '../../online/account/state';
import { HOW_TO_SIGN_IN } from '../../online/home/home-buttons';
import { updateLayoutClass } from '../../shell/layout';
import { redrawOpenPanel } from '../../shell/pages';
import { registerWindow } from '../../shell/panels';
import { adaptTextToControls } from '../../shell/words';
import { CARGA, cargaFim, cargaMostra, cargaPasso, cargaQuadro } from '../loading/loading';
import { mwLimpa, mwMonta } from '../map/map';
import {
  isFarView,
  mapPointerDown,
  mapPointerMove,
  mwCamAjusta,
  mwPlacasRefaz,
  mwSolta,
  mwZoom,
} from '../map/view';
import { portraitsDrawn } from '../people/faces';
import { mwAtualiza } from '../people/friendship';
import { badgeText, mwNovidades, nov } from '../people/news';
import { farmCard } from './card';
import { moveHint } from './hint';
import { listPanel } from './list';
import { mwAmigos, mwRanking, mwVisitas } from './lists';
import { mapMessage, mwCarrega, mwMeio } from './load';
import { handleEnter, handleTyping, mwBusca, resetSearch, search, showNextMatch } from './search';
import { MUNDO, mapControlAreas, mundoFecha, mwDicaSome, redrawWorldScreen } from './state';
import { mwNoiteAvisa } from './waiting';

const worldElement = document.createElement('div');
worldElement.id = 'mundo';
worldElement.className = 'overlay';
worldElement.hidden = true;
const mapLayer = document.createElement('div');
mapLayer.className = 'mw-map';
const controlsLayer = document.createElement('div');
controlsLayer.className = 'mw-over';
worldElement.append(mapLayer, controlsLayer);
setFields(MUNDO, { element: worldElement, mapLayer });
mapLayer.addEventListener('pointerdown', (e) => mapPointerDown(e));
mapLayer.addEventListener('pointermove', (e) => mapPointerMove(e));
mapLayer.addEventListener('pointerup', (e) => mwSolta(e));
mapLayer.addEventListener('pointercancel', (e) => mwSolta(e));

/** Must be called when the World map closes, so that the game goes on. `registerWindow` returns this function. */
let unregisterWindow = () => {};

/** Opens the World map; false if that isn't possible now. */
export function mundoMostra(): boolean {
  if (MUNDO.isOpen || game.state !== 'playing') return false;
  if (!worldElement.isConnected) $('panels')?.append(worldElement);
  cancelPlacing();
  unregisterWindow = registerWindow({ element: worldElement, close: closeOverlayOrMap });
  resetSearch();
  setFields(MUNDO, { isOpen: true, shownList: null, shownCard: null });
  moveHint.isShown = false;
  worldElement.hidden = false;
  drawScreen();
  $('mwFecha')?.focus({ preventScroll: true });
  if (acct.user) void mwCarrega();
  else {
    mwMonta([]).catch(console.error);
    mwMeio(
      'Entre numa conta para usar o Mundo',
      `Com conta, a sua fazenda aparece no mapa e você pode visitar a dos outros. Para entrar: ${HOW_TO_SIGN_IN}`,
      'Entendi',
    );
  }
  return true;
}

mundoFecha.answer((isVisitStarting = false) => {
  if (!MUNDO.isOpen) return;
  const screenNumber = isVisitStarting ? 0 : cargaMostra('Voltando para a sua fazenda', 'casa');
  if (screenNumber) cargaPasso(40, 'Arrumando a fazenda');
  MUNDO.latestRequestNumber++;
  setFields(MUNDO, { isOpen: false, shownList: null, shownCard: null });
  redrawWorldScreen();
  worldElement.hidden = true;
  mwLimpa();
  unregisterWindow();
  void mwNovidades(true);
  if (screenNumber) void returnToFarm(screenNumber);
});

async function returnToFarm(screenNumber: number) {
  mwNoiteAvisa();
  await cargaQuadro();
  if (CARGA.screenNumber !== screenNumber) return;
  cargaPasso(85);
  await cargaQuadro();
  if (CARGA.screenNumber === screenNumber) await cargaFim(650);
}

/** Closes the card or list over the World map; if there is none, closes the map. */
function closeOverlayOrMap() {
  if (!MUNDO.shownList && !MUNDO.shownCard) {
    mundoFecha();
    return;
  }
  setFields(MUNDO, { shownList: null, shownCard: null });
  redrawWorldScreen();
}

// --- drawing ---

const newsBadge = (count: number) =>
  count ? html`<i class="news">${badgeText(count)}</i>` : nothing;

function searchField() {
  const { matches, matchIndex } = MUNDO;
  const clearSearch = () => {
    search.typedText = '';
    mwBusca('');
  };
  const handleKey = (e: KeyboardEvent) => {
    if (e.key !== 'Enter') return;
    handleEnter();
    (e.target as HTMLElement).blur();
  };
  return html`
    <label class="mw-search" data-lid>
      ${ico('lupa', 's')}
      <input id="mwBusca" placeholder="Buscar pelo nome" aria-label="Buscar pelo nome" maxlength="16"
        autocomplete="off" autocapitalize="off" spellcheck="false" enterkeyhint="search"
        .value=${search.typedText} @input=${(e: Event) => handleTyping((e.target as HTMLInputElement).value)} @keydown=${handleKey} />
      <button id="mwOutro" data-quick aria-label="Próximo com esse nome" ?hidden=${matches.length < 2} @click=${showNextMatch}>
        ${matchIndex + 1}/${matches.length} ›
      </button>
      <button id="mwLimpa" aria-label="Limpar a busca" ?hidden=${!search.typedText} @click=${clearSearch}>✕</button>
    </label>
  `;
}

function topBar() {
  const isFar = isFarView();
  const title = isFar ? 'Ver de perto' : 'Ver de longe (mais fazendas)';
  const handleZoom = (e: Event) => {
    (e.currentTarget as HTMLElement).blur();
    mwZoom();
    mwDicaSome();
    redrawWorldScreen();
  };
  return html`
    <header class="mw-top">
      <div class="mw-title" data-lid>
        ${ico('mundo')}
        <p><b>Mundo</b><small>${adaptTextToControls('Fazendas de quem joga solo · arraste o mapa e toque numa casa')}</small></p>
      </div>
      ${acct.user ? searchField() : nothing}
      <button id="mwZoom" data-lid title=${title} aria-label=${title} @click=${handleZoom}>${ico(isFar ? 'perto' : 'longe')}</button>
      <button id="mwFecha" class="cross" data-lid aria-label="Fechar o Mundo" @click=${() => mundoFecha()}>✕</button>
    </header>
  `;
}

function bottomBar() {
  const likeCount = MUNDO.worldData?.eu.curtidas ?? 0;
  return html`
    <footer class="mw-bottom">
      <button class="mw-pill" data-lid title="Visitas" @click=${mwVisitas}>
        ${ico('pegadas')}<span>Visitas</span>${likeCount ? html`<em id="mwCor">♥ ${likeCount}</em>` : nothing}${newsBadge(nov.visitasNovas)}
      </button>
      <button class="mw-pill" data-lid title="Ranking" @click=${() => mwRanking()}>${ico('trofeu')}<span>Ranking</span></button>
      <p id="mwDica" data-lid ?hidden=${!moveHint.isShown}>
        ${ico('arrasta', 's')}${adaptTextToControls('Arraste o mapa e toque numa fazenda para ver de quem é')}
      </p>
      <button class="mw-pill" data-lid title="Amigos" @click=${mwAmigos}>
        ${ico('amigos')}<span>Amigos</span>${newsBadge(nov.pedidos)}
      </button>
    </footer>
  `;
}

const messageBox = ({ title, text, buttonLabel: button }: typeof mapMessage) => html`
  <section id="mwMeio" role="status">
    <h2>${title}</h2>
    ${text ? html`<p>${text}</p>` : nothing}
    ${
      button
        ? html`<button class="btn" @click=${button === 'Entendi' ? () => mundoFecha() : mwCarrega}>${button}</button>`
        : nothing
    }
  </section>
`;

function listOrCard() {
  const { shownList, shownCard } = MUNDO;
  if (!shownList && !shownCard) return nothing;
  const handleClick = (e: Event) => {
    if (e.target === e.currentTarget) closePanels();
  };
  return html`
    <div class="overlay" @click=${handleClick}>
      <section class="panel ${shownList ? 'wide mw-list' : 'mw-card'}" role="dialog" aria-modal="true" aria-labelledby="mwTitle">
        ${shownList ? listPanel(shownList) : shownCard && farmCard(shownCard)}
        <button class="cross" aria-label="Fechar" @click=${() => closePanels()}>✕</button>
      </section>
    </div>
  `;
}

function drawScreen() {
  if (!worldElement.isConnected || worldElement.hidden) return;
  updateLayoutClass();
  render(
    html`${topBar()}${mapMessage.title ? messageBox(mapMessage) : nothing}${acct.user ? bottomBar() : nothing}${listOrCard()}`,
    controlsLayer,
  );
}
redrawWorldScreen.answer(drawScreen);
portraitsDrawn.after(drawScreen);
redrawOpenPanel.after(drawScreen);
mwAtualiza.after((_result, _id, changes) => {
  drawScreen();
  if (MUNDO.isOpen && 'amigo' in changes) mwPlacasRefaz();
});

mapControlAreas.answer(() =>
  [...controlsLayer.querySelectorAll('[data-lid]')]
    .map((element) => element.getBoundingClientRect())
    .filter(({ width }) => width > 0),
);

let resizeTimer = 0;
window.addEventListener('resize', () => {
  window.clearTimeout(resizeTimer);
  resizeTimer = window.setTimeout(() => {
    if (!MUNDO.isOpen) return;
    mwCamAjusta();
    mwPlacasRefaz();
  }, 200);
});

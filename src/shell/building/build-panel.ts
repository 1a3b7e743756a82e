import './build.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { setFields } from '../../engine/core/set';
import { fmtN } from '../../engine/core/texts';
import { nowSeconds } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { startArrange } from '../../farm/building/arrange';
import { cancelPlacing, placingMode } from '../../farm/building/placing';
import { BUILD_CATS, buildCatOf } from '../../farm/catalogue';
import { closePanels, toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { cardBoard, categoryTabs } from '../board';
import { bindPanelKey } from '../controls/keys';
import { touch } from '../controls/touch';
import { HUD_BUTTONS } from '../hud-buttons';
import { compactUI } from '../layout';
import { pager } from '../pages';
import { makePanel } from '../panels';
import { adaptTextToControls } from '../words';
import { type BuildTab, buildTiles, highlightedCard } from './cards';

/** The current tab; kept until the browser page is closed. */
let currentTab: BuildTab = 'todos';

const renderResource = (item: string, count: number, title: string) =>
  html`<span title=${title}>${ico(item, 's')}<b>${fmtN(count)}</b></span>`;

const panel = makePanel({
  id: 'build',
  title: () => (touch.on ? 'Obras' : 'Construir'), // the same text as on the button that opens it
  icon: 'martelo',
  isWide: true,
  headerContent: () => html`
    <p class="build-line">
      Marque o local no seu terreno. A obra espera: leve os materiais até ela e
      ${adaptTextToControls('clique')} para entregar.
    </p>
    <span class="build-res">
      ${renderResource('madeira', have('madeira'), 'Madeira')} ${renderResource('pedra', have('pedra'), 'Pedra')}
      ${renderResource('ferro', have('ferro'), 'Ferro')} ${renderResource('moeda', game.coins, 'Moedas')}
    </span>
  `,
  draw: () => {
    const { cards, categories } = buildTiles(currentTab);
    const tabs = BUILD_CATS.filter(({ key }) => categories.has(key));
    return cardBoard({
      id: `build:${currentTab}`,
      listId: 'buildList',
      categoryColumn: categoryTabs(tabs, currentTab, (key) => {
        currentTab = key;
      }),
      cards,
      isScrollable: compactUI(),
      footer: html`<button
        id="arrangeBtn"
        class="btn plain"
        title="Mudar de lugar a casa, o poço e as construções que você já tem"
        @click=${() => {
          closePanels();
          startArrange();
        }}
      >
        Reorganizar fazenda
      </button>`,
    });
  },
});

/** Opens the building catalogue. In the mine and indoors, tells the player to go out first. */
export function openBuild(): void {
  if (inside.inMine) toast('Volte para a fazenda para construir.');
  else if (inside.isAwayFromFarm) toast('Saia de casa para construir.');
  else panel.open();
}

/** Opens the building catalogue on a tab. Returns false if it can't be opened here. */
export function openBuildTab(tabToOpen: BuildTab): boolean {
  currentTab = tabToOpen;
  openBuild();
  return panel.isOpen();
}

/** Seconds for which a card is highlighted. */
const HIGHLIGHT_TIME = 15;
/** Number of pages after which the search for a card gives up: no tab has that many. */
const MAX_PAGES = 12;

/**
 * Opens the catalogue at the card of a building type, and highlights it for a while. Returns false if it can't be
 * opened here.
 */
export function openBuildPanelAt(type: string): boolean {
  setFields(highlightedCard, { type, endTime: nowSeconds() + HIGHLIGHT_TIME });
  if (!openBuildTab(buildCatOf(type))) return false;
  const card = () => document.querySelector(`#buildList [data-place="${type}"]`);
  for (let page = 0; page < MAX_PAGES && !card(); page++) {
    pager[`build:${currentTab}`] = page;
    panel.refresh();
  }
  card()?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  return true;
}

bindPanelKey('b', panel.isOpen, () => (placingMode.current ? cancelPlacing() : openBuild()));

HUD_BUTTONS.push({
  isHiddenOnVisits: true,
  id: 'buildHud',
  label: 'Construir',
  shortLabel: 'Obras',
  icon: 'martelo',
  shortcut: 'B',
  onPress: () => openBuild(),
});

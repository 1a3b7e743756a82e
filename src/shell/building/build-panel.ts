import './build.css';
import { html } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { fmtN } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { have } from '../../farm/bag';
import { startArrange } from '../../farm/building/arrange';
import { cancelPlacing, placement } from '../../farm/building/placing';
import { closePanels, toast } from '../../farm/page';
import { inside } from '../../farm/player';
import { board, catTabs } from '../board';
import { panelKey } from '../controls/keys';
import { HUD_BUTTONS } from '../hud-buttons';
import { compactUI } from '../layout';
import { makePanel } from '../panels';
import { type BuildTab, buildTiles, tabsOf } from './cards';

/** The tab that shows; remembered while the page lives. */
let tab: BuildTab = 'todos';

const resource = (k: string, n: number, title: string) =>
  html`<span title=${title}>${ico(k, 's')}<b>${fmtN(n)}</b></span>`;

const panel = makePanel({
  id: 'build',
  title: 'Construir',
  icon: 'martelo',
  wide: true,
  head: () => html`
    <p class="build-line">
      Marque o local no seu terreno. A obra espera: leve os materiais até ela e clique para
      entregar.
    </p>
    <span class="build-res">
      ${resource('madeira', have('madeira'), 'Madeira')} ${resource('pedra', have('pedra'), 'Pedra')}
      ${resource('ferro', have('ferro'), 'Ferro')} ${resource('moeda', game.coins, 'Moedas')}
    </span>
  `,
  draw: () => {
    const { cards, cats } = buildTiles(tab);
    const tabs = tabsOf(cats).map(([key, label, icon]) => ({ key, label, icon }));
    return board({
      id: `build:${tab}`,
      listId: 'buildList',
      cats: catTabs(tabs, tab, (key) => {
        tab = key;
        panel.refresh();
      }),
      cards,
      scrolls: compactUI(),
      foot: html`<button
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

/** Opens the catalogue, on the farm only. */
export const openBuild = hook((): void => {
  if (inside.inMine) toast('Saia da mina para construir.');
  else if (inside.indoors) toast('Saia de casa para construir.');
  else panel.open();
});

panelKey('b', panel.isOpen, () => (placement.now ? cancelPlacing() : openBuild()));

HUD_BUTTONS.push({
  id: 'buildHud',
  label: 'Construir',
  short: 'Obras',
  icon: 'martelo',
  key: 'B',
  press: () => openBuild(),
});

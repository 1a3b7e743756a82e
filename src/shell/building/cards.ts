import { html, nothing, type TemplateResult } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { nowSeconds } from '../../engine/core/later';
import { set } from '../../engine/core/set';
import { capitalize, falta } from '../../engine/core/texts';
import { ico } from '../../engine/icons/icons';
import { missingText } from '../../farm/bag';
import { startPlacing } from '../../farm/building/placing';
import { cancelSite, missingMaterialsText } from '../../farm/building/sites';
import { upgradeWell, WELL_UP } from '../../farm/building/upgrades';
import { workOn, workPct } from '../../farm/building/works';
import { countBuildings, type Site, sites } from '../../farm/buildings';
import {
  BUILD_CATS,
  BUILDS,
  type BuildCat,
  type BuildDef,
  buildCatOf,
  buildLocked,
  buildLvl,
  buildMaxNext,
  buildMaxOf,
  isOnOffer,
  lvlChip,
} from '../../farm/catalogue';
import { closePanels } from '../../farm/page';
import { refreshPanels } from '../panels';
import { textForControls } from '../words';
import { costChips, needChips } from './costs';

/** What a card's button does. These become attributes by which it is found in the page: `data-place`, `data-stash` … */
interface ButtonData {
  /** types of buildings */
  place?: string;
  stash?: string;
  /** id of a building site */
  cancel?: number;
  well?: boolean;
  reforma?: boolean;
}

/** A card of the catalogue: a picture, what the building is and costs, and a button for the next step. */
export interface BuildCard {
  /**
   * ready: can be built now; off: the limit is reached; lock: needs a higher level; site: under construction; stash:
   * taken from the store
   */
  look?: 'ready' | 'off' | 'lock' | 'site' | 'stash' | undefined;
  icon: string;
  tag?: string;
  gold?: boolean;
  name: string;
  desc?: string | undefined;
  costs?: unknown;
  /** the line under the button, and whether it says yes, no or not yet */
  state?: string;
  says?: 'ok' | 'miss' | 'lock';
  btn?: { label: string; press(): void; disabled?: boolean; alt?: boolean } & ButtonData;
  /** highlighted, because the player was sent to this card */
  sought?: boolean;
}

/** The building type whose card is highlighted, and until when, in seconds since the page was opened. */
export const highlight = { type: '', until: 0 };

export const btile = ({
  look,
  icon,
  tag,
  gold,
  name,
  desc,
  costs,
  state,
  says,
  btn,
  sought: highlight,
}: BuildCard) => html`
  <article class="card btile ${look ?? ''} ${highlight ? 'sought' : ''}">
    <span class="figure">${ico(icon)}${tag ? html`<em class=${gold ? 'gold' : ''}>${tag}</em>` : nothing}</span>
    <div class="about">
      <h3>${name}</h3>
      ${desc ? html`<p title=${desc}>${textForControls(desc)}</p>` : nothing}
      ${costs ? html`<div class="costs">${costs}</div>` : nothing}
    </div>
    <div class="act">
      ${
        btn
          ? html`<button
              class="btn ${btn.alt ? 'plain' : ''}"
              data-place=${btn.place ?? nothing}
              data-stash=${btn.stash ?? nothing}
              data-cancel=${btn.cancel ?? nothing}
              ?data-well=${btn.well}
              ?data-reforma=${btn.reforma}
              ?disabled=${btn.disabled}
              @click=${btn.press}
            >
              ${btn.label}
            </button>`
          : nothing
      }
      ${state ? html`<small class=${says ?? ''}>${state}</small>` : nothing}
    </div>
  </article>
`;

export type BuildTab = BuildCat | 'todos';

/** Returns a click handler that closes the panel and lets the player choose the place. */
const choosePlace = (type: string) => () => {
  closePanels();
  startPlacing(type);
};

/** Cards that other modules provide: the house's renovation, and what lies in the store. */
export const houseCard = hook((): BuildCard | null => null);
export const stashCards = hook((_shown: (cat: BuildCat) => boolean): BuildCard[] => []);

/** Returns the cards of a tab in their order, and the categories that contain anything. */
export function buildTiles(tab: BuildTab): { cards: TemplateResult[]; cats: Set<string> } {
  const shown = (cat: BuildCat) => tab === 'todos' || tab === cat;
  const offers = Object.entries(BUILDS).filter(([, row]) => isOnOffer(row));
  const kinds = offers
    .filter(([type]) => shown(buildCatOf(type)))
    .map(([type, row]) => ({ lvl: buildLvl(type), card: typeCard(type, row) }));
  const byLevel = [...kinds].sort((a, b) => a.lvl - b.lvl);
  const those = (look: BuildCard['look'], among = byLevel) =>
    among.map(({ card }) => card).filter((card) => card.look === look);
  const home = shown('casa') ? [houseCard(), wellCard()].filter((c) => c !== null) : [];
  const cards = [
    ...sites.filter(({ type }) => shown(buildCatOf(type))).map(siteCard),
    ...stashCards(shown),
    ...those('ready'),
    ...those(undefined),
    ...home,
    ...those('off', kinds),
    ...those('lock'),
  ];
  const cats = new Set(['todos', 'casa', ...offers.map(([type]) => buildCatOf(type))]);
  return { cards: cards.map(btile), cats };
}

/** Returns the categories that contain anything, in the catalogue's order. */
export const tabsOf = (cats: Set<string>) => BUILD_CATS.filter(([id]) => cats.has(id));

/** Returns the card for one more building of a type. Its look depends on the first thing that prevents building it. */
function typeCard(type: string, row: BuildDef): BuildCard {
  const n = countBuildings(type);
  const most = buildMaxOf(type);
  const costs = costChips(row.cost, row.coins);
  const btn = { press: choosePlace(type), place: type, disabled: true };
  const card = {
    icon: `b_${type}`,
    tag: most !== undefined ? `${n}/${most}` : n ? `×${n}` : '',
    name: row.name,
    desc: row.desc,
    costs,
    sought: highlight.type === type && nowSeconds() < highlight.until,
  };
  if (buildLocked(type)) {
    const lvl = buildLvl(type);
    return {
      ...card,
      look: 'lock',
      tag: `Nv ${lvl}`,
      gold: true,
      costs: [lvlChip(type), ...costs],
      state: `Libera no nível ${lvl}`,
      says: 'lock',
      btn: { ...btn, label: `Nv ${lvl}` },
    };
  }
  if (most !== undefined && n >= most) {
    const state = limitText(type);
    return {
      ...card,
      look: 'off',
      gold: true,
      state,
      says: 'ok',
      btn: { ...btn, label: 'Limite' },
    };
  }
  const coins = missingText({}, row.coins);
  const lacks = coins || missingText(row.cost);
  const ready = row.instant ? 'Coloca na hora' : '✓ Material completo';
  return {
    ...card,
    look: lacks ? undefined : 'ready',
    state: lacks ? capitalize(falta(lacks)) : ready,
    says: lacks ? 'miss' : 'ok',
    btn: { ...btn, label: row.instant ? 'Colocar' : 'Marcar local', disabled: !!coins },
  };
}

/** Returns the text for a type whose limit is reached: when the farm may have more. */
function limitText(type: string): string {
  const next = buildMaxNext(type);
  if (!next) return 'Já construído';
  const { n, lands } = next;
  return lands === 1 ? `Terreno novo libera +${n}` : `+${n} com mais ${lands} terrenos`;
}

function wellCard(): BuildCard | null {
  if (game.wellLvl > 1) return null;
  const { pedra, coins } = WELL_UP;
  const work = workOn('poco');
  const lacks = missingText({ pedra }, coins);
  const ready = !work && !lacks;
  const still = lacks ? capitalize(falta(lacks)) : '✓ Material completo';
  return {
    look: ready ? 'ready' : undefined,
    icon: 'poco',
    tag: 'Nv 1',
    name: 'Melhorar poço',
    desc: 'O regador passa a levar 20 usos',
    costs: work ? undefined : costChips({ pedra }, coins), // already paid when the work began
    state: work ? `Em obra: ${workPct(work)}%` : still,
    says: ready || work ? 'ok' : 'miss',
    btn: {
      label: work ? 'Em obra' : 'Melhorar',
      press: () => void upgradeWell({}),
      disabled: !ready,
      well: true,
    },
  };
}

/** Seconds within which a second press cancels a site. */
const CONFIRM_TIME = 4;
/** The site whose cancel button was pressed once, and until when a second press counts. */
const pendingCancel = { id: 0, until: 0 };
const isConfirming = ({ id }: Site) =>
  pendingCancel.id === id && nowSeconds() < pendingCancel.until;

function siteCard(site: Site): BuildCard {
  const row = BUILDS[site.type];
  const cost = row?.cost ?? {};
  const short = missingMaterialsText(site);
  const works = site.work || site.buildT !== undefined; // the house has its own builders
  const state = works ? 'Construindo…' : short ? capitalize(falta(short)) : 'Material entregue';
  return {
    look: 'site',
    icon: `b_${site.type}`,
    tag: 'Obra',
    gold: true,
    name: row?.name ?? '',
    desc: works
      ? 'Os construtores estão trabalhando.'
      : 'Leve o material até a obra e clique nela para entregar.',
    costs: needChips(cost, site.got),
    state,
    says: short && !works ? 'miss' : 'ok',
    btn: {
      label: isConfirming(site) ? 'Cancelar mesmo?' : 'Cancelar obra',
      press: () => {
        if (isConfirming(site)) cancelSite({ id: site.id });
        else {
          set(pendingCancel, { id: site.id, until: nowSeconds() + CONFIRM_TIME });
          refreshPanels(); // shows the question before the next press
        }
      },
      alt: true,
      cancel: site.id,
    },
  };
}

import { html, nothing, type TemplateResult } from 'lit-html';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { capitalize, falta } from '../../engine/core/texts';
import { nowSeconds } from '../../engine/core/timers';
import { ico } from '../../engine/icons/icons';
import { missingGoodsText } from '../../farm/bag';
import { startPlacing } from '../../farm/building/placing';
import { cancelSite, missingMaterialsText } from '../../farm/building/sites';
import { upgradeWell, WELL_UP } from '../../farm/building/upgrades';
import { workOn, workPct } from '../../farm/building/works';
import { countBuildings, type Site, sites } from '../../farm/buildings';
import {
  BUILDS,
  type BuildCategory,
  type BuildDef,
  buildCatOf,
  buildLocked,
  buildLvl,
  buildMaxNext,
  buildMaxOf,
  isInBuildMenu,
  lvlChip,
} from '../../farm/catalogue';
import { HOUSE_MAX, house } from '../../farm/house';
import { closePanels } from '../../farm/page';
import { createPressConfirmation } from '../press-confirmation';
import { adaptTextToControls } from '../words';
import { costChips, costProgressChips } from './costs';

/**
 * What a card's button does. Each field is also an attribute of the button, such as `data-place`, by which other code
 * and tests find the button.
 */
interface ButtonData {
  /** type of the new building that the player places */
  placedType?: string;
  /** type of the building that the player takes out of storage */
  stashedType?: string;
  /** id of the building site that is cancelled */
  siteToCancel?: number;
  upgradesWell?: boolean;
  startsRenovation?: boolean;
}

/** A card of the catalogue: a picture, what the building is and costs, and a button for the next step. */
export interface BuildCard {
  /**
   * ready: can be built now; off: the limit is reached; lock: needs a higher level; site: under construction; stash: in
   * storage
   */
  look?: 'ready' | 'off' | 'lock' | 'site' | 'stash' | undefined;
  icon: string;
  /** short text on the picture, such as "Nv 3" (level 3) or how many the farm has */
  tagText?: string;
  isTagGolden?: boolean;
  name: string;
  description?: string | undefined;
  costs?: unknown;
  /** text under the button */
  statusText?: string;
  /** sets the colour of `statusText`. miss: something is missing; lock: a higher level is needed; ok: all else */
  status?: 'ok' | 'miss' | 'lock';
  button?: { label: string; press(): void; disabled?: boolean; isSecondary?: boolean } & ButtonData;
  /** highlighted, because the player was sent to this card */
  isHighlighted?: boolean;
}

/** The building type whose card is highlighted, and until when, in seconds since the page was opened. */
export const highlightedCard = { type: '', endTime: 0 };

export const btile = ({
  look,
  icon,
  tagText,
  isTagGolden,
  name,
  description,
  costs,
  statusText,
  status,
  button,
  isHighlighted,
}: BuildCard) => html`
  <article class="card btile ${look ?? ''} ${isHighlighted ? 'sought' : ''}">
    <span class="figure">${ico(icon)}${tagText ? html`<em class=${isTagGolden ? 'gold' : ''}>${tagText}</em>` : nothing}</span>
    <div class="about">
      <h3>${name}</h3>
      ${description ? html`<p title=${description}>${adaptTextToControls(description)}</p>` : nothing}
      ${costs ? html`<div class="costs">${costs}</div>` : nothing}
    </div>
    <div class="act">
      ${
        button
          ? html`<button
              class="btn ${button.isSecondary ? 'plain' : ''}"
              data-place=${button.placedType ?? nothing}
              data-stash=${button.stashedType ?? nothing}
              data-cancel=${button.siteToCancel ?? nothing}
              ?data-well=${button.upgradesWell}
              ?data-reforma=${button.startsRenovation}
              ?disabled=${button.disabled}
              @click=${button.press}
            >
              ${button.label}
            </button>`
          : nothing
      }
      ${statusText ? html`<small class=${status ?? ''}>${statusText}</small>` : nothing}
    </div>
  </article>
`;

export type BuildTab = BuildCategory | 'todos';

/** Returns a click handler that closes the panel and lets the player choose the place. */
const choosePlace = (type: string) => () => {
  closePanels();
  startPlacing(type);
};

/** Returns the card for improving the house. Another module provides it. */
export const houseCard = hook((): BuildCard | null => null);
/** Returns the cards of the buildings in storage, for the categories in the open tab. Another module provides them. */
export const stashCards = hook((_isInTab: (cat: BuildCategory) => boolean): BuildCard[] => []);

/** Returns the cards of a tab in their order, and the categories that contain anything. */
export function buildTiles(tab: BuildTab): { cards: TemplateResult[]; categories: Set<string> } {
  const isInTab = (cat: BuildCategory) => tab === 'todos' || tab === cat;
  const menuEntries = Object.entries(BUILDS).filter(([, def]) => isInBuildMenu(def));
  const typeCards = menuEntries
    .filter(([type]) => isInTab(buildCatOf(type)))
    .map(([type, def]) => ({ lvl: buildLvl(type), card: buildingTypeCard(type, def) }));
  const byLevel = [...typeCards].sort((a, b) => a.lvl - b.lvl);
  const cardsWithLook = (look: BuildCard['look'], candidates = byLevel) =>
    candidates.map(({ card }) => card).filter((card) => card.look === look);
  const homeCards = isInTab('casa') ? [houseCard(), wellCard()].filter((c) => c !== null) : [];
  const cards = [
    ...sites.filter(({ type }) => isInTab(buildCatOf(type))).map(siteCard),
    ...stashCards(isInTab),
    ...cardsWithLook('ready'),
    ...cardsWithLook(undefined),
    ...homeCards,
    ...cardsWithLook('off', typeCards),
    ...cardsWithLook('lock'),
  ];
  const categories = new Set(['todos', 'casa', ...menuEntries.map(([type]) => buildCatOf(type))]);
  return { cards: cards.map(btile), categories };
}

/**
 * Returns the card for building one more of a type. It shows the first obstacle: the level, the limit, missing coins or
 * missing materials.
 */
function buildingTypeCard(type: string, def: BuildDef): BuildCard {
  const builtCount = countBuildings(type);
  const limit = buildMaxOf(type);
  const costs = costChips(def.cost, def.coins);
  const button = { press: choosePlace(type), placedType: type, disabled: true };
  const commonFields = {
    icon: `b_${type}`,
    tagText: limit !== undefined ? `${builtCount}/${limit}` : builtCount ? `×${builtCount}` : '',
    name: def.name,
    description: def.description,
    costs,
    isHighlighted: highlightedCard.type === type && nowSeconds() < highlightedCard.endTime,
  };
  if (buildLocked(type)) {
    const level = buildLvl(type);
    return {
      ...commonFields,
      look: 'lock',
      tagText: `Nv ${level}`,
      isTagGolden: true,
      costs: [lvlChip(type), ...costs],
      statusText: `Libera no nível ${level}`,
      status: 'lock',
      button: { ...button, label: `Nv ${level}` },
    };
  }
  if (limit !== undefined && builtCount >= limit) {
    const statusText = limitReachedText(type);
    return {
      ...commonFields,
      look: 'off',
      isTagGolden: true,
      statusText,
      status: 'ok',
      button: { ...button, label: 'Limite' },
    };
  }
  const missingCoins = missingGoodsText({}, def.coins);
  const missing = missingCoins || missingGoodsText(def.cost);
  const readyText = def.isBuiltInstantly ? 'Coloca na hora' : '✓ Material completo';
  return {
    ...commonFields,
    look: missing ? undefined : 'ready',
    statusText: missing ? capitalize(falta(missing)) : readyText,
    status: missing ? 'miss' : 'ok',
    button: {
      ...button,
      label: def.isBuiltInstantly ? 'Colocar' : 'Marcar local',
      disabled: !!missingCoins,
    },
  };
}

/** Returns the text for a type whose limit is reached: when the farm may have more. */
function limitReachedText(type: string): string {
  const nextLimit = buildMaxNext(type);
  if (!nextLimit) return 'Já construído';
  const { count: extraCount, lands } = nextLimit;
  return lands === 1
    ? `Terreno novo libera +${extraCount}`
    : `+${extraCount} com mais ${lands} terrenos`;
}

function wellCard(): BuildCard | null {
  if (game.wellLevel > 1) return null;
  const { pedra, coins } = WELL_UP;
  const work = workOn('poco');
  const missing = missingGoodsText({ pedra }, coins);
  const canUpgrade = !work && !missing;
  const materialsText = missing ? capitalize(falta(missing)) : '✓ Material completo';
  return {
    look: canUpgrade ? 'ready' : undefined,
    icon: 'poco',
    tagText: 'Nv 1',
    name: 'Melhorar poço',
    description: 'O regador passa a levar 20 usos',
    costs: work ? undefined : costChips({ pedra }, coins), // already paid when the work began
    statusText: work ? `Em obra: ${workPct(work)}%` : materialsText,
    status: canUpgrade || work ? 'ok' : 'miss',
    button: {
      label: work ? 'Em obra' : 'Melhorar',
      press: () => void upgradeWell({}),
      disabled: !canUpgrade,
      upgradesWell: true,
    },
  };
}

const cancelConfirmation = createPressConfirmation(4000);

function siteCard(site: Site): BuildCard {
  const def = BUILDS[site.type];
  const cost = def?.cost ?? {};
  const missingMaterials = missingMaterialsText(site);
  const isUnderConstruction = site.work || site.workedTime !== undefined; // only the house has `workedTime`
  const statusText = isUnderConstruction
    ? 'Construindo…'
    : missingMaterials
      ? capitalize(falta(missingMaterials))
      : 'Material entregue';
  return {
    look: 'site',
    // the renovation's icon shows the next level of the house
    icon:
      site.type === 'reforma' ? `b_casa${Math.min(house.lvl + 1, HOUSE_MAX)}` : `b_${site.type}`,
    tagText: 'Obra',
    isTagGolden: true,
    name: def?.name ?? '',
    description: isUnderConstruction
      ? 'Os construtores estão trabalhando.'
      : 'Leve o material até a obra e clique nela para entregar.',
    costs: costProgressChips(cost, site.delivered),
    statusText,
    status: missingMaterials && !isUnderConstruction ? 'miss' : 'ok',
    button: {
      label: cancelConfirmation.isPending(site.id) ? 'Cancelar mesmo?' : 'Cancelar obra',
      press: () => {
        if (cancelConfirmation.press(site.id)) cancelSite({ id: site.id });
      },
      isSecondary: true,
      siteToCancel: site.id,
    },
  };
}

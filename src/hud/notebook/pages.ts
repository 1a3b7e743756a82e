import { game } from '../../engine/core/game';
import { fmtN } from '../../engine/core/texts';
import { cropKeys } from '../../engine/world/crop-kinds';
import { isGoods, itemsInBackpackTab } from '../../farm/items';
import { playerMissions } from '../../places/story/mission';
import { FISH } from '../../production/fishing/fish';
import { FRUITS } from '../../production/orchard/trees';
import { profile } from '../../shell/profile/profile';

/** Key of a total that is counted for each day: harvest, fish or coins. */
export type DailyTotalKey = 'colheita' | 'pesca' | 'moedas';

/** A page of the notebook. */
export interface NotebookPage {
  id: string;
  name: string;
  icon: string;
  /** the prize for a complete page */
  prize: { coins: number; xp: number };
  /** key of the daily total to which the page's items are added */
  dailyTotalKey?: DailyTotalKey;
  /** returns the page's items; modules that are loaded later can add some */
  items(): string[];
}

/**
 * Returns the given items without those that don't exist yet, for which `isGoods` is false: some modules that declare
 * items are loaded later.
 */
const declaredItems = (...items: string[]) => items.filter(isGoods);

export const CD_PAGS: readonly NotebookPage[] = [
  {
    id: 'horta',
    name: 'Horta',
    icon: 'cenoura',
    prize: { coins: 300, xp: 120 },
    dailyTotalKey: 'colheita',
    items: () => cropKeys(),
  },
  {
    id: 'pomar',
    name: 'Pomar',
    icon: 'laranja',
    prize: { coins: 150, xp: 60 },
    dailyTotalKey: 'colheita',
    items: () => Object.keys(FRUITS),
  },
  {
    id: 'bichos',
    name: 'Bichos',
    icon: 'ovo',
    prize: { coins: 300, xp: 120 },
    items: () => declaredItems('ovo', 'ovo_codorna', 'ovo_pato', 'leite', 'la', 'trufa', 'mel'),
  },
  {
    id: 'pesca',
    name: 'Pesca',
    icon: 'lambari',
    prize: { coins: 400, xp: 160 },
    dailyTotalKey: 'pesca',
    items: () => [
      ...new Set([...Object.keys(FISH), ...declaredItems('caranguejo', 'robalo', 'garoupa')]),
    ],
  },
  {
    id: 'mina',
    name: 'Mina',
    icon: 'ferro',
    prize: { coins: 250, xp: 100 },
    items: () => declaredItems('pedra', 'cobre', 'ferro', 'ouro'),
  },
  {
    id: 'mata',
    name: 'Mata',
    icon: 'madeira',
    prize: { coins: 150, xp: 60 },
    items: () => ['madeira', ...declaredItems('gosma', 'cogumelo', 'carne', 'couro')],
  },
  {
    id: 'cozinha',
    name: 'Cozinha',
    icon: 'torta',
    prize: { coins: 500, xp: 200 },
    items: () => itemsInBackpackTab('pratos').filter(isGoods),
  },
];

let cachedPagesByItem: Map<string, NotebookPage> | undefined;

/** Every item of the notebook, with the first page that lists it. Created at first use. */
export function pagesByItem(): ReadonlyMap<string, NotebookPage> {
  if (!cachedPagesByItem) {
    cachedPagesByItem = new Map();
    for (const page of CD_PAGS) {
      for (const item of page.items())
        if (!cachedPagesByItem.has(item)) cachedPagesByItem.set(item, page);
    }
  }
  return cachedPagesByItem;
}

/** Returns the records that the notebook shows after those for the best days: icon, label and value of each. */
export const extraRecords = (
  earnedCoins: number,
): readonly (readonly [string, string, string])[] => [
  ['moeda', 'Moedas ganhas no caderno', fmtN(earnedCoins)],
  ['espada', 'Assombrações espantadas', fmtN(profile.stats.gosmas ?? 0)],
  ['caranguejo', 'Caranguejos na rede', fmtN(profile.stats.caranguejos ?? 0)],
  ['calendario', 'Dias na fazenda', fmtN(game.day)],
  ['trofeu', 'Missões concluídas', fmtN(playerMissions.missoesFeitas.length)],
];

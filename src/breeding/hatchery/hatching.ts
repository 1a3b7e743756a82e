import { game } from '../../engine/core/game';
import { randomSource } from '../../engine/core/random';
import {
  articleOf,
  capitalize,
  falta,
  indefiniteArticleOf,
  plural,
  withArticle,
} from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { have, take } from '../../farm/bag';
import { type Building, buildings, findBuilding } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { CYCLE } from '../../farm/clock';
import { itemName } from '../../farm/items';
import { reward } from '../../farm/money';
import { toast } from '../../farm/page';
import { criaChega, randomSex } from '../arriving';
import { CRIA, criaCasa, criaNome } from '../kinds';
import { criaLares, criaLarNome, criaTemMacho, criaTeto } from '../places';
import { BREEDING_ACTIONS, runBreedingAction } from '../requests';
import { chocVisual } from './model';

declare module '../../farm/money' {
  interface Counters {
    /** number of eggs that have hatched in a hatchery */
    chocados: number;
  }
}

/** An egg in a hatchery, or the chick that has hatched from it. */
export interface HatchSlot {
  /** item key of the egg */
  item: string;
  /** kind of animal that hatches from the egg */
  animalType: string;
  /** number of dawns until the egg hatches or fails */
  dawnsLeft: number;
  /** true if the egg has hatched */
  hasHatched: boolean;
  /** true if the egg has failed */
  hasFailed: boolean;
}

declare module '../../farm/buildings' {
  interface Building {
    /** the eggs in a hatchery, the oldest first */
    choc?: HatchSlot[];
  }
}

/** Maximum number of eggs in a hatchery. */
export const CHOC_CAP = 6;
/** Probability that an egg hatches. */
export const CHOC_CHANCE = 0.65;

/** Returns the hatchery with that building id. */
export function findHatchery(id: number) {
  const building = findBuilding(id);
  return building?.type === 'chocadeira' ? building : undefined;
}

/** Kind of animal that hatches from an egg; undefined for other items. */
export const chocTipo = (item: string) =>
  Object.keys(CRIA).find((type) => CRIA[type]?.eggItem === item);

/** True until the egg has hatched or failed. The player can't take it out while this is true. */
export const isHatching = (slot: HatchSlot) => !slot.hasHatched && !slot.hasFailed;

/** Time until an egg hatches, by the game's clock: "4d 12h". */
export function chocFalta({ dawnsLeft }: HatchSlot): string {
  const hours = Math.max(1, Math.ceil((dawnsLeft - 1) * 24 + (1 - game.timeOfDay / CYCLE) * 24));
  const days = Math.floor(hours / 24);
  return days ? `${days}d ${hours % 24}h` : `${hours}h`;
}

/** Returns the second line of a hatchery's label: how many eggs are in it. */
export function chocSub({ choc = [] }: Building): string {
  const finishedCount = choc.filter((slot) => !isHatching(slot)).length;
  if (!choc.length) return 'Vazia: ponha ovos para chocar';
  return `${choc.length - finishedCount} chocando${finishedCount ? ` · ${finishedCount} para você ver` : ''}`;
}

/** Puts one egg of a kind into a hatchery, or as many as fit if `shouldFillUp` is set. */
export const chocPoe = (id: number, item: string, shouldFillUp = false) =>
  runBreedingAction('choca', { id, k: item, t: shouldFillUp });

BREEDING_ACTIONS.choca = ({ id, k: item, t: shouldFillUp }) => {
  const building = findHatchery(id);
  const type = chocTipo(item);
  const breeding = type && CRIA[type];
  if (!building || !breeding) return;
  building.choc ??= [];
  const freePlaces = CHOC_CAP - building.choc.length;
  if (freePlaces < 1) toast(`A chocadeira está cheia (${CHOC_CAP} ovos).`);
  else if (!criaTemMacho(type)) {
    toast(
      `Sem ${breeding.maleName.toLowerCase()} os ovos não chocam: compre ${indefiniteArticleOf(breeding.maleName)} no mercado.`,
    );
  } else if (have(item) < 1) toast(`Você não tem ${itemName(item).toLowerCase()}.`);
  else {
    const eggCount = shouldFillUp ? Math.min(have(item), freePlaces) : 1;
    const dawnsLeft = breeding.daysToHatch ?? 1;
    take(item, eggCount);
    for (let i = 0; i < eggCount; i++)
      building.choc.push({
        item,
        animalType: type,
        dawnsLeft,
        hasHatched: false,
        hasFailed: false,
      });
    sfx.plant();
    chocVisual(building);
    const daysText = plural(dawnsLeft, 'dia', 'dias');
    toast(
      `${plural(eggCount, 'ovo', 'ovos')} na chocadeira: ${daysText}. Ficam trancados até o fim; nem todos chocam.`,
    );
  }
};

/**
 * Returns the key that identifies an egg in a request, because its index may have changed before the host handles it.
 * The key is the egg's item and state: `ovo:p` has hatched, `ovo:x` has failed.
 */
const eggRequestKey = ({ item, hasHatched, hasFailed }: HatchSlot) =>
  `${item}:${hasHatched ? 'p' : hasFailed ? 'x' : ''}`;

/** Takes a chick out of a hatchery, or removes a failed egg. */
export function chocTira(id: number, slotIndex: number): boolean {
  const slot = findHatchery(id)?.choc?.[slotIndex];
  return !!slot && runBreedingAction('tira', { id, n: slotIndex, k: eggRequestKey(slot) });
}

BREEDING_ACTIONS.tira = ({ id, n: slotIndex, k: requestedKey }) => {
  const building = findHatchery(id);
  const slots = building?.choc ?? [];
  const slot =
    !requestedKey || (slots[slotIndex] && eggRequestKey(slots[slotIndex]) === requestedKey)
      ? slots[slotIndex]
      : slots.find((candidate) => eggRequestKey(candidate) === requestedKey);
  if (!building || !slot) return;
  if (isHatching(slot)) {
    toast(`Ainda chocando: ${falta(chocFalta(slot))} para saber se nasce.`);
    return;
  }
  if (slot.hasHatched && !moveChickToHouse(slot.animalType)) return;
  slots.splice(slots.indexOf(slot), 1);
  if (slot.hasHatched) sfx.pickup();
  else sfx.plant();
  chocVisual(building);
};

/** Moves a hatched chick into an animal house. False if none has room: the chick then stays in the hatchery. */
function moveChickToHouse(animalType: string): boolean {
  const breeding = CRIA[animalType];
  const chick = criaChega(animalType, randomSex(), breeding?.daysToGrow);
  const [firstHouse] = criaLares(animalType);
  const chickName = breeding?.youngName.toLowerCase() ?? '';
  const houseName = (BUILDS[criaCasa(animalType)]?.name ?? '').toLowerCase();
  if (chick) {
    const building = findBuilding(chick.home);
    toast(
      `${capitalize(withArticle(criaNome(chick)))} foi para ${withArticle(building ? criaLarNome(building) : houseName)}.`,
    );
  } else if (firstHouse) {
    toast(
      `Sem lugar: ${houseName} chei${articleOf(houseName)} (máximo ${criaTeto(firstHouse)} bichos). ${capitalize(withArticle(chickName))} espera aqui.`,
    );
  } else
    toast(
      `Você precisa de ${indefiniteArticleOf(houseName)} ${houseName} para ${withArticle(chickName)} morar.`,
    );
  return !!chick;
}

/** Makes all eggs a day older at dawn. Those that are due hatch or fail. Returns the messages for the player. */
export function chocDawn(): string[] {
  return buildings.flatMap((building) => {
    const dueEggs = (building.choc ?? []).filter(
      (slot) => isHatching(slot) && --slot.dawnsLeft <= 0,
    );
    if (!dueEggs.length) return [];
    for (const slot of dueEggs) {
      slot.hasHatched = randomSource.next() < CHOC_CHANCE;
      slot.hasFailed = !slot.hasHatched;
    }
    chocVisual(building);
    const hatchedCount = dueEggs.filter((slot) => slot.hasHatched).length;
    const failedCount = dueEggs.length - hatchedCount;
    if (hatchedCount) reward('chocados', 6, hatchedCount);
    const hatchedText = hatchedCount
      ? plural(hatchedCount, 'filhote nasceu', 'filhotes nasceram')
      : 'nenhum ovo chocou';
    const failedText = failedCount
      ? ` · ${plural(failedCount, 'ovo não chocou', 'ovos não chocaram')}`
      : '';
    return [`Chocadeira: ${hatchedText}${failedText}. Passe lá para ver.`];
  });
}

import {
  articleOf,
  capitalize,
  nameForCount,
  plural,
  verbFor,
  withArticle,
} from '../../engine/core/texts';
import { CROPS } from '../../engine/world/crop-kinds';
import { animalOf } from '../../farm/animals/kinds';
import { growthRate, isRipe, tiles } from '../../farm/beds';
import { works } from '../../farm/building/works';
import { buildings } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { multiplayerRole } from '../../farm/deed';
import { feedTimeLeft } from '../../farm/feeding';
import { dishReadyText, isCooking, stove, stoveTotal } from '../../farm/interior/stove';
import { itemCountText, itemName } from '../../farm/items';
import { stationDefOf } from '../../production/stations/station';

/** Something on the farm that will be ready while the player is away, such as a harvest. */
export interface AvisoEvento {
  /** seconds until the event */
  secondsLeft: number;
  title: string;
  /** text of a notification about this event alone */
  text: string;
  /** part of the text of a notification about several events */
  shortText: string;
}

/** Returns one event for all watered crops: the moment when half of them will be ripe. */
function cropEvents(): AvisoEvento[] {
  const secondsToRipe: number[] = [];
  for (const tile of tiles.values()) {
    const { crop, wet: isWatered } = tile;
    if (crop && isWatered && !isRipe(tile))
      secondsToRipe.push((CROPS[crop.type].grow - crop.grownTime) / growthRate(tile));
  }
  secondsToRipe.sort((a, b) => a - b);
  const medianSeconds = secondsToRipe[Math.ceil(secondsToRipe.length / 2) - 1];
  if (medianSeconds === undefined) return [];
  const ripeCount = secondsToRipe.filter((seconds) => seconds <= medianSeconds + 0.001).length;
  return [
    {
      secondsLeft: medianSeconds,
      title: '🌽 Sua colheita está pronta!',
      text:
        ripeCount > 1
          ? `${ripeCount} plantas prontas para colher. Venha buscar!`
          : 'Tem planta pronta para colher na sua fazenda.',
      shortText: plural(ripeCount, 'planta pronta', 'plantas prontas'),
    },
  ];
}

/** Products whose names have no plural, such as "leite" (milk). */
const UNCOUNTABLE_PRODUCTS = /^(leite|lã|mel|pelo)/;

/** Returns an event for the moment when the first fed animals will have produced something. */
function animalEvents(): AvisoEvento[] {
  const fedHouses = buildings.filter(
    (house) => house.fed && (BUILDS[house.type]?.animalKind || BUILDS[house.type]?.hive),
  );
  const [nextHouse] = fedHouses.sort((a, b) => feedTimeLeft(a) - feedTimeLeft(b));
  if (!nextHouse) return [];
  const { hive: isHive, animalKind = '' } = BUILDS[nextHouse.type] ?? {};
  const product = itemName(isHive ? 'mel' : animalOf(animalKind).product).toLowerCase();
  const productPlural = UNCOUNTABLE_PRODUCTS.test(product) ? product : nameForCount(2, product);
  const feedingText = isHive ? 'dar mais comida às abelhas' : 'pôr mais ração no cocho';
  return [
    {
      secondsLeft: feedTimeLeft(nextHouse),
      title: '🐔 Hora de recolher!',
      shortText: `${productPlural} para recolher`,
      text: `Seus bichos produziram ${productPlural}. Venha pegar e ${feedingText}.`,
    },
  ];
}

const buildingJobEvents = () =>
  works.map(({ name, elapsed, duration }) => ({
    secondsLeft: duration - elapsed,
    title: '🔨 Obra pronta!',
    shortText: `${name} pront${articleOf(name)}`,
    text: `${capitalize(withArticle(name))} ${verbFor(name, 'ficou', 'ficaram')} pront${articleOf(name)}. Venha ver!`,
  }));

const stationEvents = () =>
  buildings.flatMap((building): AvisoEvento[] => {
    const { job } = building;
    const def = stationDefOf(building);
    if (!job || !def || job.done) return [];
    return [
      {
        secondsLeft: (job.total - job.workedTime) / (def.workSpeed?.() || 1),
        title: '📦 Encomenda pronta!',
        text: `${def.title}: ${itemCountText(job.goods.count, job.goods.item)} esperando você.`,
        shortText: `${def.title.toLowerCase()}: pronto`,
      },
    ];
  });

const dishEvents = (): AvisoEvento[] =>
  isCooking()
    ? [
        {
          secondsLeft: stoveTotal() - stove.t,
          title: '🍲 A comida ficou pronta!',
          shortText: 'comida pronta no fogão',
          text: `${dishReadyText()} no fogão.`,
        },
      ]
    : [];

/** Events that happen sooner than this, in seconds, aren't announced: the player has only just left. */
const MIN_SECONDS_TO_EVENT = 3 * 60;
/**
 * Events that happen later than this, in seconds, aren't announced: the farm stands still after such a long absence.
 */
const MAX_SECONDS_TO_EVENT = 8 * 3600;

/** Returns all events to announce. A shared farm has none. */
export const avisosEventos = (): AvisoEvento[] =>
  multiplayerRole()
    ? []
    : [
        ...cropEvents(),
        ...animalEvents(),
        ...buildingJobEvents(),
        ...stationEvents(),
        ...dishEvents(),
      ].filter(
        ({ secondsLeft }) =>
          secondsLeft >= MIN_SECONDS_TO_EVENT && secondsLeft <= MAX_SECONDS_TO_EVENT,
      );

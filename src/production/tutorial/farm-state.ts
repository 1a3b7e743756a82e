import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { CROPS, cropOfSeeds } from '../../engine/world/crop-kinds';
import { findSpot } from '../../engine/world/spots';
import { bag, have } from '../../farm/bag';
import { growthRate, isRipe, type Tile, tiles } from '../../farm/beds';
import { buildings, sites } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { distanceToPlayer, distanceToPlayerOnFarm } from '../../farm/player';
import { inSeason } from '../../farm/seasons';
import { spotTarget } from '../../shell/controls/targets';
import { hotbar } from '../../shell/hotbar';
import { BUY } from '../../shell/market/goods';
import type { TutMark } from './state';

// --- what the farm has ---

export const findBeds = (matches: (tile: Tile) => boolean): Tile[] =>
  [...tiles.values()].filter(matches);
export const countTilledBeds = () => findBeds((tile) => tile.isTilled).length;
export const plantedBeds = () => findBeds((tile) => !!tile.crop);

/** Crops that the tutorial can ask the player to sell, the first choice first. */
const CROPS_TO_SELL = ['cenoura', 'milho', 'abobora'] as const;
/** Key of the crop that the player should sell; undefined if they have none. */
export const tutCropKey = () => CROPS_TO_SELL.find((item) => have(item) > 0);
/** Index of the feed among the goods that the market sells. */
export const tutRacaoIdx = () => BUY.findIndex(({ icon }) => icon === 'racao');

const isHenhouse = ({ type }: { type: string }) => type === 'galinheiro';
export const findHenhouseSite = () => sites.find(isHenhouse);
export const findHenhouse = () => buildings.find(isHenhouse);
/** Wood for the henhouse: what the player carries, and what was delivered to the site. */
export const countHenhouseWood = () => bag.wood + (findHenhouseSite()?.delivered.madeira ?? 0);
export const neededHenhouseWood = () => BUILDS.galinheiro.cost.madeira ?? 0;

/** True if an item is a seed that the player has and can sow today. */
export function canSow(item: string): boolean {
  const crop = cropOfSeeds(item);
  return !!crop && have(item) > 0 && inSeason(crop);
}
/** Key of a seed to sow: those on the hotbar first, then those in the backpack. */
export const findSeed = () =>
  [...hotbar, ...Object.keys(bag.seeds).map((item) => `sem_${item}`)].find(
    (item) => item && canSow(item),
  ) ?? undefined;

/** Seconds until the next crop is ripe; 0 if none is growing. */
export function secondsUntilRipe(): number {
  const secondsLeft = plantedBeds().flatMap((tile) =>
    tile.crop && !isRipe(tile)
      ? (CROPS[tile.crop.type].grow - tile.crop.grownTime) / growthRate(tile)
      : [],
  );
  return secondsLeft.length ? Math.max(1, Math.ceil(Math.min(...secondsLeft))) : 0;
}

// --- the page ---

export const isPanelOpen = (id: string) => game.state === 'panel' && $(id)?.hidden === false;
export const findInPage = (selector: string) => document.querySelector(selector);

// --- places ---

/** Returns the places nearest to the player, the nearest first. */
export const nearestPlaces = <T extends Pos>(places: readonly T[], max = 3): T[] =>
  [...places].sort((a, b) => distanceToPlayerOnFarm(a) - distanceToPlayerOnFarm(b)).slice(0, max);

export const bedMark = ({ x, z }: Pos): TutMark => ({ x, z, arrowHeight: 1.5 });
/** Marks for the beds where something grows. */
export const growingBedMarks = (): TutMark[] =>
  nearestPlaces(plantedBeds()).map((tile) => ({ ...bedMark(tile), isCropGrowing: true }));

/** Distance from the house door, in metres, within which the player needs no directions. */
const DOOR_DISTANCE = 3.5;

/** Position in front of the house door; null if the player is near it. */
export function houseDoorIfFar(): Pos | null {
  const door = findSpot('casa');
  const usePos = door?.usePoint ?? door;
  return usePos && distanceToPlayer(usePos) > DOOR_DISTANCE ? usePos : null;
}

/**
 * Returns a list with the mark for a spot: where the player has to stand to use it, or around the spot itself if they
 * can use it from any side.
 */
export function spotMarks(id: string, radius: number, arrowHeight: number): TutMark[] {
  const spot = findSpot(id);
  if (!spot) return [];
  const { x, z } = spot.usePoint ?? spot;
  return [
    { x, z, radius: spot.usePoint ? 1.1 : radius, arrowHeight, clickTarget: spotTarget(spot) },
  ];
}
export const wellMarks = () => spotMarks('poco', 1.7, 3.2);

import { game } from '../../engine/core/game';
import { $ } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { CROPS, seedOf } from '../../engine/world/crop-kinds';
import { spotOf } from '../../engine/world/spots';
import { bag, have } from '../../farm/bag';
import { growthRate, isRipe, type Tile, tiles } from '../../farm/beds';
import { buildings, sites } from '../../farm/buildings';
import { BUILDS } from '../../farm/catalogue';
import { fromOutdoorPos, toPlayer } from '../../farm/player';
import { inSeason } from '../../farm/seasons';
import { spotTarget } from '../../shell/controls/targets';
import { hotbar } from '../../shell/hotbar';
import { BUY } from '../../shell/market/goods';
import type { TutMark } from './tut';

// --- what the farm has ---

export const beds = (test: (t: Tile) => boolean): Tile[] => [...tiles.values()].filter(test);
export const tilled = () => beds((t) => t.soil).length;
export const crops = () => beds((t) => !!t.crop);

/** Crops that the tutorial sells, the first choice first. */
const HARVEST = ['cenoura', 'milho', 'abobora'] as const;
/** Key of the crop that the player should sell; undefined if they have none. */
export const tutCropKey = () => HARVEST.find((k) => have(k) > 0);
/** Index of the feed among the goods that the market sells. */
export const tutRacaoIdx = () => BUY.findIndex((row) => row.name === 'Ração');

const isCoop = ({ type }: { type: string }) => type === 'galinheiro';
export const coopSite = () => sites.find(isCoop);
export const coop = () => buildings.find(isCoop);
/** Wood for the chicken coop: what the player carries, and what was delivered to the site. */
export const coopWood = () => bag.wood + (coopSite()?.got.madeira ?? 0);
export const woodNeeded = () => BUILDS.galinheiro.cost.madeira ?? 0;

/** True if `k` is a seed that the player has and can sow today. */
export function isSeed(k: string): boolean {
  const crop = seedOf(k);
  return !!crop && have(k) > 0 && inSeason(crop);
}
/** Key of a seed to sow: those on the hotbar first, then those in the backpack. */
export const anySeed = () =>
  [...hotbar, ...Object.keys(bag.seeds).map((k) => `sem_${k}`)].find((k) => k && isSeed(k)) ??
  undefined;

/** Seconds until the next crop is ripe; 0 if none is growing. */
export function growthLeft(): number {
  const left = crops().flatMap((t) =>
    t.crop && !isRipe(t) ? (CROPS[t.crop.type].grow - t.crop.g) / growthRate(t) : [],
  );
  return left.length ? Math.max(1, Math.ceil(Math.min(...left))) : 0;
}

// --- the page ---

export const panelOpen = (id: string) => game.state === 'panel' && $(id)?.hidden === false;
export const inPage = (selector: string) => document.querySelector(selector);

// --- places ---

/** Returns the places nearest to the player, the nearest first. */
export const nearest = <T extends Pos>(list: readonly T[], most = 3): T[] =>
  [...list].sort((a, b) => fromOutdoorPos(a) - fromOutdoorPos(b)).slice(0, most);

export const bedMark = ({ x, z }: Pos): TutMark => ({ x, z, h: 1.5 });
/** Marks for the beds where something grows. */
export const growing = (): TutMark[] =>
  nearest(crops()).map((t) => ({ ...bedMark(t), grows: true }));

/** Distance from the house door, in metres, within which the player needs no directions. */
const AT_DOOR = 3.5;

/** Position in front of the house door; null if the player is near it. */
export function farDoor(): Pos | null {
  const door = spotOf('casa');
  const at = door?.u ?? door;
  return at && toPlayer(at) > AT_DOOR ? at : null;
}

/** Mark where the player has to stand to use a spot; around the spot itself if any side will do. */
export function atSpot(id: string, r: number, h: number): TutMark[] {
  const spot = spotOf(id);
  if (!spot) return [];
  const { x, z } = spot.u ?? spot;
  return [{ x, z, r: spot.u ? 1.1 : r, h, means: spotTarget(spot) }];
}
export const atWell = () => atSpot('poco', 1.7, 3.2);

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

const HARVEST = ['cenoura', 'milho', 'abobora'] as const;
/** The harvest that is sold first. */
export const tutCropKey = () => HARVEST.find((k) => have(k) > 0);
/** The place of the feed among what the market sells. */
export const tutRacaoIdx = () => BUY.findIndex((row) => row.name === 'Ração');

const isCoop = ({ type }: { type: string }) => type === 'galinheiro';
export const coopSite = () => sites.find(isCoop);
export const coop = () => buildings.find(isCoop);
export const coopWood = () => bag.wood + (coopSite()?.got.madeira ?? 0);
export const woodNeeded = () => BUILDS.galinheiro.cost.madeira ?? 0;

/** Seeds that can be sown today. */
export function isSeed(k: string): boolean {
  const crop = seedOf(k);
  return !!crop && have(k) > 0 && inSeason(crop);
}
/** Those on the bar first, then those in the backpack. */
export const anySeed = () =>
  [...hotbar, ...Object.keys(bag.seeds).map((k) => `sem_${k}`)].find((k) => k && isSeed(k)) ??
  undefined;

/** Seconds until the next plant is ripe. */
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

/** The nearest few, the nearest first. */
export const nearest = <T extends Pos>(list: readonly T[], most = 3): T[] =>
  [...list].sort((a, b) => fromOutdoorPos(a) - fromOutdoorPos(b)).slice(0, most);

export const bedMark = ({ x, z }: Pos): TutMark => ({ x, z, h: 1.5 });
/** Beds on which something grows. */
export const growing = (): TutMark[] =>
  nearest(crops()).map((t) => ({ ...bedMark(t), grows: true }));

/** So near, in metres, nobody has to be led to it. */
const AT_DOOR = 3.5;

/** Where one stands to go home, if one has to be led there. */
export function farDoor(): Pos | null {
  const door = spotOf('casa');
  const at = door?.u ?? door;
  return at && toPlayer(at) > AT_DOOR ? at : null;
}

/** Where one stands to use a spot; around the spot itself if that is anywhere. */
export function atSpot(id: string, r: number, h: number): TutMark[] {
  const spot = spotOf(id);
  if (!spot) return [];
  const { x, z } = spot.u ?? spot;
  return [{ x, z, r: spot.u ? 1.1 : r, h, means: spotTarget(spot) }];
}
export const atWell = () => atSpot('poco', 1.7, 3.2);

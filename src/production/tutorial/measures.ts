import { game } from '../../engine/core/game';
import { once } from '../../engine/core/once';
import { $ } from '../../engine/core/page';
import type { Pos } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { CROPS, seedOf } from '../../engine/world/crop-kinds';
import { isOwned, type Rect } from '../../engine/world/land';
import { keepClear, START, TILE } from '../../engine/world/landmarks';
import { spotOf, spots } from '../../engine/world/spots';
import { trees } from '../../engine/world/trees';
import { bag, have } from '../../farm/bag';
import { getTile, type Tile, tileIJ, tiles, tillBlock } from '../../farm/beds';
import { type Placing, updatePlacing } from '../../farm/building/placing';
import { placeCheck } from '../../farm/building/rules';
import { buildings, sites } from '../../farm/buildings';
import { BUILDS, overlap } from '../../farm/catalogue';
import { houseL } from '../../farm/house';
import { fromOutdoorPos, player, toPlayer } from '../../farm/player';
import { inSeason } from '../../farm/seasons';
import { touch } from '../../shell/controls/touch';
import { hotbar, slotOf } from '../../shell/hotbar';
import { BUY } from '../../shell/market/goods';
import { isSeen } from './covered';
import { type TutMark, tut } from './tut';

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
  const left = crops().flatMap(({ crop }) =>
    crop && crop.g < CROPS[crop.type].grow ? (CROPS[crop.type].grow - crop.g) / houseL().grow : [],
  );
  return left.length ? Math.max(1, Math.ceil(Math.min(...left))) : 0;
}

// --- the page ---

export const panelOpen = (id: string) => game.state === 'panel' && $(id)?.hidden === false;
export const inPage = (selector: string) => document.querySelector(selector);

/** A text for mouse and keys, or for fingers. */
export const say = (mouse: string, finger: string) => () => (touch.on ? finger : mouse);

/** How to take an item from the bar: " (ou aperte <b>3</b>)". */
export function orPress(k: string | undefined): string {
  const i = k ? slotOf(k) : -1;
  return touch.on || i < 0 ? '' : ` (ou aperte <b>${i + 1}</b>)`;
}

// --- places ---

/** The nearest three, the nearest first. */
export const nearest = <T extends Pos>(list: readonly T[], most = 3): T[] =>
  [...list].sort((a, b) => fromOutdoorPos(a) - fromOutdoorPos(b)).slice(0, most);

export const bedMark = ({ x, z }: Pos): TutMark => ({ x, z, h: 1.5 });
/** Beds on which something grows. */
export const growing = (): TutMark[] =>
  nearest(crops()).map((t) => ({ ...bedMark(t), grows: true }));

const square = (i: number, j: number): Rect => ({
  x0: i * TILE - 0.8,
  x1: i * TILE + 0.8,
  z0: j * TILE - 0.8,
  z1: j * TILE + 0.8,
});

/** How far from a red ghost a green place is looked for, in metres. */
const LOOK = 16;

/** Steps from a place to all around it, the nearest first. */
const around = once(() => {
  const steps = Array.from({ length: (2 * LOOK + 1) ** 2 }, (_, n) => ({
    x: (n % (2 * LOOK + 1)) - LOOK,
    z: Math.floor(n / (2 * LOOK + 1)) - LOOK,
  }));
  return steps.sort((a, b) => Math.hypot(a.x, a.z) - Math.hypot(b.x, b.z));
});

/** The last answer, and for which place and how many trees. */
const found = { key: '', place: null as Pos | null };
/** Who lets it go so near to the mark, in metres, has hit it. */
const HIT = 2.5;

/** A place near the ghost where it would be green; looked for once it is let go, and then the mark stays. */
export function greenPlace(now: Placing): Pos | null {
  const { type, x, z, rot, drag } = now;
  const key = [type, x, z, rot, trees.filter((t) => t.stage !== 'gone').length].join();
  if (drag || found.key === key) return found.place;
  found.key = key;
  const { place } = found;
  if (place && !placeCheck(type, place.x, place.z, rot)) {
    if (Math.hypot(place.x - x, place.z - z) < HIT) {
      now.pin = place;
      updatePlacing(place);
    }
    return place;
  }
  const places = around().map((by) => ({ x: x + by.x, z: z + by.z }));
  const fits = (at: Pos) => !placeCheck(type, at.x, at.z, rot);
  const inSight = places.find((at) => isSeen(toScreen(at.x, 0, at.z)) && fits(at));
  found.place = inSight ?? places.find(fits) ?? null;
  return found.place;
}

/** Two squares side by side that can be tilled, near the house; chosen once. */
export function tutTillSpots(): { i: number; j: number }[] {
  const run = tut.now;
  if (!run) return [];
  if (run.spots) return run.spots;
  const kept = keepClear();
  const free = (i: number, j: number) =>
    !tillBlock(i, j) && !getTile(i, j)?.soil && !kept.some((r) => overlap(square(i, j), r));
  const c = tileIJ(START.x + 4, START.z + 3);
  let best = Infinity;
  run.spots = [];
  for (let i = c.i - 6; i <= c.i + 6; i++) {
    for (let j = c.j - 6; j <= c.j + 6; j++) {
      const far = Math.hypot(i - c.i, j - c.j);
      if (far >= best || !free(i, j) || !free(i + 1, j)) continue;
      best = far;
      run.spots = [
        { i, j },
        { i: i + 1, j },
      ];
    }
  }
  return run.spots;
}

/** Beyond the fence a tree must be that much nearer to be chosen, in metres. */
const BEYOND = 30;
/** So too beside a thing that hands would turn to before the tree: who stands at it is that near to the thing. */
const BESIDE = 5;
const APART = 3;
/** And that much nearer than the one he is led to: the arrow would turn to and fro between them. */
const CLEARLY = 2;

const besideSpot = (t: Pos) =>
  spots.some((s) => {
    const { x, z, r } = s.u ?? s;
    return !s.semPerto && Math.hypot(x - t.x, z - t.z) < r + APART;
  });

/** The tree to fell: the nearest, wherever he goes meanwhile. */
export function tutTree() {
  const run = tut.now;
  if (!run) return null;
  const { x, z } = player.pos;
  const inside = isOwned(x, z);
  const cost = (t: Pos) =>
    fromOutdoorPos(t) + (isOwned(t.x, t.z) === inside ? 0 : BEYOND) + (besideSpot(t) ? BESIDE : 0);
  if (run.tree?.stage !== 'tree') run.tree = null;
  let least = run.tree ? cost(run.tree) - CLEARLY : Infinity;
  for (const t of trees) {
    if (t.stage !== 'tree' || !t.reach || fromOutdoorPos(t) >= least) continue;
    const far = cost(t);
    if (far >= least) continue;
    least = far;
    run.tree = t;
  }
  return run.tree;
}

/** So near, in metres, nobody has to be led to it. */
const AT_DOOR = 3.5;

/** Where one stands to go home, if one has to be led there. */
export function farDoor(): Pos | null {
  const door = spotOf('casa');
  const at = door?.u ?? door;
  return at && toPlayer(at) > AT_DOOR ? at : null;
}

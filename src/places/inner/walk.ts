import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { nowSeconds, runLater } from '../../engine/core/timers';
import { banner } from '../../engine/effects/banner';
import { noise, tone } from '../../engine/sound/audio';
import { pushCircle, pushRect } from '../../engine/world/colliders';
import { actingGuest } from '../../farm/deed';
import { movePlayerTo } from '../../farm/doors';
import { PLACE_GETTERS, type Place, type PosAndYaw } from '../../farm/place';
import { inside, player } from '../../farm/player';
import { SPOT_KINDS } from '../../farm/use';
import { profile } from '../../shell/profile/profile';
import { hasHeardStory, markStoryHeard } from '../story/heard-stories';
import {
  AREAS,
  type AreaDef,
  areaIndexAt,
  areaToWorld,
  mineDown,
  mineFundo,
  mineUp,
  originOf,
} from './areas';
import { contentsOfArea, ensureAreaBuilt, innerWorld, mineSetArea, moveLights } from './world';

declare module '../../farm/money' {
  interface Counters {
    /** deepest level of the mine that the player has reached, from 1 */
    minaNivel: number;
  }
}

/** Seconds for which exits don't work after the player enters a place. Else the player might leave again at once. */
const EXIT_BLOCK_TIME = 0.9;
/** The same after the player moves to another level of the mine. */
const LEVEL_EXIT_BLOCK_TIME = 1.1;
/** Exits don't work until this time, in seconds of `nowSeconds`. */
export const exitBlock = { until: 0 };

/** Default position on arrival: just inside the exit, facing away from it. */
const DEFAULT_ARRIVAL: PosAndYaw = { x: 0, z: 6, yaw: Math.PI };

/** Converts a position in a place to coordinates of the inner world. */
const arrivalToInnerWorld = (areaIndex: number, { x, z, yaw }: PosAndYaw): PosAndYaw => ({
  ...areaToWorld(areaIndex, x, z),
  yaw,
});

const placesByArea = new Map<number, Place>();

/** Creates a `Place` from its definition in `AREAS`, once, and returns it; null if there is no definition. */
export function placeOfArea(areaIndex: number): Place | null {
  const def = AREAS[areaIndex];
  if (!def) return null;
  const existing = placesByArea.get(areaIndex);
  if (existing) return existing;
  const areaContents = contentsOfArea(areaIndex);
  const place: Place = {
    placeType: 2, // an area beyond the farm; 1 is the house
    areaIndex,
    isOutdoors: !!def.open,
    ...(def.placeCamera && { placeCamera: def.placeCamera }),
    getScene: () => innerWorld().scene,
    getEntrance: () => arrivalToInnerWorld(areaIndex, def.arrivalPos ?? DEFAULT_ARRIVAL),
    ensureLoaded: () => ensureAreaBuilt(areaIndex),
    loadErrorText: def.loadErrorText ?? 'A névoa fechou o caminho. Tente daqui a pouco.',
    onEnter: () => {
      exitBlock.until = nowSeconds() + EXIT_BLOCK_TIME;
      mineSetArea(areaIndex);
      def.onEnter?.();
    },
    getSpots: () => areaContents.spots,
    get nothingNearbyText() {
      return def.nothingNearbyText?.() ?? 'Não há nada para usar aqui.';
    },
    keepInside: (pos, radius) =>
      def.keepInside ? def.keepInside(pos, radius) : mineCollide(areaIndex, def, pos, radius),
    updateLight: (night, evening) => def.updateLight?.(night, evening),
    animate: (dt) => {
      moveLights(dt);
      def.animate?.(dt);
    },
  };
  placesByArea.set(areaIndex, place);
  return place;
}

PLACE_GETTERS[2] = placeOfArea; // 2 is the `placeType` of all areas beyond the farm

/**
 * Moves the player from the farm into a place, then calls `afterArrival`. The player will return to (x, z) on the farm.
 */
export function enterArea(
  areaIndex: number,
  { x, z }: Pos,
  afterArrival: () => void,
  arrivalPos?: PosAndYaw,
): void {
  const place = placeOfArea(areaIndex);
  if (!place || inside.isAwayFromFarm || game.state !== 'playing') return;
  movePlayerTo(place, arrivalPos && arrivalToInnerWorld(areaIndex, arrivalPos), () => {
    player.lastFarmPos.set(x, 0, z);
    afterArrival();
  });
}

/**
 * Returns the number of the place in which the player is, or -1. While the host carries out a guest's action,
 * the guest's position counts.
 */
export function currentAreaIndex(): number {
  if (actingGuest() !== undefined) return areaIndexAt(player.pos);
  return inside.inMine ? (inside.place?.areaIndex ?? -1) : -1;
}

// --- between the levels of the mine ---

/** Moves the player to another level of the mine. */
export function mineGo(areaIndex: number): void {
  const place = placeOfArea(areaIndex);
  if (!place) return;
  const isDeeper = mineFundo(areaIndex) > mineFundo(currentAreaIndex());
  const atStairs = { x: 0, z: (AREAS[areaIndex]?.stairsZ ?? 0) + 2.6, yaw: 0 };
  movePlayerTo(place, arrivalToInnerWorld(areaIndex, isDeeper ? DEFAULT_ARRIVAL : atStairs), () =>
    arriveOnLevel(areaIndex, isDeeper),
  );
}

function arriveOnLevel(areaIndex: number, isDeeper: boolean) {
  exitBlock.until = nowSeconds() + LEVEL_EXIT_BLOCK_TIME;
  noise(0.3, 0.1, 500, 1, 250);
  tone(isDeeper ? 150 : 230, 0.3, 'sine', 0.04, isDeeper ? 90 : 300);

  const { stats } = profile;
  stats.minaNivel = Math.max(stats.minaNivel ?? 0, mineFundo(areaIndex) + 1);
  const heardKey = `minaN${areaIndex}` as const;
  if (!isDeeper || hasHeardStory(heardKey)) return;
  markStoryHeard(heardKey);
  const { name, tip = '' } = AREAS[areaIndex] as AreaDef;
  runLater(0.45, () => inside.inMine && banner(name, tip));
}

export function mineDescend(): void {
  const areaIndex = currentAreaIndex();
  const def = AREAS[areaIndex];
  if (def?.stairsZ !== undefined && AREAS[mineDown(areaIndex)]) mineGo(mineDown(areaIndex));
}

/**
 * Takes the player out of the place where they are. Calls the place's `onExit` if it has one. Otherwise the player goes
 * up one level in the mine, or to the farm.
 */
export function exitMine(): void {
  const areaIndex = currentAreaIndex();
  const def = AREAS[areaIndex];
  if (!def) return;
  if (def.onExit) def.onExit();
  else if (areaIndex > 0 && !def.open) mineGo(mineUp(areaIndex));
  else movePlayerTo(null);
}

SPOT_KINDS.saida = { use: exitMine, buttonLabel: 'Sair', isExit: true, visitorAccess: true };
SPOT_KINDS.descer = { use: mineDescend, buttonLabel: 'Descer', visitorAccess: true };

// --- collisions ---

/** Keeps the player in the rooms of a place: moves `pos` into the nearest room if it is outside all of them. */
function keepInRooms(areaIndex: number, { rooms }: AreaDef, pos: Pos, radius: number): void {
  const origin = originOf(areaIndex);
  const x = pos.x - origin.x;
  const z = pos.z - origin.z;
  let smallestDistance = Infinity;
  for (const room of rooms) {
    const nearestX = clamp(x, room.x0 + radius, room.x1 - radius);
    const nearestZ = clamp(z, room.z0 + radius, room.z1 - radius);
    const distance = (nearestX - x) ** 2 + (nearestZ - z) ** 2;
    if (distance >= smallestDistance) continue;
    smallestDistance = distance;
    pos.x = origin.x + nearestX;
    pos.z = origin.z + nearestZ;
  }
}

/** Pushes the player out of a place's obstacles. */
export const pushOutOfObstacles = hook((areaIndex: number, pos: Pos, radius: number): void => {
  for (const obstacle of contentsOfArea(areaIndex).obs) {
    if ('rect' in obstacle) pushRect(pos, radius, obstacle);
    else pushCircle(pos, radius, obstacle.x, obstacle.z, obstacle.radius);
  }
});

function mineCollide(areaIndex: number, def: AreaDef, pos: Pos, radius: number): void {
  keepInRooms(areaIndex, def, pos, radius);
  pushOutOfObstacles(areaIndex, pos, radius);
  if (nowSeconds() < exitBlock.until) return;
  const z = pos.z - originOf(areaIndex).z;
  const { exitZ = 9.1, stairsZ } = def;
  if (exitZ !== null && z > exitZ) exitMine();
  else if (stairsZ !== undefined && z < stairsZ - 2 && AREAS[mineDown(areaIndex)])
    mineGo(mineDown(areaIndex));
}

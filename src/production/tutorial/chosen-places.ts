import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { toScreen } from '../../engine/core/stage';
import { isOwned } from '../../engine/world/land';
import { keepClear, START, TILE } from '../../engine/world/landmarks';
import { spots } from '../../engine/world/spots';
import { trees } from '../../engine/world/trees';
import { getTile, tileIJ, tillBlock } from '../../farm/beds';
import { placeCheck } from '../../farm/building/placement-rules';
import { placingMode, updatePlacing } from '../../farm/building/placing';
import { overlap } from '../../farm/catalogue';
import { createBlockedWayCheck } from '../../farm/nav/way-check';
import { distanceToPlayerOnFarm, playerPosOnFarm } from '../../farm/player';
import { tut } from './state';
import { isScreenPointVisible } from './uncover-marks';

// Chooses the beds, the tree and the building site that the tutorial marks.

// --- the beds to till ---

const bedArea = (i: number, j: number) => ({
  x0: i * TILE - 0.8,
  x1: i * TILE + 0.8,
  z0: j * TILE - 0.8,
  z1: j * TILE + 0.8,
});

/** The squares that the tutorial marks for tilling. */
export const tutTillSpots = () => tut.unsavedProgress.chosenBeds ?? [];

/** Chooses two adjacent squares near the house for tilling. They stay the same until the farm is loaded again. */
export function chooseBeds(): void {
  if (tut.unsavedProgress.chosenBeds) return;
  const reservedAreas = keepClear();
  const isFree = (i: number, j: number) =>
    !tillBlock(i, j) &&
    !getTile(i, j)?.isTilled &&
    !reservedAreas.some((area) => overlap(bedArea(i, j), area));
  const searchCenter = tileIJ(START.x + 4, START.z + 3);
  let bestDistance = Infinity;
  let beds: { i: number; j: number }[] = [];
  for (let i = searchCenter.i - 6; i <= searchCenter.i + 6; i++) {
    for (let j = searchCenter.j - 6; j <= searchCenter.j + 6; j++) {
      const distance = Math.hypot(i - searchCenter.i, j - searchCenter.j);
      if (distance >= bestDistance || !isFree(i, j) || !isFree(i + 1, j)) continue;
      bestDistance = distance;
      beds = [
        { i, j },
        { i: i + 1, j },
      ];
    }
  }
  tut.unsavedProgress.chosenBeds = beds;
}

// --- the tree to chop down ---

/** Metres added to the distance of a tree on the other side of the farm's fence. */
const FENCE_EXTRA_DISTANCE = 30;
/**
 * Metres added to the distance of a tree beside a spot, such as the well: the Use action would use the spot instead of
 * chopping down the tree.
 */
const SPOT_EXTRA_DISTANCE = 5;
/** Distance from a spot's edge, in metres, within which a tree counts as beside it. */
const SPOT_MARGIN = 3;
/**
 * Metres by which another tree must be nearer to replace the chosen one, so that the arrow doesn't swing to and fro.
 */
const SWITCH_MARGIN = 2;

const isBesideSpot = (tree: Pos) =>
  spots.some((spot) => {
    const { x, z, radius } = spot.usePoint ?? spot;
    return !spot.semPerto && Math.hypot(x - tree.x, z - tree.z) < radius + SPOT_MARGIN;
  });

/** The tree that the tutorial marks. */
export const tutTree = () => tut.stepState?.tree ?? null;

/** Chooses the nearest tree, in each frame, because the player may walk elsewhere. */
export function chooseTree(): void {
  const { stepState } = tut;
  if (!stepState) return;
  const { x, z } = playerPosOnFarm();
  const isPlayerOnFarm = isOwned(x, z);
  const cost = (tree: Pos) =>
    distanceToPlayerOnFarm(tree) +
    (isOwned(tree.x, tree.z) === isPlayerOnFarm ? 0 : FENCE_EXTRA_DISTANCE) +
    (isBesideSpot(tree) ? SPOT_EXTRA_DISTANCE : 0);
  if (stepState.tree?.stage !== 'tree') stepState.tree = null;
  let lowestCost = stepState.tree ? cost(stepState.tree) - SWITCH_MARGIN : Infinity;
  for (const tree of trees) {
    if (tree.stage !== 'tree' || !tree.reach || distanceToPlayerOnFarm(tree) >= lowestCost)
      continue;
    const treeCost = cost(tree);
    if (treeCost >= lowestCost) continue;
    lowestCost = treeCost;
    stepState.tree = tree;
  }
}

// --- finding a free place for a building, such as the tutorial's henhouse ---

/** Search radius for a free position around a building that doesn't fit, in metres. */
const SEARCH_DISTANCE = 16;
/** Distance from the marked position, in metres, within which a released building moves onto it. */
const SNAP_DISTANCE = 2.5;

/** Offsets to all positions within `SEARCH_DISTANCE`, the nearest first. */
const nearbyOffsets = once(() => {
  const offsets = Array.from({ length: (2 * SEARCH_DISTANCE + 1) ** 2 }, (_, index) => ({
    x: (index % (2 * SEARCH_DISTANCE + 1)) - SEARCH_DISTANCE,
    z: Math.floor(index / (2 * SEARCH_DISTANCE + 1)) - SEARCH_DISTANCE,
  }));
  return offsets.sort((a, b) => Math.hypot(a.x, a.z) - Math.hypot(b.x, b.z));
});

/** Returns a free position for the building that is being placed; null if it fits already, or if none is known. */
export const getFreeBuildingPos = (): Pos | null =>
  placingMode.current && !placingMode.current.isValid
    ? (tut.stepState?.freeBuildingPos ?? null)
    : null;

/**
 * Searches for a fitting position when the player releases the building where it doesn't fit. If they release it near
 * the position that was marked before, the building moves onto it.
 */
export function searchFreeBuildingPos(): void {
  const { current: placing } = placingMode;
  const stepState = tut.stepState;
  if (!stepState || !placing || placing.isValid || placing.drag) return;
  const { type, x, z, quarterTurns } = placing;
  const searchKey = [
    type,
    x,
    z,
    quarterTurns,
    trees.filter((tree) => tree.stage !== 'gone').length,
  ].join();
  if (stepState.lastPosSearchKey === searchKey) return;
  stepState.lastPosSearchKey = searchKey;
  const isFree = ({ x, z }: Pos) => !placeCheck(type, x, z, quarterTurns);
  const { freeBuildingPos } = stepState;
  if (freeBuildingPos && isFree(freeBuildingPos)) {
    if (Math.hypot(freeBuildingPos.x - x, freeBuildingPos.z - z) >= SNAP_DISTANCE) return;
    placing.fixedPosition = freeBuildingPos;
    updatePlacing(freeBuildingPos);
    return;
  }
  const blocksWay = createBlockedWayCheck();
  const places = nearbyOffsets().map((offset) => ({ x: x + offset.x, z: z + offset.z }));
  const fits = (pos: Pos) => isFree(pos) && !blocksWay({ type, ...pos, quarterTurns });
  const visiblePlace = places.find(
    (pos) => isScreenPointVisible(toScreen(pos.x, 0, pos.z)) && fits(pos),
  );
  stepState.freeBuildingPos = visiblePlace ?? places.find(fits) ?? null;
}

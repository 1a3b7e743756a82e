import { hook } from '../../../engine/core/hook';
import type { Pos } from '../../../engine/core/points';
import { type Obstacle, obstacles } from '../../../engine/world/colliders';
import { moveHouse, moveWell, well } from '../../../engine/world/house-and-well';
import { frontPt, HOUSE, WELL } from '../../../engine/world/landmarks';
import { findSpot, type Spot, spots, type UsePoint } from '../../../engine/world/spots';
import { getTile, tileIJ } from '../../../farm/beds';
import { findBuilding } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { distanceToObstacle, navSegClear, navSolidsNear } from '../../../farm/nav/solids';
import { inside, player } from '../../../farm/player';
import { parseSpotId } from '../../../farm/use';

/** Radius in metres of a use point, the mark on the ground where the player stands to use a spot. */
const USO_R = 0.8;
/** Minimum distance between a use point and solid things, in metres. */
const MIN_CLEARANCE = 0.3;
/** Distance in metres along each axis within which use points adapt to what is built and tilled around them. */
const UPDATE_DISTANCE = 18;

/** The thing that a spot belongs to. */
interface UseBase {
  /** the spot's kind: the part of its id before the colon */
  spotKind: string;
  x: number;
  z: number;
  /** rotation in quarter turns */
  quarterTurns: number;
  /** distance from the thing's centre to its edge, in metres */
  half: number;
  /** the thing's own colliders, which don't block its use point */
  own: readonly Obstacle[];
  /** position of the pen's trough */
  troughPosition?: Pos | undefined;
  /** on a sale sign: direction away from the fence */
  directionFromFarm?: readonly [dx: number, dz: number];
}

/**
 * Returns the thing that a spot belongs to. Returns null if the spot needs no use point, because it doesn't matter
 * where the player stands, and undefined if the thing doesn't exist yet.
 */
export const usoBase = hook((spot: Spot): UseBase | null | undefined => {
  const [spotKind = '', buildingId] = spot.id.split(':');
  if (spotKind === 'terreno') {
    const { x, z, directionFromFarm } = spot;
    return directionFromFarm
      ? { spotKind, x, z, quarterTurns: 0, half: 0.3, own: [], directionFromFarm }
      : null;
  }
  if (spotKind === 'casa')
    return { spotKind, ...HOUSE, half: BUILDS.casa.depth / 2 + 0.15, own: [] };
  const edgeDistance = parseSpotId(spot.id).kind?.halfWidth;
  if (edgeDistance === undefined) return null;
  if (spotKind === 'poco') {
    const isBuilt = obstacles.includes(well.obs);
    return {
      spotKind,
      ...WELL,
      half: isBuilt ? well.obs.radius : edgeDistance,
      own: isBuilt ? [well.obs] : [],
    };
  }
  const building = findBuilding(Number(buildingId));
  if (!building || (spotKind === 'cocho' && !building.troughPosition)) return undefined;
  return {
    spotKind,
    x: building.x,
    z: building.z,
    quarterTurns: building.quarterTurns,
    half: edgeDistance,
    own: building.obs,
    troughPosition: building.troughPosition,
  };
});

interface UsePointCandidate extends Pos {
  /** the straight line from the thing to this point must be clear */
  needsClearLine?: boolean;
}

/** Returns the possible places of a use point, the best first. */
function usoCands({
  spotKind,
  x,
  z,
  quarterTurns,
  half: edgeDistance,
  troughPosition,
  directionFromFarm,
}: UseBase): UsePointCandidate[] {
  const pointAtSide = (side: number, distance: number, from: Pos = { x, z }) =>
    frontPt(from.x, from.z, quarterTurns + side, distance);
  // in front of the pen's fence, beside it, or inside the pen
  if (spotKind === 'cocho' && troughPosition)
    return [
      pointAtSide(0, 1.55, troughPosition),
      pointAtSide(3, 1.55, troughPosition),
      pointAtSide(2, 1.2, troughPosition),
    ];
  const distance = edgeDistance + USO_R;
  if (spotKind === 'casa') return [pointAtSide(0, distance)];
  if (directionFromFarm)
    return [{ x: x + distance * directionFromFarm[0], z: z + distance * directionFromFarm[1] }];
  return [0, 1, 3, 2].map((side) => ({
    ...pointAtSide(side, distance),
    needsClearLine: true,
  }));
}

/** True if there is room for a person to stand at a possible use point. */
function usoLivre({ x, z, own: ownColliders }: UseBase, candidate: UsePointCandidate): boolean {
  const solids = navSolidsNear((x + candidate.x) / 2, (z + candidate.z) / 2, 3);
  if (solids.some((o) => distanceToObstacle(candidate.x, candidate.z, o) < MIN_CLEARANCE))
    return false;
  return (
    !candidate.needsClearLine ||
    navSegClear(
      x,
      z,
      candidate.x,
      candidate.z,
      solids.filter((o) => !ownColliders.includes(o)),
    )
  );
}

/** True if the ground at this point is tilled. */
export function usoArado({ x, z }: Pos): boolean {
  const { i, j } = tileIJ(x, z);
  return getTile(i, j)?.isTilled ?? false;
}

/** Places a spot's use point on the first side with room for a person, preferably where the ground isn't tilled. */
function usoPoe(spot: Spot, usedObject: UseBase): void {
  const candidates = usoCands(usedObject);
  const isFree = (candidate: UsePointCandidate) => usoLivre(usedObject, candidate); // slow, so not called for every side
  const bestCandidate =
    candidates.find((candidate) => !usoArado(candidate) && isFree(candidate)) ??
    candidates.find(isFree) ??
    candidates[0];
  if (!bestCandidate) return;
  const { x, z } = bestCandidate;
  const { x: faceX, z: faceZ } =
    usedObject.troughPosition && usedObject.spotKind === 'cocho'
      ? usedObject.troughPosition
      : usedObject;
  const point: UsePoint = {
    id: spot.id,
    uso: true,
    x,
    z,
    radius: USO_R,
    faceX,
    faceZ,
  };
  spot.usePoint = Object.assign(spot.usePoint ?? {}, point); // changed in place: other modules keep a reference to it
}

/** Sets the point where the player stands to use a spot; null if the spot never has one. */
function placeUsePoint(spot: Spot) {
  const usedObject = usoBase(spot);
  if (usedObject) usoPoe(spot, usedObject);
  else if (usedObject === null) spot.usePoint = null;
}

/**
 * Index of the spot whose use point was updated last, and how many updates are due. The fraction of an update that
 * remains is kept for the next frame.
 */
const usePointUpdates = { lastIndex: 0, dueCount: 0 };

/** Updates the use points near the player: each once a second, a few every frame. */
function updateNearbyUsePoints(dt: number) {
  const { x, z } = player.pos;
  usePointUpdates.dueCount = Math.min(spots.length, usePointUpdates.dueCount + spots.length * dt);
  for (; usePointUpdates.dueCount >= 1; usePointUpdates.dueCount--) {
    usePointUpdates.lastIndex = (usePointUpdates.lastIndex + 1) % spots.length;
    const spot = spots[usePointUpdates.lastIndex];
    if (
      spot?.usePoint &&
      Math.abs(spot.x - x) < UPDATE_DISTANCE &&
      Math.abs(spot.z - z) < UPDATE_DISTANCE
    )
      placeUsePoint(spot);
  }
}

/** Places the use points of new spots at once, and updates those near the player. Runs every frame. */
export function usoFrame(dt: number): void {
  if (inside.isAwayFromFarm) return;
  for (const spot of spots) if (spot.usePoint === undefined) placeUsePoint(spot);
  updateNearbyUsePoints(dt);
}

function updateUsePoint(id: string) {
  const spot = findSpot(id);
  if (spot) placeUsePoint(spot);
}
moveHouse.after(() => updateUsePoint('casa'));
moveWell.after(() => updateUsePoint('poco'));

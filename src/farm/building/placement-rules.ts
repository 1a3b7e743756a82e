import type { Pos } from '../../engine/core/points';
import { fenceObs, obstacles } from '../../engine/world/colliders';
import { gates } from '../../engine/world/gates';
import { farmHouse, well } from '../../engine/world/house-and-well';
import {
  cellRect,
  containsPoint,
  distanceToRect,
  owned,
  type Rect,
  rectOwned,
  SIDES,
} from '../../engine/world/land';
import {
  frontPt,
  HOUSE,
  houseFrontRect,
  keepClear,
  type Placement,
  TILE,
  WELL,
} from '../../engine/world/landmarks';
import { PATHS } from '../../engine/world/roads';
import { rocks } from '../../engine/world/rocks';
import { trees } from '../../engine/world/trees';
import { tileCentre, tiles } from '../beds';
import { type Building, buildings, countBuildings, paths, sites } from '../buildings';
import { BUILDS, buildMaxOf, buildMaxTxt, footprint, isSmallBuilding, overlap } from '../catalogue';
import { HOUSE_MAX, houseLevelDef, houseRect } from '../house';
import { createBlockedWayCheck } from '../nav/way-check';
import { boundsOf } from './geometry';
import { tileKeyAt } from './path';

/** Maximum distance from the farm's land, in metres, for things that can stand outside it. */
const TRAP_REACH = 14;

const isOnOwnedLand = (rect: Rect) => rectOwned(rect.x0, rect.x1, rect.z0, rect.z1);

/** Returns the distance from a point to the farm's land, in metres. */
const distanceToLand = (pos: Pos) =>
  Math.min(...Array.from(owned, (key) => distanceToRect(pos, cellRect(key))));

/** The building that the player is moving. Until it is put down, the farm's lists have it at its old position. */
export const beingMoved = { building: null as Building | null };

type BuildingPlacement = Pick<Building, 'type' | 'x' | 'z' | 'quarterTurns'>;

/** Returns why a type of building isn't allowed on the land at (x, z), whatever stands there; null if it is allowed. */
function findLandProblem(type: string, x: number, z: number, quarterTurns = 0): string | null {
  if (!BUILDS[type]?.outside) {
    return isOnOwnedLand(footprint(type, x, z, quarterTurns))
      ? null
      : 'Só dá para construir dentro do seu terreno';
  }
  return distanceToLand({ x, z }) > TRAP_REACH
    ? `Longe demais da cerca: no máximo ${TRAP_REACH} m do seu terreno`
    : null;
}

/**
 * Returns why a building of this type can't stand at (x, z), or null if it can. If an existing one is moved,
 * `movedThing` is that building or its old position: it doesn't block itself, and the maximum number of buildings
 * doesn't matter.
 */
export function placeCheck(
  type: string,
  x: number,
  z: number,
  quarterTurns = 0,
  movedThing?: Placement,
): string | null {
  const def = BUILDS[type];
  if (!def) return 'Isso não dá para construir.';
  const coveredGround = footprint(type, x, z, quarterTurns);
  const isSmallType = isSmallBuilding(type);
  const { canStandCloseToOthers } = def;
  const margin = canStandCloseToOthers || isSmallType ? 0.1 : 0.4;
  const treeMargin = canStandCloseToOthers || isSmallType ? 0.3 : 0.8;

  const landProblem = findLandProblem(type, x, z, quarterTurns);
  if (landProblem) return landProblem;

  if (type !== 'caminho') {
    const movedType = type === 'casa' || type === 'poco' ? type : undefined;
    if (keepClear(movedType).some((r) => overlap(coveredGround, r))) {
      return 'Deixe livre a passagem da casa e do poço';
    }
  }
  if (type === 'casa') {
    const front = houseFrontRect(x, z, quarterTurns);
    if (!isOnOwnedLand(front)) return 'A porta da casa precisa ficar dentro do terreno';
    if ([...buildings, ...sites].some((building) => overlap(front, groundOf(building)))) {
      return 'Deixe livre a frente da porta';
    }
  }
  if (!isSmallType && gates.some((g) => containsPoint(coveredGround, g, 2.5)))
    return 'Não bloqueie a porteira';
  const ownCollider = type === 'casa' ? farmHouse.obs : type === 'poco' ? well.obs : null;
  if (
    obstacles.some(
      (o) =>
        o !== ownCollider &&
        overlap(coveredGround, boundsOf(o), canStandCloseToOthers ? 0.02 : 0.2),
    )
  ) {
    return 'Tem algo no caminho';
  }
  if (fenceObs.some((o) => overlap(coveredGround, o, canStandCloseToOthers ? 0.02 : 0.1)))
    return 'Tem cerca aqui';
  if (buildings.some((b) => b !== movedThing && overlap(coveredGround, groundOf(b), margin))) {
    return 'Encostado em outra construção';
  }
  if (sites.some((s) => overlap(coveredGround, groundOf(s), margin)))
    return 'Encostado em outra obra';
  if (
    trees.some((tree) => tree.stage !== 'gone' && containsPoint(coveredGround, tree, treeMargin))
  ) {
    return 'Corte as árvores e arranque os tocos daqui';
  }
  if (
    rocks.some((rock) => rock.stage !== 'gone' && containsPoint(coveredGround, rock, treeMargin))
  ) {
    return 'Quebre as pedras daqui com a picareta';
  }
  for (const tile of tiles.values()) {
    if (tile.isTilled && containsPoint(coveredGround, tile, 0.7))
      return 'Tem canteiro da horta aqui';
  }
  if (type === 'caminho') {
    const key = tileKeyAt({ x, z });
    if (paths.has(key) && !(movedThing && tileKeyAt(movedThing) === key))
      return 'Já tem caminho aqui';
  } else {
    for (const key of paths) {
      if (containsPoint(coveredGround, tileCentre(key), 0.7)) return 'Tem caminho de pedra aqui';
    }
  }
  return movedThing ? null : whyOverLimit(type);
}

const groundOf = (b: BuildingPlacement) => footprint(b.type, b.x, b.z, b.quarterTurns);

/** Returns why the farm can't have another building of a type, as a text for the player; null if it can. */
export function whyOverLimit(type: string): string | null {
  const maxCount = buildMaxOf(type);
  if (maxCount === undefined || countBuildings(type) < maxCount) return null;
  const hint = buildMaxTxt(type);
  return `Limite de ${maxCount} atingido${hint && `. ${hint}`}`;
}

// --- finding a free spot ---

/**
 * Returns the spacing of the grid on which buildings of a type are placed, in metres. It is smaller for types that can
 * stand close to others.
 */
const gridStep = (type: string) => {
  const def = BUILDS[type];
  return def?.isBuiltInstantly ? TILE : def?.canStandCloseToOthers ? 0.25 : 0.5;
};

/**
 * Rounds a coordinate to the grid on which buildings of a type are placed. `Math.round` can return -0, which `+ 0`
 * makes 0.
 */
export const snap = (type: string, coordinate: number) => {
  const step = gridStep(type);
  return Math.round(coordinate / step) * step + 0;
};

/**
 * When the game searches for a free place, a metre towards or away from the camera counts as this many metres to the
 * side. The player sees less far in that direction, because the screen is wide and has toolbars at the top and bottom.
 * A place there is therefore less likely to be in view.
 */
const VIEW_DEPTH_WEIGHT = 2;
/** Metres around the well that stay free if there is room elsewhere. */
const WELL_CLEARANCE = 4.5;
/** Metres beside the road and the way from the house that stay free if there is room elsewhere. */
const ROUTE_CLEARANCE = 0.7;

/** Points on the dirt road to the market, less than two metres apart. */
const ROAD_POINTS = PATHS.flatMap(([startX, startZ, endX, endZ]) =>
  [0, 1, 2, 3, 4, 5, 6, 7].map((i) => ({
    x: startX + ((endX - startX) * i) / 7,
    z: startZ + ((endZ - startZ) * i) / 7,
  })),
);

/**
 * True if a building on this ground would often be in the way: near the well, on the road, in front of the house, or
 * where the house will stand at its highest level.
 */
const isOnDailyRoute = (coveredGround: Rect) =>
  overlap(coveredGround, houseRect(houseLevelDef(HOUSE_MAX)), 0.1) ||
  containsPoint(coveredGround, WELL, WELL_CLEARANCE) ||
  ROAD_POINTS.some((point) => containsPoint(coveredGround, point, ROUTE_CLEARANCE)) ||
  [5, 7, 9, 11].some((distance) =>
    containsPoint(
      coveredGround,
      frontPt(HOUSE.x, HOUSE.z, HOUSE.quarterTurns, distance),
      ROUTE_CLEARANCE,
    ),
  );

/** True if a tree would hide the player in front of a building. The camera looks from the south. */
export function isFrontHiddenByTree({ type, x, z, quarterTurns }: BuildingPlacement): boolean {
  const frontPoint = frontPt(x, z, quarterTurns, (BUILDS[type]?.depth ?? 0) / 2 + 1);
  return trees.some(
    (tree) =>
      tree.stage === 'tree' &&
      Math.abs(tree.x - frontPoint.x) < 2 &&
      tree.z > frontPoint.z - 1.5 &&
      tree.z < frontPoint.z + 3.5,
  );
}

/** Maximum number of points at which `findFreeSpot` checks whether there is room for a building. */
const MAX_SEARCH_POINTS = 2500;
/** Disadvantages of a spot, as metres added to its distance. Blocking a way is the last resort. */
const SPOT_PENALTIES = {
  blocksWay: 1e4,
  onDailyRoute: 15,
  facesAwayFromCamera: 12,
  hiddenByTree: 10,
  facesSideways: 8,
  cramped: 5,
};

/**
 * Returns the free spot for a type of building that is nearest to `searchStart`, if possible in view and with room
 * around it; null if there is none.
 */
export function findFreeSpot(type: string, searchStart: Pos): BuildingPlacement | null {
  const def = BUILDS[type];
  if (!def) return null;
  const points: Pos[] = [];
  const pointSpacing = def.isBuiltInstantly ? TILE : 1;
  const areas = def.outside
    ? [
        {
          x0: searchStart.x - 24,
          x1: searchStart.x + 24,
          z0: searchStart.z - 24,
          z1: searchStart.z + 24,
        },
      ]
    : [...owned].map(cellRect);
  for (const { x0, x1, z0, z1 } of areas) {
    for (let x = Math.ceil(x0 / pointSpacing) * pointSpacing; x <= x1; x += pointSpacing) {
      for (let z = Math.ceil(z0 / pointSpacing) * pointSpacing; z <= z1; z += pointSpacing) {
        points.push({ x: snap(type, x), z: snap(type, z) });
      }
    }
  }
  // distance from `searchStart`; along z, it may count more (see `VIEW_DEPTH_WEIGHT`)
  const weightedDistance = (point: Pos) =>
    Math.hypot(
      point.x - searchStart.x,
      (def.isBuiltInstantly || def.findIdealPosition ? 1 : VIEW_DEPTH_WEIGHT) *
        (point.z - searchStart.z),
    );
  const nearestPoints = points
    .sort((a, b) => weightedDistance(a) - weightedDistance(b))
    .slice(0, MAX_SEARCH_POINTS);
  if (def.isBuiltInstantly) {
    const freePoint = nearestPoints.find(({ x, z }) => !placeCheck(type, x, z));
    return freePoint ? { type, ...freePoint, quarterTurns: 0 } : null;
  }
  const rotations = [0, 1, 3, 2];
  /** Number of rotations that cover different ground: one for a square, else two. */
  const distinctRotationCount = def.width === def.depth ? 1 : 2;
  const clearance = Math.max(def.width, def.depth) / 2 + 0.8;
  const penaltyOf = (spot: BuildingPlacement) => {
    const { x, z, quarterTurns } = spot;
    if (isOnDailyRoute(groundOf(spot))) return SPOT_PENALTIES.onDailyRoute;
    if (def.findIdealPosition) return 0; // for such a type, only the position matters, not the surroundings
    // this turn doesn't change which ground the building covers: it only helps to keep the way to its front free
    if (quarterTurns === 2 || (quarterTurns && distinctRotationCount === 1))
      return SPOT_PENALTIES.facesAwayFromCamera;
    if (isFrontHiddenByTree(spot)) return SPOT_PENALTIES.hiddenByTree;
    if (quarterTurns) return SPOT_PENALTIES.facesSideways; // the front doesn't face the camera
    const isCramped = SIDES.some(([directionX, directionZ]) =>
      placeCheck(type, x + clearance * directionX, z + clearance * directionZ),
    );
    return isCramped ? SPOT_PENALTIES.cramped : 0;
  };
  const blocksWay = def.outside ? () => false : createBlockedWayCheck();
  let bestSpot: BuildingPlacement | null = null;
  let shortestDistance = Number.POSITIVE_INFINITY;
  for (const point of nearestPoints) {
    if (weightedDistance(point) >= shortestDistance) break;
    const freeRotations = rotations
      .slice(0, distinctRotationCount)
      .map((quarterTurns) => !placeCheck(type, point.x, point.z, quarterTurns));
    for (const quarterTurns of rotations) {
      const spot = { type, ...point, quarterTurns };
      // skip this spot if something is in the way, or if the building would cover `searchStart`, usually the player
      if (
        !freeRotations[quarterTurns % distinctRotationCount] ||
        containsPoint(groundOf(spot), searchStart, 0.5)
      )
        continue;
      let distance = weightedDistance(point) + penaltyOf(spot);
      if (distance < shortestDistance && blocksWay(spot)) distance += SPOT_PENALTIES.blocksWay;
      if (distance >= shortestDistance) continue;
      bestSpot = spot;
      shortestDistance = distance;
    }
  }
  return bestSpot;
}

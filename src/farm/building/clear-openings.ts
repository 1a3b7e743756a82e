import { fenceObs, obstacles } from '../../engine/world/colliders';
import { type Gate, gates } from '../../engine/world/gates';
import { cellOf } from '../../engine/world/land';
import { buildings, type Site, sites } from '../buildings';
import { BUILDS, footprint, overlap } from '../catalogue';
import { relocateBuilding } from './building';
import { boundsOf } from './geometry';
import { placeCheck, snap } from './placement-rules';
import { addSite, removeSiteVisual } from './sites';
import { startWork, stopWork } from './works';

/** Metres around the centre of an opening in the farm's fence that must stay free for walking. */
const MIN_OPENING_CLEARANCE = 1.9;
/** Metres in front of and behind an opening that stay free when the game moves a building away from it. */
const PREFERRED_OPENING_CLEARANCE = 5;
/** Metres around the sign of a piece of land for sale that stay free when the game moves a building. */
const SIGN_CLEARANCE = 0.8;
/** Maximum distance by which the game moves a building, in metres. */
const MAX_BUILDING_SHIFT = 12;
/** Distance between two positions that are tried, in metres. */
const SEARCH_STEP = 0.5;

type BuildingPlacement = Pick<Site, 'type' | 'x' | 'z' | 'quarterTurns'>;

/**
 * True if a building at (x, z) would block one of these openings, or stand in the farm's fence. `clearance` is the free
 * space in metres in front of and behind an opening.
 */
function isBlockingOpening(
  { type, quarterTurns }: BuildingPlacement,
  x: number,
  z: number,
  openings: readonly Gate[],
  clearance: number,
): boolean {
  const coveredGround = footprint(type, x, z, quarterTurns);
  const isBlocked = (opening: Gate) => {
    const dx = opening.outwardsX ? clearance : MIN_OPENING_CLEARANCE;
    const dz = opening.outwardsZ ? clearance : MIN_OPENING_CLEARANCE;
    return overlap(coveredGround, {
      x0: opening.x - dx,
      x1: opening.x + dx,
      z0: opening.z - dz,
      z1: opening.z + dz,
    });
  };
  return (
    openings.some(isBlocked) || fenceObs.some((obstacle) => overlap(coveredGround, obstacle, 0))
  );
}

const isHidingSign = ({ type, quarterTurns }: BuildingPlacement, x: number, z: number) =>
  obstacles.some(
    (obstacle) =>
      obstacle.sign &&
      overlap(footprint(type, x, z, quarterTurns), boundsOf(obstacle), SIGN_CLEARANCE),
  );

/**
 * Called after the player has bought land. Moves traps and turrets, finished or not, that stand where the farm's fence
 * is now, or in front of the new land's openings. Those at older openings stay where the player has put them.
 */
export function clearNewOpenings(landKey: string): void {
  const newOpenings = gates.filter(
    ({ x, z, outwardsX, outwardsZ }) => cellOf(x - outwardsX, z - outwardsZ) === landKey,
  );
  const isInTheWay = (thing: BuildingPlacement) =>
    !!BUILDS[thing.type]?.outside &&
    isBlockingOpening(thing, thing.x, thing.z, newOpenings, MIN_OPENING_CLEARANCE);
  for (const thing of buildings.filter(isInTheWay)) {
    const newPosition = findFreePositionNearby(thing);
    if (newPosition) relocateBuilding(thing, newPosition.x, newPosition.z, thing.quarterTurns);
  }
  for (const site of sites.filter(isInTheWay)) {
    const { id, type, quarterTurns, delivered, work } = site;
    if (work) stopWork(work);
    removeSiteVisual(site);
    const { x, z } = findFreePositionNearby(site) ?? site;
    addSite(type, x, z, quarterTurns, delivered, id);
    if (work) startWork('site', id, work.elapsed);
  }
}

function findFreePositionNearby(thing: BuildingPlacement) {
  for (let radius = SEARCH_STEP; radius <= MAX_BUILDING_SHIFT; radius += SEARCH_STEP) {
    const pointCount = Math.ceil((2 * Math.PI * radius) / SEARCH_STEP);
    for (let i = 0; i < pointCount; i++) {
      const angle = (2 * Math.PI * i) / pointCount;
      const x = snap(thing.type, thing.x + radius * Math.cos(angle));
      const z = snap(thing.type, thing.z + radius * Math.sin(angle));
      if (
        isBlockingOpening(thing, x, z, gates, PREFERRED_OPENING_CLEARANCE) ||
        isHidingSign(thing, x, z)
      )
        continue;
      if (!placeCheck(thing.type, x, z, thing.quarterTurns, thing)) return { x, z };
    }
  }
  return null;
}

import { gates } from '../../engine/world/gates';
import { cellRect, owned } from '../../engine/world/land';
import { frontPt, START } from '../../engine/world/landmarks';
import { tiles } from '../beds';
import { type Building, buildings, sites } from '../buildings';
import { BUILDS, footprint, isSmallBuilding } from '../catalogue';
import {
  blockObstacle,
  CELLS_PER_SIDE,
  cellAtPoint,
  columnOrRowAt,
  createGrid,
  NAV,
  NAV_BODY,
  updateGrid,
} from './grid';

type BuildingPlacement = Pick<Building, 'type' | 'x' | 'z' | 'quarterTurns'>;

/** Distance between a building and a person who uses it, in metres. */
const FRONT_DISTANCE = 0.8;
/** Value of a cell that can be reached on foot. It is lower than the cost of any ground. */
const REACHABLE_CELL = 1;

/**
 * Returns the cell where a person stands to use a building: the one in front of it. With `extraQuarterTurns`, returns
 * the cell at another side, that many quarter turns further.
 */
function cellInFront(
  { type, x, z, quarterTurns }: BuildingPlacement,
  extraQuarterTurns = 0,
): number {
  const { width = 0, depth = 0 } = BUILDS[type] ?? {};
  const usePoint = frontPt(
    x,
    z,
    quarterTurns + extraQuarterTurns,
    (extraQuarterTurns % 2 ? width : depth) / 2 + FRONT_DISTANCE,
  );
  return cellAtPoint(usePoint.x, usePoint.z);
}

/** Blocks the cells that a building covers. */
const blockCellsUnder = (cells: Uint8Array, { type, x, z, quarterTurns }: BuildingPlacement) =>
  blockObstacle(cells, { rect: true, ...footprint(type, x, z, quarterTurns) }, NAV_BODY);

/** Returns a pathfinding grid of the farm's own land. Unlike in `NAV.normalGrid`, construction sites are blocked. */
function farmGrid(): Uint8Array {
  updateGrid(true);
  const landGrid = createGrid();
  for (const key of owned) {
    const { x0, x1, z0, z1 } = cellRect(key);
    for (let row = columnOrRowAt(z0); row < columnOrRowAt(z1); row++) {
      const rowStart = CELLS_PER_SIDE * row;
      landGrid.set(
        NAV.normalGrid.subarray(rowStart + columnOrRowAt(x0), rowStart + columnOrRowAt(x1)),
        rowStart + columnOrRowAt(x0),
      );
    }
  }
  for (const site of sites) blockCellsUnder(landGrid, site);
  return landGrid;
}

/** Marks the cells that can be reached on foot from the house. */
function markReachable(cells: Uint8Array): void {
  const cellsToVisit = [cellAtPoint(START.x, START.z)];
  for (let cell = cellsToVisit.pop(); cell !== undefined; cell = cellsToVisit.pop()) {
    if ((cells[cell] ?? 0) <= REACHABLE_CELL) continue;
    cells[cell] = REACHABLE_CELL;
    cellsToVisit.push(cell - 1, cell + 1, cell - CELLS_PER_SIDE, cell + CELLS_PER_SIDE);
  }
}

/**
 * Examines the farm once, so that many places for a new building can be checked. Returns the function that checks a
 * place. It returns true if the building would block the way to its own front, or to a building, gate or bed that can
 * be reached now.
 */
export function createBlockedWayCheck(): (placement: BuildingPlacement) => boolean {
  const landGrid = farmGrid();
  const reachableCells = landGrid.slice();
  markReachable(reachableCells);
  const goals = [
    // small things can be used from any side
    ...[...buildings, ...sites].map((building) =>
      (isSmallBuilding(building.type) ? [0, 1, 2, 3] : [0]).map((extraQuarterTurns) =>
        cellInFront(building, extraQuarterTurns),
      ),
    ),
    ...gates.map(({ x, z, outwardsX, outwardsZ }) => [cellAtPoint(x - outwardsX, z - outwardsZ)]),
    ...[...tiles.values()]
      .filter(({ isTilled }) => isTilled)
      .map(({ x, z }) => [cellAtPoint(x, z)]),
  ].filter((cells) => cells.some((cell) => reachableCells[cell] === REACHABLE_CELL));
  const reachableCellsAfter = createGrid();
  return (placement) => {
    const frontCell = cellInFront(placement);
    if (reachableCells[frontCell] !== REACHABLE_CELL) return true;
    reachableCellsAfter.set(landGrid);
    blockCellsUnder(reachableCellsAfter, placement);
    markReachable(reachableCellsAfter);
    return ![[frontCell], ...goals].every((cells) =>
      cells.some((cell) => reachableCellsAfter[cell] === REACHABLE_CELL),
    );
  };
}

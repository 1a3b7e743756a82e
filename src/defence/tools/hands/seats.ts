import { Group, type Object3D } from 'three';
import { clamp } from '../../../engine/core/maths';
import { add, stdMat } from '../../../engine/core/meshes';
import { once } from '../../../engine/core/once';
import type { Pos } from '../../../engine/core/points';
import { gCyl } from '../../../engine/core/shapes';
import { MILLSTONE } from '../../../engine/models/barn';
import { blRig } from '../../../engine/models/merge';
import type { Building } from '../../../farm/buildings';

/** Where the worker of a building sits. All positions are in the building's own coordinates. */
export interface Seat extends Pos {
  /** direction in which the worker looks */
  yaw: number;
  /** height of the seat above the floor */
  height: number;
  /** returns the floor's height at z, if it isn't at ground level */
  getFloorHeight?: (z: number) => number;
  /** where the worker enters and leaves, if the seat can't be reached directly from outside */
  entrance?: Pos;
  /** round obstacle to walk around */
  obstacle?: Pos & { radius: number };
  /** returns the place of work, for a building where it isn't always the same */
  getMovingWorkPlace?: (building: Building) => Pos;
}

/** The barn's wooden floor slopes down to the ground between these z coordinates. */
const FLOOR_SLOPE = { startZ: 1.5, endZ: 1.85 };

/** Seats by type of building. */
export const SEATS: Record<string, Seat> = {
  carpintaria: { x: -0.55, z: 1.9, yaw: 0.5, height: 0.42 },
  celeiro: {
    x: -1.55,
    z: 1.2,
    yaw: 0.3,
    height: 0.42,
    getFloorHeight: (z) =>
      MILLSTONE.floorY *
      clamp((FLOOR_SLOPE.endZ - z) / (FLOOR_SLOPE.endZ - FLOOR_SLOPE.startZ), 0, 1),
    entrance: { x: -0.8, z: 2.3 },
    obstacle: { x: MILLSTONE.centerX, z: MILLSTONE.centerZ, radius: 1.2 },
    // the worker stands behind the bar that turns the millstone, wherever the bar has stopped
    getMovingWorkPlace: ({ millstone }) => {
      const angle = millstone?.angle ?? 0;
      return {
        x: MILLSTONE.centerX + MILLSTONE.pathRadius * Math.cos(angle),
        z: MILLSTONE.centerZ - MILLSTONE.pathRadius * Math.sin(angle),
      };
    },
  },
  composteira: { x: -0.85, z: 1.1, yaw: 0.35, height: 0.42 },
  cozinha: { x: -0.05, z: 0.75, yaw: 0, height: 0.42 },
};

export const floorHeight = ({ getFloorHeight }: Seat, z: number) => getFloorHeight?.(z) ?? 0;

const stoolMaterials = once(() => ({
  seatMaterial: stdMat(0xa87444, { roughness: 0.9 }),
  legMaterial: stdMat(0x6e4a2c, { roughness: 0.95 }),
}));

const stoolModel = ({ height }: Seat) =>
  blRig(`stool ${height}`, () => {
    const group = new Group();
    const { seatMaterial, legMaterial } = stoolMaterials();
    add(group, gCyl(0.23, 0.23, 0.07, 16), seatMaterial, 0, height - 0.035);
    for (const angle of [0.5, 2.594, 4.688]) {
      const leg = add(
        group,
        gCyl(0.025, 0.035, height - 0.06, 7),
        legMaterial,
        0,
        (height - 0.06) / 2,
      );
      leg.position.x = 0.15 * Math.sin(angle);
      leg.position.z = 0.15 * Math.cos(angle);
    }
    return group;
  });

/** Adds the worker's stool to a building's model. */
export function placeStool(model: Object3D, seat: Seat): void {
  const stool = stoolModel(seat);
  stool.position.set(seat.x, floorHeight(seat, seat.z), seat.z);
  model.add(stool);
}

/** Returns the direction from one point to another, in radians. */
const directionFrom = (center: Pos, point: Pos) =>
  Math.atan2(point.z - center.z, point.x - center.x);
/** Returns the shortest turn that ends in the same direction as `turnAngle`: an angle between -π and π. */
const shortestTurn = (turnAngle: number) => Math.atan2(Math.sin(turnAngle), Math.cos(turnAngle));

/** Returns the distance between a point and a straight path. */
function distanceToStraightPath(pathStart: Pos, pathEnd: Pos, point: Pos): number {
  const dx = pathEnd.x - pathStart.x;
  const dz = pathEnd.z - pathStart.z;
  const unclampedProgress =
    ((point.x - pathStart.x) * dx + (point.z - pathStart.z) * dz) / (dx * dx + dz * dz || 1);
  const progress = clamp(unclampedProgress, 0, 1);
  return Math.hypot(pathStart.x + progress * dx - point.x, pathStart.z + progress * dz - point.z);
}

/** Distance in metres between two points of a path around an obstacle. */
const PATH_POINT_DISTANCE = 0.35;

/** Returns a path at the building: straight, or around the obstacle. */
export function findStationPath({ obstacle }: Seat, from: Pos, to: Pos): Pos[] {
  if (!obstacle || distanceToStraightPath(from, to, obstacle) > obstacle.radius - 0.1) return [to];
  const startAngle = directionFrom(obstacle, from);
  const turnAngle = shortestTurn(directionFrom(obstacle, to) - startAngle);
  const pointCount = Math.ceil((Math.abs(turnAngle) * obstacle.radius) / PATH_POINT_DISTANCE);
  const arcPoints = Array.from({ length: pointCount + 1 }, (_, i) => {
    const angle = startAngle + (turnAngle * i) / Math.max(1, pointCount);
    return {
      x: obstacle.x + obstacle.radius * Math.cos(angle),
      z: obstacle.z + obstacle.radius * Math.sin(angle),
    };
  });
  return [...arcPoints, to];
}

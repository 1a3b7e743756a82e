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
  /** direction in which the worker looks, and height of the seat above the floor */
  yaw: number;
  h: number;
  /** returns the floor's height at z, if it isn't at ground level */
  floor?: (z: number) => number;
  /** where the worker enters and leaves, if the seat can't be reached directly from outside */
  gate?: Pos;
  /** round obstacle to walk around */
  around?: Pos & { r: number };
  /** returns the place of work, if it changes */
  work?: (b: Building) => Pos;
}

/** The z values between which the barn's wooden floor slopes down to the ground. */
const FLOOR_SLOPE = { from: 1.5, to: 1.85 };

/** Seats by type of building. */
export const SEATS: Record<string, Seat> = {
  carpintaria: { x: -0.55, z: 1.9, yaw: 0.5, h: 0.42 },
  celeiro: {
    x: -1.55,
    z: 1.2,
    yaw: 0.3,
    h: 0.42,
    floor: (z) =>
      MILLSTONE.y * clamp((FLOOR_SLOPE.to - z) / (FLOOR_SLOPE.to - FLOOR_SLOPE.from), 0, 1),
    gate: { x: -0.8, z: 2.3 },
    around: { x: MILLSTONE.cx, z: MILLSTONE.cz, r: 1.2 },
    // behind the bar that turns the millstone, wherever it stopped
    work: ({ mill }) => {
      const a = mill?.a ?? 0;
      return {
        x: MILLSTONE.cx + MILLSTONE.R * Math.cos(a),
        z: MILLSTONE.cz - MILLSTONE.R * Math.sin(a),
      };
    },
  },
  composteira: { x: -0.85, z: 1.1, yaw: 0.35, h: 0.42 },
  cozinha: { x: -0.05, z: 0.75, yaw: 0, h: 0.42 },
};

export const floorHeight = ({ floor }: Seat, z: number) => floor?.(z) ?? 0;

const stoolMaterials = once(() => ({
  top: stdMat(0xa87444, { roughness: 0.9 }),
  leg: stdMat(0x6e4a2c, { roughness: 0.95 }),
}));

const stoolModel = ({ h }: Seat) =>
  blRig(`stool ${h}`, () => {
    const group = new Group();
    const { top, leg } = stoolMaterials();
    add(group, gCyl(0.23, 0.23, 0.07, 16), top, 0, h - 0.035);
    for (const a of [0.5, 2.594, 4.688]) {
      const post = add(group, gCyl(0.025, 0.035, h - 0.06, 7), leg, 0, (h - 0.06) / 2);
      post.position.x = 0.15 * Math.sin(a);
      post.position.z = 0.15 * Math.cos(a);
    }
    return group;
  });

/** Adds the worker's stool to a building's model. */
export function placeStool(model: Object3D, seat: Seat): void {
  const one = stoolModel(seat);
  one.position.set(seat.x, floorHeight(seat, seat.z), seat.z);
  model.add(one);
}

/** Returns the direction from `c` to `p`, and the equivalent of a turn between -π and π. */
const angleAround = (c: Pos, p: Pos) => Math.atan2(p.z - c.z, p.x - c.x);
const shortestTurn = (turn: number) => Math.atan2(Math.sin(turn), Math.cos(turn));

/** Returns the distance between `c` and the straight path from `a` to `b`. */
function distanceToStraightPath(a: Pos, b: Pos, c: Pos): number {
  const dx = b.x - a.x;
  const dz = b.z - a.z;
  const share = ((c.x - a.x) * dx + (c.z - a.z) * dz) / (dx * dx + dz * dz || 1);
  const t = clamp(share, 0, 1);
  return Math.hypot(a.x + t * dx - c.x, a.z + t * dz - c.z);
}

/** Distance in metres between two points of a path around an obstacle. */
const POINT_DISTANCE = 0.35;

/** Returns a path at the building: straight, or around the obstacle. */
export function findStationPath({ around }: Seat, from: Pos, to: Pos): Pos[] {
  if (!around || distanceToStraightPath(from, to, around) > around.r - 0.1) return [to];
  const start = angleAround(around, from);
  const turn = shortestTurn(angleAround(around, to) - start);
  const n = Math.ceil((Math.abs(turn) * around.r) / POINT_DISTANCE);
  const ring = Array.from({ length: n + 1 }, (_, k) => {
    const a = start + (turn * k) / Math.max(1, n);
    return { x: around.x + around.r * Math.cos(a), z: around.z + around.r * Math.sin(a) };
  });
  return [...ring, to];
}

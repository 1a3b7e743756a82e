import { hook } from '../../../engine/core/hook';
import type { Pos } from '../../../engine/core/points';
import { frontPt, HOUSE, WELL } from '../../../engine/world/landmarks';
import { moveHouse, moveWell, well } from '../../../engine/world/moving';
import { type Obstacle, obstacles } from '../../../engine/world/solid';
import { type Spot, spotOf, spots, type UsePoint } from '../../../engine/world/spots';
import { getTile, tileIJ } from '../../../farm/beds';
import { findBuilding } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { gap, navSegClear, navSolidsNear } from '../../../farm/nav/solids';
import { inside, player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';

/** Radius of a use point, in metres. */
const USO_R = 0.8;
/** Minimum distance between a use point and solid things, in metres. */
const MIN_CLEARANCE = 0.3;
/** Distance in metres along each axis within which use points adapt to what is built and tilled around them. */
const UPDATE_DISTANCE = 18;

/** The thing that a spot belongs to. */
interface UseBase {
  /** the spot's kind: the part of its id before the colon */
  k: string;
  x: number;
  z: number;
  /** rotation in quarter turns */
  rot: number;
  /** distance from its centre to its edge, in metres */
  half: number;
  /** its own colliders, which don't block its use point */
  own: readonly Obstacle[];
  /** position of its trough */
  feeder?: Pos | undefined;
  /** on a sale sign: direction away from the fence */
  out?: readonly [dx: number, dz: number];
}

/**
 * Returns the thing that a spot belongs to; null if the spot never has a use point, undefined if the thing doesn't
 * exist yet.
 */
export const usoBase = hook((spot: Spot): UseBase | null | undefined => {
  const [k = '', ref] = spot.id.split(':');
  if (k === 'terreno') {
    const { x, z, out } = spot;
    return out ? { k, x, z, rot: 0, half: 0.3, own: [], out } : null;
  }
  if (k === 'casa') return { k, ...HOUSE, half: BUILDS.casa.d / 2 + 0.15, own: [] };
  const half = spotKind(spot.id).kind?.half;
  if (half === undefined) return null;
  if (k === 'poco') {
    const stands = obstacles.includes(well.obs);
    return { k, ...WELL, half: stands ? well.obs.r : half, own: stands ? [well.obs] : [] };
  }
  const b = findBuilding(Number(ref));
  if (!b || (k === 'cocho' && !b.feeder)) return undefined;
  return { k, x: b.x, z: b.z, rot: b.rot, half, own: b.obs, feeder: b.feeder };
});

interface Candidate extends Pos {
  /** the straight line from the thing to this point must be clear */
  straight?: boolean;
}

/** Returns the possible places of a use point, the best first. */
function usoCands({ k, x, z, rot, half, feeder, out }: UseBase): Candidate[] {
  const side = (turn: number, d: number, from: Pos = { x, z }) =>
    frontPt(from.x, from.z, rot + turn, d);
  // in front of the pen's fence, beside it, or inside the pen
  if (k === 'cocho' && feeder)
    return [side(0, 1.55, feeder), side(3, 1.55, feeder), side(2, 1.2, feeder)];
  const d = half + USO_R;
  if (k === 'casa') return [side(0, d)];
  if (out) return [{ x: x + d * out[0], z: z + d * out[1] }];
  return [0, 1, 3, 2].map((turn) => ({ ...side(turn, d), straight: true }));
}

/** True if there is room for a person to stand. */
function usoLivre({ x, z, own }: UseBase, at: Candidate): boolean {
  const around = navSolidsNear((x + at.x) / 2, (z + at.z) / 2, 3);
  if (around.some((o) => gap(at.x, at.z, o) < MIN_CLEARANCE)) return false;
  return (
    !at.straight ||
    navSegClear(
      x,
      z,
      at.x,
      at.z,
      around.filter((o) => !own.includes(o)),
    )
  );
}

/** True if the ground there is tilled. */
export function usoArado({ x, z }: Pos): boolean {
  const { i, j } = tileIJ(x, z);
  return getTile(i, j)?.soil ?? false;
}

/** Places a spot's use point on the first side where a person can stand and nothing is tilled. */
function usoPoe(spot: Spot, base: UseBase): void {
  const all = usoCands(base);
  const free = (at: Candidate) => usoLivre(base, at); // expensive, so not called for every side
  const best = all.find((at) => !usoArado(at) && free(at)) ?? all.find(free) ?? all[0];
  if (!best) return;
  const { x, z } = best;
  const { x: fx, z: fz } = base.feeder && base.k === 'cocho' ? base.feeder : base;
  const point: UsePoint = { id: spot.id, uso: true, x, z, r: USO_R, fx, fz };
  spot.u = Object.assign(spot.u ?? {}, point); // changed in place: other modules keep a reference to it
}

/** Places a spot's use point, or marks the spot as never having one. */
function placeUsePoint(spot: Spot) {
  const base = usoBase(spot);
  if (base) usoPoe(spot, base);
  else if (base === null) spot.u = null;
}

/** Index of the spot that was updated last, and number of updates that are due. */
const updates = { next: 0, due: 0 };

/** Updates the use points near the player: each once a second, a few every frame. */
function updateNearPoints(dt: number) {
  const { x, z } = player.pos;
  updates.due = Math.min(spots.length, updates.due + spots.length * dt);
  for (; updates.due >= 1; updates.due--) {
    updates.next = (updates.next + 1) % spots.length;
    const spot = spots[updates.next];
    if (spot?.u && Math.abs(spot.x - x) < UPDATE_DISTANCE && Math.abs(spot.z - z) < UPDATE_DISTANCE)
      placeUsePoint(spot);
  }
}

/** Places the use points of new spots at once, and updates those near the player. Runs every frame. */
export function usoFrame(dt: number): void {
  if (inside.indoors) return;
  for (const spot of spots) if (spot.u === undefined) placeUsePoint(spot);
  updateNearPoints(dt);
}

// the use points of house and well move with them
for (const [move, id] of [
  [moveHouse, 'casa'],
  [moveWell, 'poco'],
] as const) {
  move.after(() => {
    const spot = spotOf(id);
    if (spot) placeUsePoint(spot);
  });
}

import type { Pos } from '../../engine/core/points';
import { containsPoint, distanceToRect, type Rect } from '../../engine/world/land';
import { removeBuilding } from '../../farm/building/building';
import { l2w, rectL2W, worldToLocal } from '../../farm/building/geometry';
import { canPenFencesBreak, penAdd } from '../../farm/building/pen';
import { beingMoved } from '../../farm/building/placement-rules';
import type { Building } from '../../farm/buildings';
import { BUILDS, footprint } from '../../farm/catalogue';
import { penBlocks, penNav } from '../../farm/haunts/behaviour';
import type { Slime } from '../../farm/haunts/haunt';
import { DETOURS_BEFORE_PATH_SEARCH } from '../../farm/haunts/obstacle-path';
import { addPenPiece, removePenPieces } from './fence';
import { linkPenModel } from './pen-look';
import { boxAround, type FencePiece, newFencePiece } from './piece';

declare module '../../farm/haunts/haunt' {
  interface Slime {
    /** seconds for which a pen's fence has been blocking this haunt */
    blockedByPenTime?: number;
  }
}

/** Kinds of haunts (night creatures) that attack a pen's fence at once instead of looking for its entrance. */
export const PEN_SMASH = new Set(['grande', 'rainha']);
/** Seconds for which a pen's fence must block a haunt of any other kind before that haunt attacks the fence. */
const PEN_ATTACK_DELAY = 2.5;

/** An animal pen with its fence and the area inside, in world coordinates. */
interface FencedPen {
  pen: Building;
  pieces: FencePiece[];
  innerArea: Rect;
}
const fencedPens = new Map<Building, FencedPen>();

canPenFencesBreak.answer(() => true);

penAdd.answer((building, { pens = [] }) => {
  const pieces = pens.map((model, i) => {
    const { x0, z0, x1, z1, outwardX, outwardZ } = model;
    const start = l2w(building, x0, z0);
    const end = l2w(building, x1, z1);
    const outward = l2w({ ...building, x: 0, z: 0 }, outwardX, outwardZ);
    const collider = rectL2W(building, boxAround(x0, z0, x1, z1, 0.08), { isPenFence: true });
    const outwardDirection = [Math.round(outward.x), Math.round(outward.z)] as const;
    const piece = newFencePiece(
      'pen',
      `${building.id}.${i}`,
      [start.x, start.z, end.x, end.z],
      outwardDirection,
      collider,
    );
    linkPenModel(piece, model, i);
    building.obs.push(collider);
    addPenPiece(piece);
    return piece;
  });
  fencedPens.set(building, {
    pen: building,
    pieces,
    innerArea: footprint(building.type, building.x, building.z, building.quarterTurns),
  });
  return true;
});

removeBuilding.after((_, building) => {
  const fencedPen = fencedPens.get(building);
  if (fencedPen) removePenPieces(new Set(fencedPen.pieces));
  fencedPens.delete(building);
});

/** True if the player is moving the pen to which the piece belongs. The piece doesn't block anybody then. */
export const isPenBeingMoved = (piece: FencePiece): boolean =>
  beingMoved.building !== null &&
  fencedPens.get(beingMoved.building)?.pieces.includes(piece) === true;

/** Margin around a pen in metres, within which a haunt already counts as inside. */
const INSIDE_MARGIN = 0.25;
const isInside = ({ innerArea }: FencedPen, pos: Pos) =>
  containsPoint(innerArea, pos, INSIDE_MARGIN);

/**
 * Returns the pen whose fence separates two points, or null. If each point is in a pen of its own, returns the one
 * around `start`. Ignores pens whose fence has a broken piece, because haunts can pass there.
 */
function findPenBetween(start: Pos, end: Pos): FencedPen | null {
  let penAroundEnd: FencedPen | null = null;
  for (const fencedPen of fencedPens.values()) {
    const isStartInside = isInside(fencedPen, start);
    if (isStartInside === isInside(fencedPen, end) || fencedPen.pen === beingMoved.building)
      continue;
    if (fencedPen.pieces.some(({ broken: isBroken }) => isBroken)) continue;
    if (isStartInside) return fencedPen;
    penAroundEnd ??= fencedPen;
  }
  return penAroundEnd;
}
penBlocks.answer(findPenBetween);

const goal = { x: 0, z: 0 };

penNav.answer((haunt, x, z) => {
  if (!fencedPens.size || PEN_SMASH.has(haunt.kind)) return null;
  goal.x = x;
  goal.z = z;
  const fencedPen = findPenBetween(haunt.pos, goal);
  if (!fencedPen) return null;
  const { pen } = fencedPen;
  const { depth = 4 } = BUILDS[pen.type] ?? {};
  const localPos = worldToLocal(pen, haunt.pos.x, haunt.pos.z);
  const side = isInside(fencedPen, haunt.pos) ? -1 : 1;
  if (side < 0 && worldToLocal(pen, x, z).z < depth / 2) {
    // The haunt is in the pen, and its goal is beside or behind the pen. Leaving through the entrance isn't enough: the
    // haunt would turn towards the goal and walk back into the pen. This number of detours makes it search for a path
    // around the pen.
    haunt.detour.count = Math.max(DETOURS_BEFORE_PATH_SEARCH, haunt.detour.count);
    return null;
  }
  const distancePastEntrance = localPos.z - depth / 2;
  // near the entrance the haunt goes through it to the other side; otherwise it first walks to a point in front of it
  const isAtEntrance = Math.abs(localPos.x) < 0.8 && Math.abs(distancePastEntrance) < 2.2;
  return l2w(pen, 0, depth / 2 + (isAtEntrance ? -2.4 : 1.8) * side);
});

/**
 * Returns the piece of a pen's fence that the haunt attacks because it blocks the way to `target`, or null. Haunts of
 * the kinds in `PEN_SMASH` attack at once. All others attack when the fence has blocked them for `PEN_ATTACK_DELAY`;
 * this time doesn't run while a haunt follows a path out of a pen.
 */
export function penBiteTarget(haunt: Slime, dt: number, target: Pos): FencePiece | null {
  const fencedPen = findPenBetween(haunt.pos, target);
  let nearestPiece: FencePiece | null = null;
  let nearestDistance = 0.5 * haunt.def.scale + 0.3;
  for (const piece of fencedPen?.pieces ?? []) {
    const distance = distanceToRect(haunt.pos, piece.obs);
    if (distance >= nearestDistance) continue;
    nearestDistance = distance;
    nearestPiece = piece;
  }
  if (PEN_SMASH.has(haunt.kind)) return nearestPiece;
  const hasWayOut =
    fencedPen && haunt.navigation?.plannedPath?.points && isInside(fencedPen, haunt.pos);
  haunt.blockedByPenTime = nearestPiece && !hasWayOut ? (haunt.blockedByPenTime ?? 0) + dt : 0;
  return haunt.blockedByPenTime > PEN_ATTACK_DELAY ? nearestPiece : null;
}

import { hook } from '../../../engine/core/hook';
import type { Pos } from '../../../engine/core/points';
import { frontPt, HOUSE, WELL } from '../../../engine/world/landmarks';
import { moveHouse, moveWell, well } from '../../../engine/world/moving';
import { type Obstacle, obstacles } from '../../../engine/world/solid';
import { type Spot, spotOf, spots, type UsePoint } from '../../../engine/world/spots';
import { getTile, tileIJ } from '../../../farm/beds';
import { buildingOf } from '../../../farm/buildings';
import { BUILDS } from '../../../farm/catalogue';
import { gap, navSegClear, navSolidsNear } from '../../../farm/nav/solids';
import { inside, player } from '../../../farm/player';
import { spotKind } from '../../../farm/use';

/** Radius of a point, in metres. */
const USO_R = 0.8;
/** How far a body stays off what is solid, in metres. */
const BODY = 0.3;
/** Points nearer than this, in metres each way, follow what is built and tilled around them. */
const NEAR = 18;

/** The thing that a spot belongs to. */
interface UseBase {
  /** the spot's kind: the part of its id before the colon */
  k: string;
  x: number;
  z: number;
  /** quarter turns */
  rot: number;
  /** half its width, in metres */
  half: number;
  /** its own body, which never stands in its own way */
  own: readonly Obstacle[];
  /** where its trough stands */
  feeder?: Pos | undefined;
  /** of a sale sign: away from the fence */
  out?: readonly [dx: number, dz: number];
}

/** What a spot belongs to; null: it never has a point; nothing: not to be found yet. */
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
  const b = buildingOf(Number(ref));
  if (!b || (k === 'cocho' && !b.feeder)) return undefined;
  return { k, x: b.x, z: b.z, rot: b.rot, half, own: b.obs, feeder: b.feeder };
});

interface Candidate extends Pos {
  /** the way from the thing to it must be clear */
  straight?: boolean;
}

/** Where its point could lie, the best first. */
function usoCands({ k, x, z, rot, half, feeder, out }: UseBase): Candidate[] {
  const side = (turn: number, d: number, from: Pos = { x, z }) =>
    frontPt(from.x, from.z, rot + turn, d);
  // over the pen's front fence, beside it, or from within
  if (k === 'cocho' && feeder)
    return [side(0, 1.55, feeder), side(3, 1.55, feeder), side(2, 1.2, feeder)];
  const d = half + USO_R;
  if (k === 'casa') return [side(0, d)];
  if (out) return [{ x: x + d * out[0], z: z + d * out[1] }];
  return [0, 1, 3, 2].map((turn) => ({ ...side(turn, d), straight: true }));
}

/** A person can stand there. */
function usoLivre({ x, z, own }: UseBase, at: Candidate): boolean {
  const around = navSolidsNear((x + at.x) / 2, (z + at.z) / 2, 3);
  if (around.some((o) => gap(at.x, at.z, o) < BODY)) return false;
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

export function usoArado({ x, z }: Pos): boolean {
  const { i, j } = tileIJ(x, z);
  return getTile(i, j)?.soil ?? false;
}

/** Puts a spot's point on the first side where one can stand and nothing grows. */
function usoPoe(spot: Spot, base: UseBase): void {
  const all = usoCands(base);
  const free = (at: Candidate) => usoLivre(base, at); // dear: mostly the first side will do
  const best = all.find((at) => !usoArado(at) && free(at)) ?? all.find(free) ?? all[0];
  if (!best) return;
  const { x, z } = best;
  const { x: fx, z: fz } = base.feeder && base.k === 'cocho' ? base.feeder : base;
  const point: UsePoint = { id: spot.id, uso: true, x, z, r: USO_R, fx, fz };
  spot.u = Object.assign(spot.u ?? {}, point); // whoever holds it sees it move
}

function settle(spot: Spot) {
  const base = usoBase(spot);
  if (base) usoPoe(spot, base);
  else if (base === null) spot.u = null;
}

/** Whose turn it is to be looked at, and how many are due. */
const turn = { next: 0, due: 0 };

/** Points near the farmer follow what changes around them: each once a second, a few in every frame. */
function follow(dt: number) {
  const { x, z } = player.pos;
  turn.due = Math.min(spots.length, turn.due + spots.length * dt);
  for (; turn.due >= 1; turn.due--) {
    turn.next = (turn.next + 1) % spots.length;
    const spot = spots[turn.next];
    if (spot?.u && Math.abs(spot.x - x) < NEAR && Math.abs(spot.z - z) < NEAR) settle(spot);
  }
}

/** Gives new spots their points at once, and lets those near the farmer follow the farm. */
export function usoFrame(dt: number): void {
  if (inside.indoors) return;
  for (const spot of spots) if (spot.u === undefined) settle(spot);
  follow(dt);
}

// what is moved by hand takes its point along
for (const [move, id] of [
  [moveHouse, 'casa'],
  [moveWell, 'poco'],
] as const) {
  move.after(() => {
    const spot = spotOf(id);
    if (spot) settle(spot);
  });
}

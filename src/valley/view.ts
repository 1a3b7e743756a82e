import type { Vector3 } from 'three';
import { clamp, lerp, smoothstep } from '../engine/core/maths';
import type { Pos } from '../engine/core/points';
import { player } from '../farm/player';
import { AREA, originOf } from '../places/inner/areas';
import { wideView } from '../places/scenery/view';
import { VALE_CASAS, VALE_T, valeE } from './shape';
import type { ValleyTree } from './trees';

/** How deep the camera stands in the open, 0 to 1; deepest where one steps out of the tunnel. */
const OPEN = 0.72;
/** Metres behind the farmer that it needs for that. */
const ROOM = 11;

/** Low over the meadows, so that ridge and waterfall stand in the picture; steep below the wall. */
export function valeView(
  trees: readonly ValleyTree[],
  at: Vector3,
  look: Vector3,
  k: number,
): void {
  const o = originOf(AREA.vale);
  const x = player.pos.x - o.x;
  const z = player.pos.z - o.z;
  const free = 1 - 0.85 * between(trees, x, z);
  const room = smoothstep(clamp((1 - valeE(x, z + ROOM)) / 0.16, 0, 1));
  const aside = Math.abs(x - VALE_T.x);
  // at the tunnel it stands in the cleft through which one came
  const gate = clamp((7 - aside) / 4, 0, 1) * smoothstep(clamp((z - 22) / 8, 0, 1));
  const deep = clamp((VALE_T.z0 + 3 - z) / 4, 0, 1);
  wideView(at, look, k, lerp(OPEN * room * free, deep, gate));
  turnAbout(at, player.pos, TOWARDS * gate * deep);
  turnAbout(look, player.pos, TOWARDS * gate * deep);
}

/** The northern feet of the hills on both sides of the tunnel. */
const HILLS: readonly Pos[] = [-9.5, 9.5].map((aside) => ({ x: VALE_T.x + aside, z: 40 }));

/** How much stands between the camera and the farmer, 0 to 1; it grows and fades as he walks. */
function between(trees: readonly ValleyTree[], x: number, z: number): number {
  let much = 0;
  const count = (o: Pos, wide: number) => {
    const aside = Math.abs(o.x - x);
    const before = o.z - z;
    if (aside > wide || before < 0 || before > 12) return;
    much += smoothstep(1 - aside / wide) * Math.min(1, before / 2.5, (12 - before) / 4);
  };
  for (const tree of trees) if (tree.st === 'arvore') count(tree, 3.6);
  for (const house of VALE_CASAS) count(house, 6);
  for (const hill of HILLS) count(hill, 9);
  return Math.min(1, much);
}

/** At the gate the picture turns a little to the right, where the waterfall is. */
const TOWARDS = 0.24;

function turnAbout(point: Vector3, { x, z }: Pos, by: number): void {
  const dx = point.x - x;
  const dz = point.z - z;
  const c = Math.cos(by);
  const s = Math.sin(by);
  point.x = x + c * dx - s * dz;
  point.z = z + s * dx + c * dz;
}

import * as v from 'valibot';
import { hook } from '../core/hook';
import { lenientList } from '../core/outside';
import { section } from '../core/section';
import { gBox } from '../core/shapes';
import { type Gate, gates } from './gates';
import { dropInst, finishInst, type Instances, makeInst, setInst } from './instances';
import { cellBeside, cellRect, owned, SALE, SIDES } from './land';
import { buildSigns } from './sale-signs';
import { fenceObs } from './solid';

/** A straight section of fence from a to b, and the direction that leads out of the farm. */
export interface FencePart {
  ax: number;
  az: number;
  bx: number;
  bz: number;
  nx: number;
  nz: number;
}

/** Half the width of a gate's opening, in metres. */
const HALF_OPENING = 1.3;

/** Builds a fence that can be damaged. Until another module answers, it returns false, and a plain fence is built. */
export const fenceBuild = hook((_parts: FencePart[], _openings: Gate[]): boolean => false);

/** Builds the fence around all land that the farm owns, with a gate in the middle of each outer side. */
export function buildFence(): void {
  removePlainFence();
  fenceObs.length = 0;
  gates.length = 0;
  const parts: FencePart[] = [];
  for (const key of owned) {
    const { x0, x1, z0, z1 } = cellRect(key);
    for (const side of SIDES) {
      if (owned.has(cellBeside(key, side))) continue;
      const [nx, nz] = side;
      const x = ((1 + nx) * x1 + (1 - nx) * x0) / 2;
      const z = ((1 + nz) * z1 + (1 - nz) * z0) / 2;
      const gap = nx ? { x: 0, z: HALF_OPENING } : { x: HALF_OPENING, z: 0 };
      const ends = nx ? { ax: x, az: z0, bx: x, bz: z1 } : { ax: x0, az: z, bx: x1, bz: z };
      parts.push({ ...ends, bx: x - gap.x, bz: z - gap.z, nx, nz });
      parts.push({ ...ends, ax: x + gap.x, az: z + gap.z, nx, nz });
      gates.push({ x, z, nx, nz });
    }
  }
  if (!fenceBuild(parts, gates)) buildPlainFence(parts);
  buildSigns();
}

let plainMeshes: Instances[] = [];

function removePlainFence() {
  plainMeshes.forEach(dropInst);
  plainMeshes = [];
}

/** Builds posts and two rails, with their colliders. */
function buildPlainFence(parts: FencePart[]) {
  const spans = parts.map(({ ax, az, bx, bz }) => {
    const long = Math.hypot(bx - ax, bz - az);
    return { long, n: Math.max(1, Math.ceil(long / 1.5)) };
  });
  const all = spans.reduce((sum, { n }) => sum + n, 0);
  const posts = makeInst(gBox(0.18, 1.05, 0.18), 0x7a4a26, all + parts.length, true);
  const rails = makeInst(gBox(1, 0.1, 0.08), 0xa06a3c, all * 2, true);
  let post = 0;
  let rail = 0;
  parts.forEach(({ ax, az, bx, bz }, i) => {
    const { long, n } = spans[i] as { long: number; n: number };
    const turn = -Math.atan2(bz - az, bx - ax);
    const at = (k: number) => [ax + ((bx - ax) * k) / n, az + ((bz - az) * k) / n] as const;
    for (let k = 0; k <= n; k++) {
      const [x, z] = at(k);
      setInst(posts, post++, x, 0.52, z, 1, 1, 1);
      if (k === n) break;
      const [mx, mz] = at(k + 0.5);
      for (const y of [0.45, 0.82]) setInst(rails, rail++, mx, y, mz, long / n, 1, 1, turn);
    }
    fenceObs.push({
      rect: true,
      x0: Math.min(ax, bx) - 0.12,
      x1: Math.max(ax, bx) + 0.12,
      z0: Math.min(az, bz) - 0.12,
      z1: Math.max(az, bz) + 0.12,
    });
  });
  plainMeshes = [posts, rails];
  plainMeshes.forEach(finishInst);
}

/** Saves which land the farm owns. Loading it also builds the fence. */
export const ownedSection = section({
  read: lenientList(v.picklist(['0,0', ...SALE])),
  write: () => [...owned],
  load: (saved = []) => {
    owned.clear();
    for (const key of ['0,0', ...saved]) owned.add(key);
    buildFence();
  },
});

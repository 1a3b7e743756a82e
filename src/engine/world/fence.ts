import * as v from 'valibot';
import { hook } from '../core/hook';
import { listSkippingInvalid } from '../core/schemas';
import { section } from '../core/section';
import { gBox } from '../core/shapes';
import { fenceObs } from './colliders';
import { type Gate, gates } from './gates';
import { dropInst, finishInst, type Instances, makeInst, setInst } from './instances';
import { cellBeside, cellRect, owned, SALE, SIDES } from './land';
import { buildSigns } from './sale-signs';

/** A straight section of fence, and the direction that leads out of the farm there. */
export interface FencePart {
  startX: number;
  startZ: number;
  endX: number;
  endZ: number;
  outwardsX: number;
  outwardsZ: number;
}

/** Half the width of a gate's opening, in metres. */
const HALF_GATE_WIDTH = 1.3;

/** Builds a fence that can be damaged, and returns true. If no module implements it, a plain fence is built. */
export const fenceBuild = hook((_parts: FencePart[], _openings: Gate[]): boolean => false);

/**
 * Builds the fence around all land that the farm owns. Each square of land gets a gate in the middle of every side that
 * borders on land outside the farm.
 */
export function buildFence(): void {
  removePlainFence();
  fenceObs.length = 0;
  gates.length = 0;
  const parts: FencePart[] = [];
  for (const key of owned) {
    const { x0, x1, z0, z1 } = cellRect(key);
    for (const side of SIDES) {
      if (owned.has(cellBeside(key, side))) continue;
      const [outwardsX, outwardsZ] = side;
      const x = ((1 + outwardsX) * x1 + (1 - outwardsX) * x0) / 2;
      const z = ((1 + outwardsZ) * z1 + (1 - outwardsZ) * z0) / 2;
      const halfGap = outwardsX ? { x: 0, z: HALF_GATE_WIDTH } : { x: HALF_GATE_WIDTH, z: 0 };
      const ends = outwardsX
        ? { startX: x, startZ: z0, endX: x, endZ: z1 }
        : { startX: x0, startZ: z, endX: x1, endZ: z };
      parts.push({ ...ends, endX: x - halfGap.x, endZ: z - halfGap.z, outwardsX, outwardsZ });
      parts.push({ ...ends, startX: x + halfGap.x, startZ: z + halfGap.z, outwardsX, outwardsZ });
      gates.push({ x, z, outwardsX, outwardsZ });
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

/** Builds a fence that can't be damaged: posts and two rails, with their colliders. */
function buildPlainFence(parts: FencePart[]) {
  const partSizes = parts.map(({ startX, startZ, endX, endZ }) => {
    const length = Math.hypot(endX - startX, endZ - startZ);
    return { length, spanCount: Math.max(1, Math.ceil(length / 1.5)) };
  });
  const totalSpanCount = partSizes.reduce((sum, { spanCount }) => sum + spanCount, 0);
  const posts = makeInst(gBox(0.18, 1.05, 0.18), 0x7a4a26, totalSpanCount + parts.length, true);
  const rails = makeInst(gBox(1, 0.1, 0.08), 0xa06a3c, totalSpanCount * 2, true);
  let postIndex = 0;
  let railIndex = 0;
  parts.forEach(({ startX, startZ, endX, endZ }, i) => {
    const { length, spanCount } = partSizes[i] as { length: number; spanCount: number };
    const yaw = -Math.atan2(endZ - startZ, endX - startX);
    const pointAt = (position: number) =>
      [
        startX + ((endX - startX) * position) / spanCount,
        startZ + ((endZ - startZ) * position) / spanCount,
      ] as const;
    for (let index = 0; index <= spanCount; index++) {
      const [x, z] = pointAt(index);
      setInst(posts, postIndex++, x, 0.52, z, 1, 1, 1);
      if (index === spanCount) break;
      const [middleX, middleZ] = pointAt(index + 0.5);
      for (const y of [0.45, 0.82])
        setInst(rails, railIndex++, middleX, y, middleZ, length / spanCount, 1, 1, yaw);
    }
    fenceObs.push({
      rect: true,
      x0: Math.min(startX, endX) - 0.12,
      x1: Math.max(startX, endX) + 0.12,
      z0: Math.min(startZ, endZ) - 0.12,
      z1: Math.max(startZ, endZ) + 0.12,
    });
  });
  plainMeshes = [posts, rails];
  plainMeshes.forEach(finishInst);
}

/** Saves which land the farm owns. Loading this section also builds the fence. */
export const ownedSection = section({
  read: listSkippingInvalid(v.picklist(['0,0', ...SALE])),
  write: () => [...owned],
  load: (saved = []) => {
    owned.clear();
    for (const key of ['0,0', ...saved]) owned.add(key);
    buildFence();
  },
});

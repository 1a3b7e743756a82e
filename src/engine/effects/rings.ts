import { type BufferGeometry, DoubleSide, type Mesh, MeshBasicMaterial } from 'three';
import { onLeaveFarm } from '../core/later';
import { clamp, easeOut, lerp } from '../core/maths';
import { add } from '../core/meshes';
import type { Point } from '../core/points';
import { ringGeo } from '../core/shapes';
import { playerEffect } from '../core/shown';
import { sceneAt } from './scenes';

interface Ring {
  kind: 'ring';
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** age and duration in seconds */
  t: number;
  dur: number;
  /** radii in metres */
  from: number;
  to: number;
  /** initial opacity */
  op: number;
}

export const fx: Ring[] = [];
const MAX_RINGS = 60;
/** Minimum and maximum duration in seconds. */
const MIN_DURATION = 0.05;
const MAX_DURATION = 5;

/** Shows a ring that spreads over the ground and fades. */
export const ringFx = playerEffect(
  'ring',
  (pos: Point, color: number, from: number, to: number, dur: number, opacity?: number): void => {
    if (fx.length >= MAX_RINGS) return;
    const op = opacity || 0.8;
    const mat = new MeshBasicMaterial({
      color,
      transparent: true,
      opacity: op,
      side: DoubleSide,
      depthWrite: false,
    });
    const mesh = add(sceneAt(pos.x), ringGeo(), mat, pos.x, 0.16, pos.z, false);
    mesh.scale.setScalar(from);
    fx.push({
      kind: 'ring',
      mesh,
      t: 0,
      dur: clamp(dur, MIN_DURATION, MAX_DURATION),
      from,
      to,
      op,
    });
  },
);

export function updateFx(dt: number): void {
  for (let i = fx.length - 1; i >= 0; i--) {
    const ring = fx[i] as Ring;
    ring.t += dt;
    const p = Math.min(1, ring.t / ring.dur);
    ring.mesh.scale.setScalar(lerp(ring.from, ring.to, easeOut(p)));
    ring.mesh.material.opacity = ring.op * (1 - p);
    if (p < 1) continue;
    drop(ring);
    fx.splice(i, 1);
  }
}

function drop({ mesh }: Ring) {
  mesh.removeFromParent();
  mesh.material.dispose();
}

onLeaveFarm(() => fx.splice(0).forEach(drop));

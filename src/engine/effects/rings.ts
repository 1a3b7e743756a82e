import { type BufferGeometry, DoubleSide, type Mesh, MeshBasicMaterial } from 'three';
import { clamp, easeOut, lerp } from '../core/maths';
import { add } from '../core/meshes';
import { effectForActingPlayer } from '../core/player-effects';
import type { Point3D } from '../core/points';
import { ringGeo } from '../core/shapes';
import { onLeaveFarm } from '../core/timers';
import { sceneAt } from './scenes';

interface Ring {
  kind: 'ring';
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** seconds since the ring appeared */
  age: number;
  /** seconds from its appearance until it disappears */
  duration: number;
  /** radius in metres when the ring appears */
  startRadius: number;
  /** radius in metres when the ring disappears */
  endRadius: number;
  initialOpacity: number;
}

/** All rings that are being shown. */
export const fx: Ring[] = [];
const MAX_RINGS = 60;
/** Minimum time in seconds for which a ring is shown. */
const MIN_DURATION = 0.05;
/** Maximum time in seconds for which a ring is shown. */
const MAX_DURATION = 5;

/** Shows a ring that spreads over the ground and fades. */
export const ringFx = effectForActingPlayer(
  'ring',
  (
    pos: Point3D,
    color: number,
    startRadius: number,
    endRadius: number,
    wantedDuration: number,
    opacity?: number,
  ): void => {
    if (fx.length >= MAX_RINGS) return;
    const initialOpacity = opacity || 0.8;
    const material = new MeshBasicMaterial({
      color,
      transparent: true,
      opacity: initialOpacity,
      side: DoubleSide,
      depthWrite: false,
    });
    const mesh = add(sceneAt(pos.x), ringGeo(), material, pos.x, 0.16, pos.z, false);
    mesh.scale.setScalar(startRadius);
    fx.push({
      kind: 'ring',
      mesh,
      age: 0,
      duration: clamp(wantedDuration, MIN_DURATION, MAX_DURATION),
      startRadius,
      endRadius,
      initialOpacity,
    });
  },
);

export function updateFx(dt: number): void {
  for (let i = fx.length - 1; i >= 0; i--) {
    const ring = fx[i] as Ring;
    ring.age += dt;
    const progress = Math.min(1, ring.age / ring.duration);
    ring.mesh.scale.setScalar(lerp(ring.startRadius, ring.endRadius, easeOut(progress)));
    ring.mesh.material.opacity = ring.initialOpacity * (1 - progress);
    if (progress < 1) continue;
    removeRing(ring);
    fx.splice(i, 1);
  }
}

function removeRing({ mesh }: Ring) {
  mesh.removeFromParent();
  mesh.material.dispose();
}

onLeaveFarm(() => fx.splice(0).forEach(removeRing));

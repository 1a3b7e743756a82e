import { BufferGeometry, type Mesh } from 'three';
import { game } from '../core/game';
import { GEO } from '../core/shapes';
import { FRAME_STEPS } from '../core/steps';
import { scenes } from '../effects/scenes';

// Frees memory of the graphics card. Every geometry that was drawn once stays there until it is disposed of. As crops,
// animals and whole farms come and go, their geometries would fill the memory, and the game would get slower and
// slower. So a sweep regularly looks for geometries that no scene uses any more.

/** Geometries on the graphics card, and the number of sweeps in a row that have found them in no scene. */
const uploadedGeometries = new Map<BufferGeometry, number>();

const forgetGeometry = ({ target }: { target: BufferGeometry }) =>
  void uploadedGeometries.delete(target);

// the renderer begins to listen for a geometry's `dispose` event exactly when it uploads the geometry
const { addEventListener } = BufferGeometry.prototype;
BufferGeometry.prototype.addEventListener = function (type, listener) {
  if (type === 'dispose') {
    uploadedGeometries.set(this, 0);
    addEventListener.call(this, type, forgetGeometry);
  }
  addEventListener.call(this, type, listener as never);
};

/**
 * Number of sweeps in a row that must find a geometry unused before it is freed. One isn't enough, because some models
 * leave their scene only for a moment.
 */
const SWEEPS_UNTIL_FREED = 2;

/**
 * Frees the geometries that no scene uses any more, and returns their number. If one is used again, it is uploaded
 * again.
 */
export function freeUnusedGeometries(): number {
  const usedGeometries = new Set<unknown>();
  for (const scene of scenes) scene.traverse((node) => usedGeometries.add((node as Mesh).geometry));
  const sharedGeometries = new Set(GEO.values());
  let freedCount = 0;
  for (const [geometry, unusedSweeps] of uploadedGeometries) {
    if (sharedGeometries.has(geometry)) uploadedGeometries.delete(geometry);
    else if (usedGeometries.has(geometry)) uploadedGeometries.set(geometry, 0);
    else if (unusedSweeps + 1 < SWEEPS_UNTIL_FREED)
      uploadedGeometries.set(geometry, unusedSweeps + 1);
    else {
      geometry.dispose();
      freedCount++;
    }
  }
  return freedCount;
}

/** Milliseconds between two sweeps. */
const SWEEP_INTERVAL = 20_000;
const nextSweep = { time: SWEEP_INTERVAL };

FRAME_STEPS.limpeza = () => {
  const now = performance.now();
  if (now < nextSweep.time || game.state === 'menu' || document.hidden) return;
  nextSweep.time = now + SWEEP_INTERVAL;
  freeUnusedGeometries();
};

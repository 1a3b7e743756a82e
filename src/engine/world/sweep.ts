import { BufferGeometry, type Mesh } from 'three';
import { game } from '../core/game';
import { GEO } from '../core/shapes';
import { STEPS } from '../core/steps';
import { scenes } from '../effects/scenes';

// Frees memory of the graphics card. Every geometry that was ever drawn stays there until it is disposed of, and there
// are always new ones: crops are harvested, haunts vanish, a friend's farm replaces the player's. The game would get
// slower the longer it is played.

/** Geometries on the graphics card, and how many sweeps in a row have found them in no scene. */
const uploaded = new Map<BufferGeometry, number>();

const forget = ({ target }: { target: BufferGeometry }) => void uploaded.delete(target);

// the renderer begins to listen for a geometry's `dispose` event exactly when it uploads the geometry
const { addEventListener } = BufferGeometry.prototype;
BufferGeometry.prototype.addEventListener = function (type, listener) {
  if (type === 'dispose') {
    uploaded.set(this, 0);
    addEventListener.call(this, type, forget);
  }
  addEventListener.call(this, type, listener as never);
};

/** Sweeps in a row that must find a geometry unused before it is freed: some are only removed for a moment. */
const SWEEPS_UNTIL_FREED = 2;

/** Frees all geometries that no scene uses any more, and returns their number. They can still be used again. */
export function freeUnusedGeometries(): number {
  const held = new Set<unknown>();
  for (const scene of scenes) scene.traverse((node) => held.add((node as Mesh).geometry));
  const shared = new Set(GEO.values());
  let freed = 0;
  for (const [shape, missed] of uploaded) {
    if (shared.has(shape)) uploaded.delete(shape);
    else if (held.has(shape)) uploaded.set(shape, 0);
    else if (missed + 1 < SWEEPS_UNTIL_FREED) uploaded.set(shape, missed + 1);
    else {
      shape.dispose();
      freed++;
    }
  }
  return freed;
}

/** Milliseconds between two sweeps. */
const SWEEP_INTERVAL = 20_000;
const nextSweep = { at: SWEEP_INTERVAL };

STEPS.limpeza = () => {
  const now = performance.now();
  if (now < nextSweep.at || game.state === 'menu' || document.hidden) return;
  nextSweep.at = now + SWEEP_INTERVAL;
  freeUnusedGeometries();
};

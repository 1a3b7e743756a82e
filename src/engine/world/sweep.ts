import { BufferGeometry, type Mesh } from 'three';
import { game } from '../core/game';
import { GEO } from '../core/shapes';
import { STEPS } from '../core/steps';
import { scenes } from '../effects/scenes';

// Crops are picked, haunts vanish, a friend's farm takes the place of one's own: the device would keep
// every shape that it ever drew, and the game would grow slower for as long as it is played.

/** Shapes that a device holds, and how many looks in a row found them in no scene. */
const uploaded = new Map<BufferGeometry, number>();

const forget = ({ target }: { target: BufferGeometry }) => void uploaded.delete(target);

// the renderer listens for a shape's end exactly when it hands the shape to the device
const { addEventListener } = BufferGeometry.prototype;
BufferGeometry.prototype.addEventListener = function (type, listener) {
  if (type === 'dispose') {
    uploaded.set(this, 0);
    addEventListener.call(this, type, forget);
  }
  addEventListener.call(this, type, listener as never);
};

/** Looks in a row that must miss a shape: what is only taken out and put back keeps its place. */
const MISSES = 2;

/** Frees what nobody shows any more; how many shapes that were. One that comes back is uploaded anew. */
export function sweep(): number {
  const held = new Set<unknown>();
  for (const scene of scenes) scene.traverse((node) => held.add((node as Mesh).geometry));
  const shared = new Set(GEO.values());
  let freed = 0;
  for (const [shape, missed] of uploaded) {
    if (shared.has(shape)) uploaded.delete(shape);
    else if (held.has(shape)) uploaded.set(shape, 0);
    else if (missed + 1 < MISSES) uploaded.set(shape, missed + 1);
    else {
      shape.dispose();
      freed++;
    }
  }
  return freed;
}

/** Milliseconds between two looks. */
const EVERY = 20_000;
const next = { at: EVERY };

STEPS.limpeza = () => {
  const now = performance.now();
  if (now < next.at || game.state === 'menu' || document.hidden) return;
  next.at = now + EVERY;
  sweep();
};

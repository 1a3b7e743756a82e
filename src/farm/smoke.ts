import { IcosahedronGeometry, Mesh, MeshBasicMaterial, type Scene } from 'three';
import { whenLeaving } from '../engine/core/later';
import { once } from '../engine/core/once';
import { shown } from '../engine/core/shown';
import { sceneAt } from '../engine/effects/scenes';

/** A puff of smoke, on its way up. */
interface Puff {
  mesh: Mesh;
  /** age in seconds */
  t: number;
  /** metres per second over the ground */
  vx: number;
  vz: number;
  size: number;
}

const puffs: Puff[] = [];
const MOST = 80;
/** Seconds that one lasts. */
const LIFE = 2.6;

const grey = once(
  () => new MeshBasicMaterial({ color: 0xb8b2a8, transparent: true, opacity: 0.35 }),
);
const shape = once(() => new IcosahedronGeometry(0.18));

/** A puff of smoke that rises and fades. */
export const addPuff = shown('addPuff', (x: number, y: number, z: number, size: number): void => {
  if (puffs.length >= MOST) return;
  const mesh = new Mesh(shape(), grey());
  mesh.position.set(x, y, z);
  mesh.scale.setScalar(0.01);
  const into: Scene = sceneAt(x);
  into.add(mesh);
  const drift = () => (Math.random() - 0.5) * 0.3;
  puffs.push({ mesh, t: 0, vx: drift(), vz: drift(), size });
});

/** How large it is at a share of its life: it swells, drifts, and thins out. */
function swell(k: number): number {
  if (k < 0.2) return 5 * k;
  return 1 + 1.6 * k - (k > 0.7 ? 8 * (k - 0.7) : 0);
}

export function updatePuffs(dt: number): void {
  for (let i = puffs.length - 1; i >= 0; i--) {
    const puff = puffs[i] as Puff;
    puff.t += dt;
    const k = puff.t / LIFE;
    const scale = puff.size * swell(k);
    const { position } = puff.mesh;
    position.x += puff.vx * dt;
    position.y += 0.9 * dt;
    position.z += puff.vz * dt;
    puff.mesh.scale.setScalar(Math.max(0.01, scale));
    if (k < 1 && !(k > 0.7 && scale <= 0.05)) continue;
    puff.mesh.removeFromParent();
    puffs.splice(i, 1);
  }
}

whenLeaving(() => {
  for (const { mesh } of puffs.splice(0)) mesh.removeFromParent();
});

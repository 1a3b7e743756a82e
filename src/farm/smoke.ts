import {
  IcosahedronGeometry,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  type Scene,
  Vector3,
} from 'three';
import { onLeaveFarm } from '../engine/core/later';
import { once } from '../engine/core/once';
import type { Point } from '../engine/core/points';
import { playerEffect } from '../engine/core/shown';
import { camera } from '../engine/core/stage';
import { sceneAt } from '../engine/effects/scenes';

/** A rising puff of smoke. */
interface Puff extends Point {
  /** scene in which it rises */
  into: Scene;
  /** age in seconds */
  t: number;
  /** horizontal speed, in metres per second */
  vx: number;
  vz: number;
  size: number;
  /** depth as seen from the camera, plus a constant; only for sorting */
  far: number;
}

const puffs: Puff[] = [];
/** Maximum number of puffs at the same time. */
const MAX_PUFFS = 80;
/** Lifetime of a puff, in seconds. */
const PUFF_LIFETIME = 2.6;

const puffMaterial = once(
  () => new MeshBasicMaterial({ color: 0xb8b2a8, transparent: true, opacity: 0.35 }),
);
const puffGeometry = once(() => new IcosahedronGeometry(0.18));

/** Adds a puff of smoke that rises and disappears. */
export const addPuff = playerEffect(
  'addPuff',
  (x: number, y: number, z: number, size: number): void => {
    if (puffs.length >= MAX_PUFFS) return;
    const drift = () => (Math.random() - 0.5) * 0.3;
    puffs.push({ into: sceneAt(x), x, y, z, t: 0, vx: drift(), vz: drift(), size, far: 0 });
  },
);

/** Returns a puff's scale at an age from 0 to 1: it grows, and shrinks at the end. */
function puffScale(age: number): number {
  if (age < 0.2) return 5 * age;
  return 1 + 1.6 * age - (age > 0.7 ? 8 * (age - 0.7) : 0);
}

export function updatePuffs(dt: number): void {
  for (let i = puffs.length - 1; i >= 0; i--) {
    const puff = puffs[i] as Puff;
    puff.t += dt;
    puff.x += puff.vx * dt;
    puff.y += 0.9 * dt;
    puff.z += puff.vz * dt;
    const age = puff.t / PUFF_LIFETIME;
    if (age >= 1 || (age > 0.7 && puff.size * puffScale(age) <= 0.05)) puffs.splice(i, 1);
  }
  show();
}

/** One instanced mesh for all puffs of a scene. */
const puffMeshes = new Map<Scene, InstancedMesh>();
const place = new Object3D();
const viewDirection = new Vector3();

function puffMeshOf(scene: Scene): InstancedMesh {
  let cloud = puffMeshes.get(scene);
  if (!cloud) {
    cloud = new InstancedMesh(puffGeometry(), puffMaterial(), MAX_PUFFS);
    cloud.frustumCulled = false;
    cloud.raycast = () => {};
    scene.add(cloud);
    puffMeshes.set(scene, cloud);
  }
  return cloud;
}

function show() {
  for (const cloud of puffMeshes.values()) cloud.count = 0;
  // transparent puffs must be drawn from back to front
  viewDirection.setFromMatrixColumn(camera.matrixWorld, 2).negate();
  for (const puff of puffs) puff.far = viewDirection.dot(puff);
  puffs.sort((a, b) => b.far - a.far);
  for (const { into, x, y, z, t, size } of puffs) {
    const cloud = puffMeshOf(into);
    place.position.set(x, y, z);
    place.scale.setScalar(Math.max(0.01, size * puffScale(t / PUFF_LIFETIME)));
    place.updateMatrix();
    cloud.setMatrixAt(cloud.count++, place.matrix);
  }
  for (const cloud of puffMeshes.values()) {
    cloud.visible = cloud.count > 0;
    cloud.instanceMatrix.needsUpdate = cloud.visible;
  }
}

onLeaveFarm(() => {
  puffs.length = 0;
});

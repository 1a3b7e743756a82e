import {
  IcosahedronGeometry,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  type Scene,
  Vector3,
} from 'three';
import { once } from '../engine/core/once';
import { effectForActingPlayer } from '../engine/core/player-effects';
import type { Point3D } from '../engine/core/points';
import { camera } from '../engine/core/stage';
import { onLeaveFarm } from '../engine/core/timers';
import { sceneAt } from '../engine/effects/scenes';

/** A rising puff of smoke. */
interface Puff extends Point3D {
  /** scene in which the puff rises */
  scene: Scene;
  /** age in seconds */
  age: number;
  /** velocity along x, in metres per second */
  speedX: number;
  /** velocity along z, in metres per second */
  speedZ: number;
  size: number;
  /** distance from the world's origin along the camera's view direction; puffs are sorted by it */
  depth: number;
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
export const addPuff = effectForActingPlayer(
  'addPuff',
  (x: number, y: number, z: number, size: number): void => {
    if (puffs.length >= MAX_PUFFS) return;
    const randomDrift = () => (Math.random() - 0.5) * 0.3;
    puffs.push({
      scene: sceneAt(x),
      x,
      y,
      z,
      age: 0,
      speedX: randomDrift(),
      speedZ: randomDrift(),
      size,
      depth: 0,
    });
  },
);

/**
 * Returns a puff's scale. `lifeShare` is its age as a share of its lifetime, 0 to 1. The puff grows at first, and
 * shrinks at the end.
 */
function puffScale(lifeShare: number): number {
  if (lifeShare < 0.2) return 5 * lifeShare;
  return 1 + 1.6 * lifeShare - (lifeShare > 0.7 ? 8 * (lifeShare - 0.7) : 0);
}

export function updatePuffs(dt: number): void {
  for (let i = puffs.length - 1; i >= 0; i--) {
    const puff = puffs[i] as Puff;
    puff.age += dt;
    puff.x += puff.speedX * dt;
    puff.y += 0.9 * dt;
    puff.z += puff.speedZ * dt;
    const lifeShare = puff.age / PUFF_LIFETIME;
    if (lifeShare >= 1 || (lifeShare > 0.7 && puff.size * puffScale(lifeShare) <= 0.05))
      puffs.splice(i, 1);
  }
  drawPuffs();
}

/** For each scene, the instanced mesh that draws all its puffs. */
const puffMeshes = new Map<Scene, InstancedMesh>();
/** Computes each puff's matrix. It is reused, so that frames allocate no memory. */
const puffTransform = new Object3D();
const viewDirection = new Vector3();

function puffMeshOf(scene: Scene): InstancedMesh {
  let mesh = puffMeshes.get(scene);
  if (!mesh) {
    mesh = new InstancedMesh(puffGeometry(), puffMaterial(), MAX_PUFFS);
    mesh.count = 0;
    mesh.frustumCulled = false;
    mesh.raycast = () => {};
    scene.add(mesh);
    puffMeshes.set(scene, mesh);
  }
  return mesh;
}

function drawPuffs() {
  for (const mesh of puffMeshes.values()) mesh.count = 0;
  // transparent puffs must be drawn from back to front
  viewDirection.setFromMatrixColumn(camera.matrixWorld, 2).negate();
  for (const puff of puffs) puff.depth = viewDirection.dot(puff);
  puffs.sort((a, b) => b.depth - a.depth);
  for (const { scene, x, y, z, age, size } of puffs) {
    const mesh = puffMeshOf(scene);
    puffTransform.position.set(x, y, z);
    puffTransform.scale.setScalar(Math.max(0.01, size * puffScale(age / PUFF_LIFETIME)));
    puffTransform.updateMatrix();
    mesh.setMatrixAt(mesh.count++, puffTransform.matrix);
  }
  for (const mesh of puffMeshes.values()) {
    mesh.visible = mesh.count > 0;
    mesh.instanceMatrix.needsUpdate = mesh.visible;
  }
}

onLeaveFarm(() => {
  puffs.length = 0;
});

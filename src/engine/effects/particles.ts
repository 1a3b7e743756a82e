import { Color, InstancedMesh, MeshBasicMaterial, Object3D, type Scene } from 'three';
import { once } from '../core/once';
import type { Point } from '../core/points';
import { gBox } from '../core/shapes';
import { playerEffect } from '../core/shown';
import { sceneAt } from './scenes';

interface Particle {
  into: Scene;
  color: number;
  x: number;
  y: number;
  z: number;
  /** rotation in radians */
  rx: number;
  ry: number;
  /** velocity in m/s */
  vx: number;
  vy: number;
  vz: number;
  /** age and lifetime in seconds */
  t: number;
  life: number;
  /** initial scale */
  s: number;
}

export const particles: Particle[] = [];
/** Particles that have faded, to be used again. */
const ppool: Particle[] = [];

const MAX_PARTICLES = 320;
/** Maximum lifetime that can be asked for, in seconds. */
const MAX_LIFETIME = 5;
const GRAVITY = 16;

/** Throws up to n particles from a point: `spd` and `up` in m/s sideways and upwards, `life` in seconds. */
export const burst = playerEffect(
  'burst',
  (pos: Point, color: number, n: number, spd: number, up: number, life: number, size = 1): void => {
    const r = Math.random;
    const into = sceneAt(pos.x);
    const lifetime = Math.min(MAX_LIFETIME, life) || 0;
    for (let i = 0; i < n && particles.length <= MAX_PARTICLES; i++) {
      const p = ppool.pop() ?? ({} as Particle);
      const angle = r() * Math.PI * 2;
      const speed = spd * (0.3 + 0.7 * r());
      p.into = into;
      p.color = color;
      p.x = pos.x;
      p.y = pos.y;
      p.z = pos.z;
      p.rx = r() * 3;
      p.ry = r() * 3;
      p.vx = Math.cos(angle) * speed;
      p.vz = Math.sin(angle) * speed;
      p.vy = up * (0.4 + 0.8 * r());
      p.t = 0;
      p.life = lifetime * (0.6 + 0.6 * r());
      p.s = size * (0.6 + 0.7 * r());
      particles.push(p);
    }
  },
);

export function updateParticles(dt: number): void {
  for (let i = particles.length - 1; i >= 0; i--) {
    const p = particles[i] as Particle;
    p.t += dt;
    if (p.t >= p.life) {
      ppool.push(p);
      particles.splice(i, 1);
      continue;
    }
    p.vy -= GRAVITY * dt;
    p.x += p.vx * dt;
    p.y += p.vy * dt;
    p.z += p.vz * dt;
    if (p.y < 0.06) {
      p.y = 0.06;
      p.vy *= -0.35;
      p.vx *= 0.6;
      p.vz *= 0.6;
    }
    p.rx += 6 * dt;
  }
  updateMeshes();
}

/** The instanced mesh that draws all particles of a scene. */
const particleMeshes = new Map<Scene, InstancedMesh>();
const particleMaterial = once(() => new MeshBasicMaterial());
const transform = new Object3D();
const tint = new Color();

function meshOf(scene: Scene): InstancedMesh {
  let mesh = particleMeshes.get(scene);
  if (!mesh) {
    mesh = new InstancedMesh(gBox(0.13, 0.13, 0.13), particleMaterial(), MAX_PARTICLES + 1);
    mesh.count = 0;
    mesh.frustumCulled = false;
    mesh.raycast = () => {};
    scene.add(mesh);
    particleMeshes.set(scene, mesh);
  }
  return mesh;
}

function updateMeshes(): void {
  for (const mesh of particleMeshes.values()) mesh.count = 0;
  for (const p of particles) {
    const mesh = meshOf(p.into);
    transform.position.set(p.x, p.y, p.z);
    transform.rotation.set(p.rx, p.ry, 0);
    transform.scale.setScalar(Math.max(0.001, p.s * (1 - p.t / p.life)));
    transform.updateMatrix();
    mesh.setMatrixAt(mesh.count, transform.matrix);
    mesh.setColorAt(mesh.count++, tint.setHex(p.color));
  }
  for (const mesh of particleMeshes.values()) {
    mesh.visible = mesh.count > 0;
    if (!mesh.visible) continue;
    mesh.instanceMatrix.needsUpdate = true;
    if (mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
  }
}

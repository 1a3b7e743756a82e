import { Color, InstancedMesh, MeshBasicMaterial, Object3D, type Scene } from 'three';
import { once } from '../core/once';
import { effectForActingPlayer } from '../core/player-effects';
import type { Point3D } from '../core/points';
import { gBox } from '../core/shapes';
import { sceneAt } from './scenes';

interface Particle {
  scene: Scene;
  color: number;
  x: number;
  y: number;
  z: number;
  /** rotation about the x axis, in radians */
  rotationX: number;
  /** rotation about the y axis, in radians */
  rotationY: number;
  /** velocity in m/s */
  velocityX: number;
  velocityY: number;
  velocityZ: number;
  /** seconds since the particle appeared */
  age: number;
  /** seconds from its appearance until it disappears */
  lifetime: number;
  /** scale when the particle appears; it shrinks until it disappears */
  initialScale: number;
}

export const particles: Particle[] = [];
/** Particle pool: objects of expired particles, which new particles reuse. */
const ppool: Particle[] = [];

const MAX_PARTICLES = 320;
/** Maximum lifetime that a caller can request, in seconds. */
const MAX_LIFETIME = 5;
/** Downward acceleration in m/s². */
const GRAVITY = 16;

/** Throws up to `count` particles from a point. Speeds are in m/s, the lifetime is in seconds. */
export const burst = effectForActingPlayer(
  'burst',
  (
    pos: Point3D,
    color: number,
    count: number,
    sidewaysSpeed: number,
    upwardSpeed: number,
    wantedLifetime: number,
    size = 1,
  ): void => {
    const random = Math.random;
    const particleScene = sceneAt(pos.x);
    const maxLifetime = Math.min(MAX_LIFETIME, wantedLifetime) || 0;
    for (let i = 0; i < count && particles.length <= MAX_PARTICLES; i++) {
      const particle = ppool.pop() ?? ({} as Particle);
      const angle = random() * Math.PI * 2;
      const speed = sidewaysSpeed * (0.3 + 0.7 * random());
      particle.scene = particleScene;
      particle.color = color;
      particle.x = pos.x;
      particle.y = pos.y;
      particle.z = pos.z;
      particle.rotationX = random() * 3;
      particle.rotationY = random() * 3;
      particle.velocityX = Math.cos(angle) * speed;
      particle.velocityZ = Math.sin(angle) * speed;
      particle.velocityY = upwardSpeed * (0.4 + 0.8 * random());
      particle.age = 0;
      particle.lifetime = maxLifetime * (0.6 + 0.6 * random());
      particle.initialScale = size * (0.6 + 0.7 * random());
      particles.push(particle);
    }
  },
);

export function updateParticles(dt: number): void {
  for (let i = particles.length - 1; i >= 0; i--) {
    const particle = particles[i] as Particle;
    particle.age += dt;
    if (particle.age >= particle.lifetime) {
      ppool.push(particle);
      particles.splice(i, 1);
      continue;
    }
    particle.velocityY -= GRAVITY * dt;
    particle.x += particle.velocityX * dt;
    particle.y += particle.velocityY * dt;
    particle.z += particle.velocityZ * dt;
    if (particle.y < 0.06) {
      particle.y = 0.06;
      particle.velocityY *= -0.35;
      particle.velocityX *= 0.6;
      particle.velocityZ *= 0.6;
    }
    particle.rotationX += 6 * dt;
  }
  updateParticleMeshes();
}

/** For each scene, the instanced mesh that draws all its particles. */
const particleMeshes = new Map<Scene, InstancedMesh>();
const particleMaterial = once(() => new MeshBasicMaterial());
const particleTransform = new Object3D();
const particleColour = new Color();

function particleMeshOf(scene: Scene): InstancedMesh {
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

function updateParticleMeshes(): void {
  for (const mesh of particleMeshes.values()) mesh.count = 0;
  for (const particle of particles) {
    const mesh = particleMeshOf(particle.scene);
    particleTransform.position.set(particle.x, particle.y, particle.z);
    particleTransform.rotation.set(particle.rotationX, particle.rotationY, 0);
    particleTransform.scale.setScalar(
      Math.max(0.001, particle.initialScale * (1 - particle.age / particle.lifetime)),
    );
    particleTransform.updateMatrix();
    mesh.setMatrixAt(mesh.count, particleTransform.matrix);
    mesh.setColorAt(mesh.count++, particleColour.setHex(particle.color));
  }
  for (const mesh of particleMeshes.values()) {
    mesh.visible = mesh.count > 0;
    if (!mesh.visible) continue;
    mesh.instanceMatrix.needsUpdate = true;
    if (mesh.instanceColor) mesh.instanceColor.needsUpdate = true;
  }
}

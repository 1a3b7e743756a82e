import { Color, InstancedMesh, MeshBasicMaterial, Object3D, type Scene } from 'three';
import { once } from '../core/once';
import type { Point } from '../core/points';
import { gBox } from '../core/shapes';
import { shown } from '../core/shown';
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

const MOST = 320;
/** Maximum lifetime that can be asked for, in seconds. */
const LONGEST = 5;
const GRAVITY = 16;

/** Throws up to n particles from a point: `spd` and `up` in m/s sideways and upwards, `life` in seconds. */
export const burst = shown(
  'burst',
  (pos: Point, color: number, n: number, spd: number, up: number, life: number, size = 1): void => {
    const r = Math.random;
    const into = sceneAt(pos.x);
    const lasts = Math.min(LONGEST, life) || 0;
    for (let i = 0; i < n && particles.length <= MOST; i++) {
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
      p.life = lasts * (0.6 + 0.6 * r());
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
  show();
}

/** The instanced mesh that draws all particles of a scene. */
const clouds = new Map<Scene, InstancedMesh>();
const paint = once(() => new MeshBasicMaterial());
const place = new Object3D();
const tint = new Color();

function cloudOf(scene: Scene): InstancedMesh {
  let cloud = clouds.get(scene);
  if (!cloud) {
    cloud = new InstancedMesh(gBox(0.13, 0.13, 0.13), paint(), MOST + 1);
    cloud.count = 0;
    cloud.frustumCulled = false;
    cloud.raycast = () => {};
    scene.add(cloud);
    clouds.set(scene, cloud);
  }
  return cloud;
}

function show(): void {
  for (const cloud of clouds.values()) cloud.count = 0;
  for (const p of particles) {
    const cloud = cloudOf(p.into);
    place.position.set(p.x, p.y, p.z);
    place.rotation.set(p.rx, p.ry, 0);
    place.scale.setScalar(Math.max(0.001, p.s * (1 - p.t / p.life)));
    place.updateMatrix();
    cloud.setMatrixAt(cloud.count, place.matrix);
    cloud.setColorAt(cloud.count++, tint.setHex(p.color));
  }
  for (const cloud of clouds.values()) {
    cloud.visible = cloud.count > 0;
    if (!cloud.visible) continue;
    cloud.instanceMatrix.needsUpdate = true;
    if (cloud.instanceColor) cloud.instanceColor.needsUpdate = true;
  }
}

import { type BufferGeometry, Mesh, MeshBasicMaterial } from 'three';
import { hook } from '../core/hook';
import type { Point } from '../core/points';
import { gBox } from '../core/shapes';
import { sceneAt } from './scenes';

interface Particle {
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** m/s */
  vx: number;
  vy: number;
  vz: number;
  /** age and length of life in seconds */
  t: number;
  life: number;
  /** scale at birth */
  s: number;
}

export const particles: Particle[] = [];
/** dead particles, waiting to fly again */
const ppool: Particle[] = [];
/** one for each colour that ever flew */
const mats = new Map<number, MeshBasicMaterial>();

const MOST = 320;
const GRAVITY = 16;

function matOf(color: number): MeshBasicMaterial {
  let mat = mats.get(color);
  if (!mat) {
    mat = new MeshBasicMaterial({ color });
    mats.set(color, mat);
  }
  return mat;
}

/** Up to n particles at a point: m/s over the ground and upwards, seconds, size. */
export const burst = hook(
  (pos: Point, color: number, n: number, spd: number, up: number, life: number, size = 1): void => {
    const r = Math.random;
    const into = sceneAt(pos.x);
    const mat = matOf(color);
    for (let i = 0; i < n && particles.length <= MOST; i++) {
      const p = ppool.pop() ?? {
        mesh: new Mesh(gBox(0.13, 0.13, 0.13), mat),
        ...{ vx: 0, vy: 0, vz: 0, t: 0, life: 0, s: 0 },
      };
      p.mesh.material = mat;
      p.mesh.position.set(pos.x, pos.y, pos.z);
      p.mesh.rotation.set(r() * 3, r() * 3, 0);
      const angle = r() * Math.PI * 2;
      const speed = spd * (0.3 + 0.7 * r());
      p.vx = Math.cos(angle) * speed;
      p.vz = Math.sin(angle) * speed;
      p.vy = up * (0.4 + 0.8 * r());
      p.t = 0;
      p.life = life * (0.6 + 0.6 * r());
      p.s = size * (0.6 + 0.7 * r());
      p.mesh.scale.setScalar(p.s);
      into.add(p.mesh);
      particles.push(p);
    }
  },
);

export function updateParticles(dt: number): void {
  for (let i = particles.length - 1; i >= 0; i--) {
    const p = particles[i] as Particle;
    const { position, rotation, scale } = p.mesh;
    p.t += dt;
    if (p.t >= p.life) {
      p.mesh.removeFromParent();
      ppool.push(p);
      particles.splice(i, 1);
      continue;
    }
    p.vy -= GRAVITY * dt;
    position.x += p.vx * dt;
    position.y += p.vy * dt;
    position.z += p.vz * dt;
    if (position.y < 0.06) {
      position.y = 0.06;
      p.vy *= -0.35;
      p.vx *= 0.6;
      p.vz *= 0.6;
    }
    scale.setScalar(Math.max(0.001, p.s * (1 - p.t / p.life)));
    rotation.x += 6 * dt;
  }
}

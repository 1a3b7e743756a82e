import {
  type BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Mesh,
  MeshBasicMaterial,
  RingGeometry,
} from 'three';
import { onLeaveFarm } from '../../engine/core/later';
import { add } from '../../engine/core/meshes';
import { sharedGeometry } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { player } from '../../farm/player';

/**
 * Shape of the trail behind each stroke: half its angle in radians, inner and outer radius and height in metres,
 * colour, and duration in seconds.
 */
const TRAIL_SHAPES = {
  1: { half: 0.6, from: 0.8, to: 2.1, y: 1, color: 0xffffff, life: 0.22 },
  2: { half: 0.2, from: 0.8, to: 2.7, y: 1, color: 0xffffff, life: 0.22 },
  3: { half: 0.75, from: 0.8, to: 2.4, y: 0.7, color: 0xffe9a0, life: 0.22 },
  spin: { half: Math.PI, from: 0.9, to: 2.9, y: 1, color: 0xffe9a0, life: 0.35 },
} as const;
type TrailKind = keyof typeof TRAIL_SHAPES;

interface Trail {
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** age in seconds */
  t: number;
  life: number;
  spin: boolean;
}
const trails: Trail[] = [];

const SEGMENTS = 28;

/** Returns the geometry of a trail: bright at its outer edge, and fading towards the beginning of the stroke. */
const band = (kind: TrailKind) =>
  sharedGeometry(`corte${kind}`, () => {
    const { half, from, to } = TRAIL_SHAPES[kind];
    // centred on +z, the direction in which the player looks
    const shape = new RingGeometry(from, to, SEGMENTS, 1, -Math.PI / 2 - half, 2 * half);
    const vertexColours: number[] = [];
    for (const edge of [0.05, 1]) {
      for (let k = 0; k <= SEGMENTS; k++)
        vertexColours.push(1, 1, 1, edge * (1 - (0.8 * k) / SEGMENTS));
    }
    shape.setAttribute('color', new Float32BufferAttribute(vertexColours, 4));
    return shape.rotateX(-Math.PI / 2);
  });

/** Shows the trail of a stroke at the player's place. */
export function showTrail(kind: TrailKind): void {
  const { color, y, life } = TRAIL_SHAPES[kind];
  const look = {
    color,
    opacity: 0.75,
    side: DoubleSide,
    transparent: true,
    vertexColors: true,
    depthWrite: false,
  };
  const { x, z } = player.pos;
  const mesh = add(scene, band(kind), new MeshBasicMaterial(look), x, y, z, false);
  mesh.rotation.y = player.targetYaw;
  trails.push({ mesh, t: 0, life, spin: kind === 'spin' });
}

function removeTrail({ mesh }: Trail) {
  mesh.removeFromParent();
  mesh.material.dispose();
}

export function updateTrails(dt: number): void {
  for (let i = trails.length - 1; i >= 0; i--) {
    const trail = trails[i] as Trail;
    trail.t += dt;
    const progress = trail.t / trail.life;
    if (progress >= 1) {
      removeTrail(trail);
      trails.splice(i, 1);
      continue;
    }
    const { mesh, spin } = trail;
    mesh.material.opacity = 0.75 * (1 - progress);
    mesh.scale.set(1 + 0.25 * progress, 1, 1 + 0.25 * progress);
    if (spin) mesh.rotation.y += 14 * dt;
  }
}
onLeaveFarm(() => trails.splice(0).forEach(removeTrail));

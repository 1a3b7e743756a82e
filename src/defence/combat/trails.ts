import {
  type BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Mesh,
  MeshBasicMaterial,
  RingGeometry,
} from 'three';
import { add } from '../../engine/core/meshes';
import { sharedGeometry } from '../../engine/core/shapes';
import { scene } from '../../engine/core/stage';
import { onLeaveFarm } from '../../engine/core/timers';
import { player } from '../../farm/player';

/**
 * Look of the trail that the sword leaves in the air, for each stroke of a combo and for the spin attack. Angles are in
 * radians, lengths in metres, durations in seconds.
 */
const TRAIL_STYLES = {
  1: {
    halfAngle: 0.6,
    innerRadius: 0.8,
    outerRadius: 2.1,
    height: 1,
    color: 0xffffff,
    duration: 0.22,
  },
  2: {
    halfAngle: 0.2,
    innerRadius: 0.8,
    outerRadius: 2.7,
    height: 1,
    color: 0xffffff,
    duration: 0.22,
  },
  3: {
    halfAngle: 0.75,
    innerRadius: 0.8,
    outerRadius: 2.4,
    height: 0.7,
    color: 0xffe9a0,
    duration: 0.22,
  },
  spin: {
    halfAngle: Math.PI,
    innerRadius: 0.9,
    outerRadius: 2.9,
    height: 1,
    color: 0xffe9a0,
    duration: 0.35,
  },
} as const;
type TrailKind = keyof typeof TRAIL_STYLES;

interface Trail {
  mesh: Mesh<BufferGeometry, MeshBasicMaterial>;
  /** seconds since the trail appeared */
  age: number;
  /** seconds for which the trail is shown in total */
  duration: number;
  isSpin: boolean;
}
const trails: Trail[] = [];

/** Number of segments along a trail's arc. */
const ARC_SEGMENT_COUNT = 28;

/** Returns the geometry of a trail: bright at its outer edge, and fading towards the beginning of the stroke. */
const trailGeometry = (trailKind: TrailKind) =>
  sharedGeometry(`corte${trailKind}`, () => {
    const { halfAngle, innerRadius, outerRadius } = TRAIL_STYLES[trailKind];
    // centred on +z, the direction in which the player looks
    const arcGeometry = new RingGeometry(
      innerRadius,
      outerRadius,
      ARC_SEGMENT_COUNT,
      1,
      -Math.PI / 2 - halfAngle,
      2 * halfAngle,
    );
    const vertexColours: number[] = [];
    for (const edgeOpacity of [0.05, 1]) {
      for (let segment = 0; segment <= ARC_SEGMENT_COUNT; segment++)
        vertexColours.push(1, 1, 1, edgeOpacity * (1 - (0.8 * segment) / ARC_SEGMENT_COUNT));
    }
    arcGeometry.setAttribute('color', new Float32BufferAttribute(vertexColours, 4));
    return arcGeometry.rotateX(-Math.PI / 2);
  });

/** Shows the trail of a stroke at the player's place. */
export function showTrail(trailKind: TrailKind): void {
  const { color, height, duration } = TRAIL_STYLES[trailKind];
  const materialOptions = {
    color,
    opacity: 0.75,
    side: DoubleSide,
    transparent: true,
    vertexColors: true,
    depthWrite: false,
  };
  const { x, z } = player.pos;
  const mesh = add(
    scene,
    trailGeometry(trailKind),
    new MeshBasicMaterial(materialOptions),
    x,
    height,
    z,
    false,
  );
  mesh.rotation.y = player.targetYaw;
  trails.push({ mesh, age: 0, duration, isSpin: trailKind === 'spin' });
}

/**
 * Removes a trail. Doesn't dispose of its material: nothing else uses its shaders, so the next stroke would have to
 * compile them again.
 */
const removeTrail = ({ mesh }: Trail) => void mesh.removeFromParent();

export function updateTrails(dt: number): void {
  for (let i = trails.length - 1; i >= 0; i--) {
    const trail = trails[i] as Trail;
    trail.age += dt;
    const progress = trail.age / trail.duration;
    if (progress >= 1) {
      removeTrail(trail);
      trails.splice(i, 1);
      continue;
    }
    const { mesh, isSpin } = trail;
    mesh.material.opacity = 0.75 * (1 - progress);
    mesh.scale.set(1 + 0.25 * progress, 1, 1 + 0.25 * progress);
    if (isSpin) mesh.rotation.y += 14 * dt;
  }
}
onLeaveFarm(() => trails.splice(0).forEach(removeTrail));

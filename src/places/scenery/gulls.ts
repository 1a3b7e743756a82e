import { DoubleSide, Group, type Object3D } from 'three';
import { game } from '../../engine/core/game';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { randomBetween } from '../../engine/core/random';
import { ball, gBox, gCone } from '../../engine/core/shapes';
import { camera } from '../../engine/core/stage';
import { blRig } from '../../engine/models/merge';
import { audio, tone } from '../../engine/sound/audio';

const buildGull = () =>
  blRig('gull', () => {
    const group = new Group();
    const white = stdMat(0xfdfbf4, { side: DoubleSide, emissive: 0x555555 });
    const body = add(group, ball(0.1, 10, 8), white, 0, 0, 0, false);
    body.scale.set(0.8, 0.75, 2.2);
    const beak = add(group, gCone(0.03, 0.1, 5), stdMat(0xf2a23a), 0, 0, 0.25, false);
    beak.rotation.x = Math.PI / 2;
    const addWing = (side: number) => {
      const hinge = addGroup(group);
      add(hinge, gBox(0.36, 0.015, 0.17), white, side * 0.2, 0, 0, false);
      add(hinge, gBox(0.26, 0.015, 0.11), stdMat(0x9aa4ac), side * 0.48, 0, -0.04, false);
      return hinge;
    };
    return { group, leftWing: addWing(-1), rightWing: addWing(1) };
  });

/** Adds a gull that sits with folded wings. */
export function addPerchedGull(
  areaGroup: Object3D,
  x: number,
  y: number,
  z: number,
  yaw: number,
): void {
  const bird = addGroup(areaGroup, [x, y, z], [0, yaw, 0]);
  const white = stdMat(0xfdfbf4, { emissive: 0x555555 });
  const grey = stdMat(0x9aa4ac);
  const amber = stdMat(0xf2a23a);
  add(bird, ball(0.13, 10, 8), white, 0, 0.2, 0).scale.set(0.85, 0.85, 1.6);
  add(bird, ball(0.085, 8, 6), white, 0, 0.37, 0.15);
  const beak = add(bird, gCone(0.03, 0.11, 5), amber, 0, 0.35, 0.27, false);
  beak.rotation.x = Math.PI / 2;
  for (const side of [-1, 1]) {
    const wing = add(bird, gBox(0.03, 0.13, 0.38), grey, 0.105 * side, 0.23, -0.07, false);
    wing.rotation.x = 0.12;
    add(bird, gBox(0.02, 0.12, 0.02), amber, 0.045 * side, 0.05, 0, false);
  }
}

interface GullOptions {
  count: number;
  /** ranges for the centres of the gulls' circles */
  x: readonly [number, number];
  z: readonly [number, number];
  /** range for the circles' radius, in metres */
  radius: readonly [number, number];
  /** range for the speed, in radians per second */
  speed: readonly [number, number];
  /** range for the height above the ground, in metres */
  height: readonly [number, number];
}

/** Horizontal distance in metres from the camera at which a gull begins to rise. */
const RISE_START_DISTANCE = 9;
/** Horizontal distance in metres from the camera at which a gull has risen completely. */
const RISE_END_DISTANCE = 4;
/** Height in metres above the camera at which a gull passes it. */
const CAMERA_CLEARANCE = 3;

/** Returns a gull's height. Near the camera, the gull flies above it, so that it doesn't block the view. */
function gullHeightAt(height: number, x: number, z: number): number {
  const { position } = camera;
  const distance = Math.hypot(x - position.x, z - position.z);
  const share = smoothstep(
    clamp((RISE_START_DISTANCE - distance) / (RISE_START_DISTANCE - RISE_END_DISTANCE), 0, 1),
  );
  return lerp(height, Math.max(height, position.y + CAMERA_CLEARANCE), share);
}

/** Adds gulls that circle over a place. Returns a function that moves them, to be called in every frame. */
export function addGulls(
  areaGroup: Group,
  { count, x, z, radius, speed, height }: GullOptions,
): () => void {
  const gulls = Array.from({ length: count }, () => ({
    ...buildGull(),
    centreX: randomBetween(...x),
    centreZ: randomBetween(...z),
    radius: randomBetween(...radius),
    speed: randomBetween(...speed),
    phase: randomBetween(0, 6),
    height: randomBetween(...height),
  }));
  areaGroup.add(...gulls.map(({ group }) => group));
  return () => {
    for (const {
      group,
      leftWing,
      rightWing,
      centreX,
      centreZ,
      radius,
      speed,
      phase,
      height,
    } of gulls) {
      const angle = game.time * speed + phase;
      const gullX = centreX + radius * Math.cos(angle);
      const gullZ = centreZ + 0.7 * radius * Math.sin(1.2 * angle);
      const { position: origin } = areaGroup;
      const gullY = gullHeightAt(
        height + 0.6 * Math.sin(2 * angle),
        origin.x + gullX,
        origin.z + gullZ,
      );
      group.position.set(gullX, gullY, gullZ);
      group.rotation.y = Math.atan2(-Math.sin(angle), 0.84 * Math.cos(1.2 * angle));
      leftWing.rotation.z = 0.6 * Math.sin(7 * game.time + phase);
      rightWing.rotation.z = -leftWing.rotation.z;
    }
  };
}

export function playGullCry(): void {
  const frequency = randomBetween(1500, 2000);
  tone(frequency, 0.35, 'sawtooth', 0.012, 0.6 * frequency, 0, audio.amb);
  tone(1.1 * frequency, 0.25, 'sawtooth', 0.01, 0.55 * frequency, 0.3, audio.amb);
}

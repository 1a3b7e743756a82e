import { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { damp, lerp, lerpAngle } from '../engine/core/maths';
import { type Pos, pointAbove } from '../engine/core/points';
import { burst } from '../engine/effects/particles';
import { fenceSolid, resolveObstacles } from '../engine/world/colliders';
import { clampWorld } from '../engine/world/sea';
import { updateAct } from './actions';
import { tileIJ, tileKey } from './beds';
import { buffOn } from './buffs';
import { paths } from './buildings';
import { controls } from './controls';
import { inside, isInHouse, PUSH_DAMPING, player } from './player';
import { poseFarmer } from './poses';

/** True while the player can't walk, such as in bed on a shared farm, or while working on the fence. */
export const isHeldInPlace = hook((): boolean => false);

/** Pushes a body with this radius out of haunts (night creatures) that it overlaps. */
export const pushOutOfHaunts = hook((_pos: Pos, _radius: number): void => {});

/** Returns the camera's rotation from north, in radians. The key "up" makes the player walk away from the camera. */
export const cameraYaw = hook((): number => 0);

/** Radius of the player's body for collisions with solid things, in metres. */
const BODY_RADIUS = 0.42;
/** Radius of the player's body for collisions with haunts (night creatures), in metres. */
const BODY_RADIUS_FOR_HAUNTS = 0.38;
/** Maximum distance between two collision checks, in metres. A longer step could get the player through a fence. */
const MAX_STEP = 0.3;

/** True if a point is on stone path. */
export const onPath = (x: number, z: number) => {
  if (!paths.size) return false;
  const { i, j } = tileIJ(x, z);
  return paths.has(tileKey(i, j));
};

/** Returns 1 if one of the two keys is held down, otherwise 0. */
const keyInput = (key: string, otherKey: string) =>
  controls.heldKeys.has(key) || controls.heldKeys.has(otherKey) ? 1 : 0;

/** Writes the direction in which the player should walk into `direction`, and returns it. Its length is at most 1. */
export function inputDir(direction: Vector3): Vector3 {
  direction.set(0, 0, 0);
  if (isHeldInPlace()) return direction;
  const { stick } = controls;
  direction.x =
    keyInput('d', 'arrowright') - keyInput('a', 'arrowleft') + (stick.isActive ? stick.x : 0);
  direction.z =
    keyInput('s', 'arrowdown') - keyInput('w', 'arrowup') + (stick.isActive ? stick.y : 0);
  const cameraAngle = cameraYaw();
  if (cameraAngle) direction.applyAxisAngle(UP_AXIS, cameraAngle);
  return direction.clampLength(0, 1);
}

const UP_AXIS = new Vector3(0, 1, 0);
const walkDirection = new Vector3();

/** Moves the player and advances the current action. */
export function updatePlayer(dt: number): void {
  player.invulnerableTime = Math.max(0, player.invulnerableTime - dt);
  inputDir(walkDirection);
  const isMoving = game.state === 'playing' && walkDirection.lengthSq() > 0.01;
  player.running =
    isMoving && !isInHouse() && (controls.heldKeys.has('shift') || controls.isRunLocked);

  const distance = isMoving ? walkingSpeed() * dt : 0;
  // The push weakens during the frame, so `pushTime` is a little shorter than `dt`. The player is thus pushed equally
  // far at any frame rate.
  const pushTime = damp(PUSH_DAMPING, dt) / PUSH_DAMPING;
  movePlayer(
    walkDirection.x * distance + player.pushVelocity.x * pushTime,
    walkDirection.z * distance + player.pushVelocity.z * pushTime,
  );
  player.pushVelocity.multiplyScalar(Math.exp(-PUSH_DAMPING * dt));

  if (isMoving && !player.act) player.targetYaw = Math.atan2(walkDirection.x, walkDirection.z);
  player.yaw = lerpAngle(player.yaw, player.targetYaw, damp(14, dt));

  player.walkAnimationStrength = lerp(player.walkAnimationStrength, isMoving ? 1 : 0, damp(10, dt));
  if (isMoving) player.walk += dt * (player.running ? 17 : 11);
  if (player.running && Math.random() < 15 * dt) {
    burst(pointAbove(player.pos, 0.1), 0xcdb68a, 1, 1, 1.2, 0.3);
  }
  updateAct(dt);
  poseFarmer(dt);
}

/** Returns the current walking speed, in metres per second. */
function walkingSpeed(): number {
  let speed = player.speed;
  if (isInHouse()) speed *= 0.7;
  if (!inside.isAwayFromFarm && onPath(player.pos.x, player.pos.z)) speed *= 1.35;
  if (player.running) speed *= 1.7;
  if (buffOn('rapido')) speed *= 1.25;
  if (player.act) speed *= 0.4;
  return speed;
}

/** Moves the player in short steps, so that even a fast one can't pass through a fence. */
function movePlayer(dx: number, dz: number) {
  const stepCount = Math.max(1, Math.ceil(Math.hypot(dx, dz) / MAX_STEP));
  for (let i = 0; i < stepCount; i++) {
    player.pos.x += dx / stepCount;
    player.pos.z += dz / stepCount;
    resolveCollisions(player.pos);
  }
}

function resolveCollisions(pos: Pos) {
  if (inside.place) {
    inside.place.keepInside(pos, BODY_RADIUS);
    return;
  }
  pushOutOfHaunts(pos, BODY_RADIUS_FOR_HAUNTS);
  resolveObstacles(pos, BODY_RADIUS);
  fenceSolid(pos, BODY_RADIUS);
  clampWorld(pos);
}

import { damp, easeOut, lerp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { setRotation } from '../../engine/models/rigs';
import { resolveObstacles } from '../../engine/world/colliders';
import { isInSight } from '../../engine/world/culling';
import { isOwned } from '../../engine/world/land';
import { WORLD_R } from '../../engine/world/landmarks';
import { clampWorld } from '../../engine/world/sea';
import { inside, player } from '../player';
import {
  DEER_MAX,
  DEER_RESPAWN,
  type Deer,
  deer,
  removeDeer,
  respawnTimer,
  spawnDeer,
} from './deer';

/** Walking speed of a deer, in metres per second. */
const WALK_SPEED = 1.3;
/** Speed of a fleeing deer, in metres per second. */
const FLEE_SPEED = 5;
/** Speed of a fleeing deer that was hit, in metres per second. */
const INJURED_SPEED = 3.2;
/** A deer flees if the player is closer than this, in metres. */
const FLEE_DISTANCE = 6.5;
/** Radius of a deer's body for collisions, in metres. */
const BODY_RADIUS = 0.55;
/** Minimum distance between the player and a new deer, in metres. */
const SPAWN_DISTANCE = 28;
/** Seconds between two checks whether a deer gets closer to its target. */
const PROGRESS_CHECK_INTERVAL = 1.2;

/** Moves this device's deer. Replaces dead ones, and those on land that the player has just bought. */
export function updateDeer(dt: number): void {
  respawnDeer(dt);
  let removedDeerCount = 0;
  for (let i = deer.length - 1; i >= 0; i--) {
    const animal = deer[i] as Deer;
    if (animal.isDead) animal.fall = Math.min(1, animal.fall + 3 * dt);
    else if (isOwned(animal.pos.x, animal.pos.z)) {
      removeDeer(animal);
      removedDeerCount++;
      continue;
    } else roam(animal, dt);
    poseDeer(animal, dt);
  }
  while (removedDeerCount-- > 0) spawnDeer(SPAWN_DISTANCE);
}

/** Adds a deer from time to time until the herd is complete. */
function respawnDeer(dt: number) {
  let livingCount = 0;
  for (const animal of deer) if (!animal.isDead) livingCount++;
  if (livingCount >= DEER_MAX) return;
  respawnTimer.spawnDelay -= dt;
  if (respawnTimer.spawnDelay > 0) return;
  respawnTimer.spawnDelay = DEER_RESPAWN;
  spawnDeer(SPAWN_DISTANCE);
}

/** Position before the current step of the deer that moves now. All deer share this object. */
const previousPos = { x: 0, z: 0 };

function roam(animal: Deer, dt: number) {
  const { pos, walkTarget } = animal;
  const speed = runAway(animal, dt) || stroll(animal, dt);
  const { x, z } = pos;
  previousPos.x = x;
  previousPos.z = z;
  if (speed > 0) {
    stepTo(animal, walkTarget, speed, dt);
    resolveObstacles(pos, BODY_RADIUS);
    clampWorld(pos);
    if (isOwned(pos.x, pos.z)) keepOffFarm(animal);
  }

  animal.moving = lerp(animal.moving, Math.min(1, speed / 2), damp(8, dt));
  animal.walk += dt * (speed > 3 ? 14 : 7) * animal.moving;
}

/** Makes the deer flee if the player is near. Returns its speed, or 0 if it doesn't flee. */
function runAway(animal: Deer, dt: number): number {
  const { pos, walkTarget } = animal;
  const dx = pos.x - player.pos.x;
  const dz = pos.z - player.pos.z;
  const distance = Math.hypot(dx, dz);
  if (!inside.isAwayFromFarm && distance < FLEE_DISTANCE) animal.flee = Math.max(animal.flee, 1.5);
  if (animal.flee <= 0) return 0;
  animal.flee -= dt;
  const targetOffsetFactor = 5 / Math.max(distance, 0.01);
  walkTarget.x = pos.x + dx * targetOffsetFactor;
  walkTarget.z = pos.z + dz * targetOffsetFactor;
  return animal.isInjured ? INJURED_SPEED : FLEE_SPEED;
}

/** Makes the deer wait, choose its next target, or walk there. Returns its speed. */
function stroll(animal: Deer, dt: number): number {
  const { pos, walkTarget } = animal;
  if (animal.wait > 0) {
    animal.wait -= dt;
    return 0;
  }
  if (Math.hypot(walkTarget.x - pos.x, walkTarget.z - pos.z) >= 0.4) return WALK_SPEED;
  animal.wait = randomBetween(2, 7);
  const angle = randomBetween(0, 6.28);
  const distance = randomBetween(4, 12);
  walkTarget.x = pos.x + Math.sin(angle) * distance;
  walkTarget.z = pos.z + Math.cos(angle) * distance;
  if (isOwned(walkTarget.x, walkTarget.z) || Math.hypot(walkTarget.x, walkTarget.z) > WORLD_R - 2)
    halt(animal);
  // the last distance was that to the old target, so the progress check starts again
  animal.timeSinceProgressCheck = 0;
  animal.lastTargetDistance = Infinity;
  return 0;
}

/** Makes the deer stay where it is. */
const halt = ({ pos, walkTarget }: Deer) => {
  walkTarget.x = pos.x;
  walkTarget.z = pos.z;
};

function stepTo(animal: Deer, target: Pos, speed: number, dt: number) {
  const { pos } = animal;
  const dx = target.x - pos.x;
  const dz = target.z - pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < 0.001) return;
  const step = Math.min(distance, speed * dt);
  pos.x += (dx / distance) * step;
  pos.z += (dz / distance) * step;
  animal.yaw = lerpAngle(animal.yaw, Math.atan2(dx, dz), damp(8, dt));
  animal.timeSinceProgressCheck += dt;
  if (animal.timeSinceProgressCheck < PROGRESS_CHECK_INTERVAL) return;
  animal.timeSinceProgressCheck = 0;
  if (animal.lastTargetDistance - distance < 0.3 && animal.flee <= 0) halt(animal);
  animal.lastTargetDistance = distance;
}

/** Moves a deer off the farm: it slides along the edge of the land, or returns to its previous position. */
function keepOffFarm(animal: Deer) {
  const { pos } = animal;
  if (!isOwned(pos.x, previousPos.z)) pos.z = previousPos.z;
  else if (!isOwned(previousPos.x, pos.z)) pos.x = previousPos.x;
  else setFields(pos, previousPos);
  if (animal.flee <= 0) halt(animal);
}

// --- models ---

/** Height of a deer with its antlers, in metres. */
const DEER_HEIGHT = 2.5;

function poseDeer(animal: Deer, dt: number) {
  const { root, body, neck, legs, furMaterials } = animal.rig;
  root.position.set(animal.pos.x, 0, animal.pos.z);
  setRotation(root, 'y', animal.yaw);
  if (animal.isDead) {
    // the dead deer falls onto its side
    const fallProgress = easeOut(animal.fall);
    body.rotation.z = (fallProgress * Math.PI) / 2;
    body.position.set(fallProgress, 0.3 * fallProgress, 0);
    return;
  }
  if (animal.flash > 0) {
    animal.flash -= dt;
    for (const material of furMaterials) material.emissive.setHex(animal.flash > 0 ? 0x888888 : 0);
  }
  if (!isInSight(animal.pos, DEER_HEIGHT)) return;
  const isFleeing = animal.flee > 0;
  const legSwing = Math.sin(animal.walk) * animal.moving;
  for (let i = 0; i < legs.length; i++) {
    const leg = legs[i];
    if (leg)
      setRotation(leg, 'x', (i === 0 || i === 3 ? 1 : -1) * legSwing * (isFleeing ? 0.8 : 0.45));
  }
  body.position.y = isFleeing ? 0.12 * Math.abs(legSwing) : 0;
  const isGrazing = animal.moving < 0.2 && !isFleeing;
  neck.rotation.x = lerp(neck.rotation.x, isGrazing ? 1 : 0, damp(isGrazing ? 3 : 6, dt));
}

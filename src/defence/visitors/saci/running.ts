import { damp, lerpAngle, nearest } from '../../../engine/core/maths';
import { isNear, type Pos } from '../../../engine/core/points';
import { randomBetween } from '../../../engine/core/random';
import { setFields } from '../../../engine/core/set';
import { sfx } from '../../../engine/sound/sfx';
import { buildObs, resolveObstacles } from '../../../engine/world/colliders';
import { HOUSE } from '../../../engine/world/landmarks';
import { clampWorld } from '../../../engine/world/sea';
import { type Animal, animals } from '../../../farm/animals/animals';
import { animalOf } from '../../../farm/animals/kinds';
import type { Slime } from '../../../farm/haunts/haunt';
import { coopNearest } from '../../../farm/haunts/target-player';
import { playSoundsAt } from '../../../farm/spatial-sound';
import { saciLeva, saciPega, saciSolta } from './ending';
import { SACI } from './kind';
import { saciPuxa } from './rope';

declare module '../../../farm/haunts/haunt' {
  interface Slime {
    /** phase of the Saci's visit: he comes for an animal (`chega`), flees with it (`foge`) or leaves (`sai`) */
    fase?: 'chega' | 'foge' | 'sai';
    /** the animal that the Saci comes for */
    targetAnimal?: Animal | undefined;
    /** seconds until the leaving Saci has disappeared */
    leaveTimeLeft?: number;
  }
}

/**
 * The Saci's speeds in m/s: when he comes for an animal (`chega`), flees from people (`foge`), wanders about the farm
 * (`passeia`) and leaves it (`sai`).
 */
const SACI_SPEEDS = { chega: 6.2, foge: 8.2, passeia: 5.6, sai: 8.5 };
/** Distance in metres within which a player makes the Saci run away. */
const FLEE_DISTANCE = 9;
/** While the Saci rests, he doesn't run away until a player is nearer than this, in metres. */
const REST_END_DISTANCE = 1.6;

/** A point to which the Saci runs, and why: to flee (`foge`), wander about (`passeia`) or leave the farm (`sai`). */
type Destination = Pos & { reason: 'foge' | 'passeia' | 'sai' };

/** Where the Saci is heading, and his next rest. */
const saciMovement = {
  destination: null as Destination | null,
  /** seconds until the Saci chooses another point */
  destinationTimeLeft: 0,
  /** seconds until his next rest */
  restDelay: 9,
  /** seconds left of his current rest */
  restTimeLeft: 0,
  /** seconds for which an obstacle has blocked the Saci */
  stuckTime: 0,
};

export const resetSaciMovement = () =>
  setFields(saciMovement, {
    destination: null,
    destinationTimeLeft: 0,
    restDelay: randomBetween(7, 10),
    restTimeLeft: 0,
    stuckTime: 0,
  });

/** Returns the animals that the Saci can take: all grown ones, except the one on his rope. */
export const saciAlvos = () => animals.filter((a) => a !== SACI.caughtAnimal && !a.daysUntilGrown);

/** Offsets in radians from the wanted direction, in the order in which they are tried. */
const ANGLE_OFFSETS = [0, 0.5, -0.5, 1, -1, 1.6, -1.6, 2.4, -2.4];

/** Returns a point at a distance in the given direction, or in a similar one if that leaves the world. */
function saciRumo({ x, z }: Pos, angle: number, distance: number): Pos {
  for (const angleOffset of ANGLE_OFFSETS) {
    const point = {
      x: x + distance * Math.sin(angle + angleOffset),
      z: z + distance * Math.cos(angle + angleOffset),
    };
    const clampedPoint = { ...point };
    clampWorld(clampedPoint);
    if (isNear(clampedPoint, point.x, point.z, 1)) return clampedPoint;
  }
  return HOUSE;
}

/** Returns a random point around the house. */
function saciPasseio(): Pos {
  const angle = randomBetween(0, 2 * Math.PI);
  const distance = randomBetween(10, 36);
  const point = {
    x: HOUSE.x + distance * Math.sin(angle),
    z: HOUSE.z + distance * Math.cos(angle),
  };
  clampWorld(point);
  return point;
}

/** Moves the Saci straight towards a point. Returns false if he is already there. */
function saciAnda(saci: Slime, { x, z }: Pos, speed: number, dt: number): boolean {
  const dx = x - saci.pos.x;
  const dz = z - saci.pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < 0.05) return false;
  const step = Math.min(distance, speed * dt);
  saci.pos.x += (dx / distance) * step;
  saci.pos.z += (dz / distance) * step;
  saci.yaw = lerpAngle(saci.yaw, Math.atan2(dx, dz), damp(9, dt));
  return true;
}

const penFences: (typeof buildObs)[number][] = [];

/**
 * Keeps the Saci out of houses, trees and rocks, but lets him pass fences. During this check, the fences of pens are
 * marked as broken, because broken fences stop nobody.
 */
function saciColide(pos: Pos) {
  penFences.length = 0;
  for (const obstacle of buildObs)
    if (obstacle.isPenFence && !obstacle.broken) penFences.push(obstacle);
  for (const obstacle of penFences) obstacle.broken = true;
  resolveObstacles(pos, 0.35, true);
  for (const obstacle of penFences) obstacle.broken = false;
  clampWorld(pos);
}

/** A blow pushes the Saci away. This is the rate, per second, at which he slows down again. */
const PUSH_DAMPING = 9;

/** Updates the Saci for one frame. Not called on a guest's device. */
export function saciUpdate(saci: Slime, dt: number): void {
  saci.flash -= dt;
  saci.cooldown -= dt;
  SACI.escapeTimeLeft -= dt;
  saci.stunTime = Math.max(0, saci.stunTime - dt);
  saci.spawnProgress = Math.min(1, saci.spawnProgress + 2 * dt);
  // a bit less than `dt`, because the push weakens during the frame
  const pushTime = damp(PUSH_DAMPING, dt) / PUSH_DAMPING;
  saci.pos.x += saci.pushVelocity.x * pushTime;
  saci.pos.z += saci.pushVelocity.z * pushTime;
  saci.pushVelocity.x *= 1 - PUSH_DAMPING * pushTime;
  saci.pushVelocity.z *= 1 - PUSH_DAMPING * pushTime;
  if (SACI.caughtAnimal && !animals.includes(SACI.caughtAnimal)) {
    saciSolta(); // the animal was sold meanwhile
    startLeaving(saci, 3);
  }

  const { x, z } = saci.pos;
  saci.isMoving = saci.stunTime <= 0 && continueVisit(saci, dt);
  if (saci.fadeTime) return;
  const wantedDistance = Math.hypot(saci.pos.x - x, saci.pos.z - z);
  saciColide(saci.pos);
  const actualDistance = Math.hypot(saci.pos.x - x, saci.pos.z - z);
  saciMovement.stuckTime =
    saci.isMoving && actualDistance < 0.3 * wantedDistance + 0.002
      ? saciMovement.stuckTime + dt
      : 0;
  if (saciMovement.stuckTime > 0.5) {
    saciMovement.destination = null;
    saciMovement.stuckTime = 0;
  }
  if (SACI.caughtAnimal) saciPuxa(saci, SACI.caughtAnimal, dt, saci.isMoving);
}

function startLeaving(saci: Slime, seconds: number) {
  saci.fase = 'sai';
  saci.leaveTimeLeft = seconds;
  saciMovement.destination = null;
}

/** Makes the Saci act according to the phase of his visit. Returns true if he moved. */
function continueVisit(saci: Slime, dt: number): boolean {
  if (saci.fase === 'foge') return flee(saci, dt);
  if (saci.fase === 'sai') return leaveFarm(saci, dt);
  return approachAnimal(saci, dt);
}

function approachAnimal(saci: Slime, dt: number): boolean {
  const availableAnimals = saciAlvos();
  if (!saci.targetAnimal || !availableAnimals.includes(saci.targetAnimal)) {
    const distanceToSaci = ({ pos }: Animal) => Math.hypot(pos.x - saci.pos.x, pos.z - saci.pos.z);
    saci.targetAnimal = nearest(availableAnimals, distanceToSaci) ?? undefined;
  }
  const { targetAnimal } = saci;
  if (!targetAnimal) {
    startLeaving(saci, 3);
    return false;
  }
  if (
    isNear(
      saci.pos,
      targetAnimal.pos.x,
      targetAnimal.pos.z,
      animalOf(targetAnimal.type).hasFourLegs ? 1.6 : 1.1,
    )
  ) {
    saci.fase = 'foge';
    saciPega(targetAnimal);
    return false;
  }
  return saciAnda(saci, targetAnimal.pos, SACI_SPEEDS.chega * saci.spawnProgress, dt);
}

function flee(saci: Slime, dt: number): boolean {
  if (SACI.escapeTimeLeft < 0) startLeaving(saci, 3.5);
  const { x, z, distance } = coopNearest(saci.pos);
  if (saciMovement.restTimeLeft > 0) {
    saciMovement.restTimeLeft -= dt;
    if (distance < REST_END_DISTANCE)
      saciMovement.restTimeLeft = Math.min(saciMovement.restTimeLeft, 0.6);
    saci.yaw = lerpAngle(saci.yaw, Math.atan2(x - saci.pos.x, z - saci.pos.z), damp(5, dt));
    return false;
  }
  saciMovement.restDelay -= dt;
  if (saciMovement.restDelay <= 0) {
    saciMovement.restDelay = randomBetween(8, 13);
    saciMovement.restTimeLeft = randomBetween(1.6, 2.5);
    playSoundsAt(saci.pos, 30, () => sfx.risada());
  }
  const reason = distance < FLEE_DISTANCE ? 'foge' : 'passeia';
  saciMovement.destinationTimeLeft -= dt;
  const { destination } = saciMovement;
  const hasArrived =
    reason === 'passeia' && destination && isNear(saci.pos, destination.x, destination.z, 1);
  if (
    !destination ||
    destination.reason !== reason ||
    saciMovement.destinationTimeLeft <= 0 ||
    hasArrived
  ) {
    const awayAngle = Math.atan2(saci.pos.x - x, saci.pos.z - z) + randomBetween(-0.5, 0.5);
    const point = reason === 'foge' ? saciRumo(saci.pos, awayAngle, 9) : saciPasseio();
    saciMovement.destination = { ...point, reason };
    saciMovement.destinationTimeLeft = reason === 'foge' ? 0.7 : 6;
  }
  return saciAnda(
    saci,
    saciMovement.destination ?? HOUSE,
    SACI_SPEEDS[reason] * saci.trapSpeedFactor,
    dt,
  );
}

function leaveFarm(saci: Slime, dt: number): boolean {
  saci.leaveTimeLeft = (saci.leaveTimeLeft ?? 0) - dt;
  if (saci.leaveTimeLeft <= 0) {
    saciLeva(saci);
    return false;
  }
  if (saciMovement.destination?.reason !== 'sai') {
    const { x, z } = coopNearest(saci.pos);
    const point = saciRumo(saci.pos, Math.atan2(saci.pos.x - x, saci.pos.z - z), 30);
    saciMovement.destination = { ...point, reason: 'sai' };
  }
  return saciAnda(saci, saciMovement.destination, SACI_SPEEDS.sai, dt);
}

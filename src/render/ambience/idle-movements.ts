import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { type AnimalRig, setRotation } from '../../engine/models/rigs';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { player } from '../../farm/player';

/** State of the small movements that an animal makes while it stands still. */
interface IdleState {
  /** seconds until the next movement */
  movementDelay: number;
  /** seconds since the current movement began */
  elapsedTime: number;
  /** current movement: "cisca" pecks, "olha" looks around */
  movement: '' | 'cisca' | 'olha';
  /** length of the current movement, in seconds */
  duration: number;
  /** angle to which the head turns when looking around, in radians */
  lookAngle: number;
  /** random phase, so that neighbours don't move alike, in radians */
  fase: number;
}

declare module '../../farm/animals/animals' {
  interface Animal {
    idle?: IdleState;
  }
}

/** Distance in metres from the player within which animals have idle movements. */
const IDLE_MOVEMENT_DISTANCE = 26;
const random = Math.random;

const createIdleState = (): IdleState => ({
  movementDelay: 1 + 4 * random(),
  elapsedTime: 0,
  movement: '',
  duration: 1,
  lookAngle: 0,
  fase: 6.283 * random(),
});

/**
 * Animates animals near the player: they peck, graze, chew and look around, and breathe in their sleep. If the player
 * prefers less motion, the animals only return to their resting pose.
 */
export function ambBichos(dt: number): void {
  if (dt <= 0 || game.state === 'menu') return;
  const { x, z } = player.pos;
  for (const animal of animals) {
    if (
      !animal.isInView ||
      Math.abs(animal.pos.x - x) > IDLE_MOVEMENT_DISTANCE ||
      Math.abs(animal.pos.z - z) > IDLE_MOVEMENT_DISTANCE
    )
      continue;
    animal.idle ??= createIdleState();
    const hasFourLegs = !!animalOf(animal.type).hasFourLegs;
    if (animal.isAsleep) animateSleep(animal.rig, animal.idle);
    else if (animal.moving > 0.3 || view.prefersReducedMotion)
      animateWalk(animal, animal.idle, hasFourLegs, dt);
    else animateStanding(animal, animal.idle, hasFourLegs, dt);
  }
}

/** Turns a part of a model towards an angle, by `share` of the difference. Skips differences too small to see. */
function easeRotation(
  { rotation }: Object3D,
  axis: 'x' | 'y' | 'z',
  targetAngle: number,
  share: number,
) {
  const remainingAngle = targetAngle - rotation[axis];
  if (Math.abs(remainingAngle) > 0.001) rotation[axis] += remainingAngle * share;
}

function animateSleep({ root, body, head }: AnimalRig, idle: IdleState) {
  setRotation(root, 'z', 0);
  const breath = view.prefersReducedMotion ? 0 : Math.sin(1.1 * game.time + idle.fase);
  setRotation(body, 'z', 0.012 * breath);
  easeRotation(head, 'y', 0, 0.1);
  setRotation(head, 'z', 0);
  idle.movement = '';
}

/** Rolls the animal from side to side as it walks. */
function rollBody({ rig, walk: walkPhase, moving }: Animal, hasFourLegs: boolean) {
  const roll = view.prefersReducedMotion ? 0 : Math.sin(walkPhase) * moving;
  if (hasFourLegs) setRotation(rig.body, 'z', 0.035 * roll);
  else setRotation(rig.root, 'z', 0.09 * roll);
}

function animateWalk(animal: Animal, idle: IdleState, hasFourLegs: boolean, dt: number) {
  const { head, body } = animal.rig;
  const share = Math.min(1, 9 * dt);
  rollBody(animal, hasFourLegs);
  idle.movement = '';
  idle.movementDelay = 0.6 + 2.2 * random();
  easeRotation(head, 'y', 0, share);
  easeRotation(head, 'z', 0, share);
  if (hasFourLegs) return;
  easeRotation(head, 'x', 0, share);
  easeRotation(body, 'x', 0, share);
}

function animateStanding(animal: Animal, idle: IdleState, hasFourLegs: boolean, dt: number) {
  const { head, body } = animal.rig;
  const { time } = game;
  rollBody(animal, hasFourLegs);
  idle.movementDelay -= dt;
  if (idle.movementDelay <= 0 && !idle.movement) startMovement(idle, hasFourLegs);
  idle.elapsedTime += dt;
  if (idle.movement === 'cisca') {
    const peck = Math.max(0, Math.sin(9 * idle.elapsedTime));
    head.rotation.x = 0.25 + 0.75 * peck;
    body.rotation.x = 0.12 + 0.12 * peck;
    easeRotation(head, 'y', 0, Math.min(1, 9 * dt));
    endFinishedMovement(idle, 1.5 + 4 * random());
    return;
  }
  const isLooking = idle.movement === 'olha';
  const share = Math.min(1, (isLooking ? 5 : 4) * dt);
  if (!hasFourLegs) {
    easeRotation(head, 'x', 0, share);
    easeRotation(body, 'x', 0, share);
  }
  if (isLooking) {
    easeRotation(head, 'y', idle.lookAngle, share);
    easeRotation(head, 'z', 0, share);
    // the head comes up from the grass
    if (hasFourLegs) head.rotation.x = -0.05 + 0.03 * Math.sin(1.3 * time + idle.fase);
    endFinishedMovement(idle, 2 + 5 * random());
  } else if (hasFourLegs) {
    easeRotation(head, 'y', 0, share);
    head.rotation.z = 0.045 * Math.sin(7 * time + idle.fase);
  } else setRotation(head, 'y', 0.12 * Math.sin(0.9 * time + idle.fase));
}

function startMovement(idle: IdleState, hasFourLegs: boolean) {
  idle.movement = !hasFourLegs && random() < 0.62 ? 'cisca' : 'olha';
  idle.elapsedTime = 0;
  idle.lookAngle = (2 * random() - 1) * (hasFourLegs ? 0.55 : 0.85);
  idle.duration = idle.movement === 'cisca' ? 0.9 + 0.9 * random() : 1.4 + 2.2 * random();
}

/** Ends the current movement if it has lasted long enough. The next one begins after `delay` seconds. */
function endFinishedMovement(idle: IdleState, delay: number) {
  if (idle.elapsedTime < idle.duration) return;
  idle.movement = '';
  idle.movementDelay = delay;
}

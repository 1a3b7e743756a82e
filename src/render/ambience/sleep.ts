import { game } from '../../engine/core/game';
import { pointAbove } from '../../engine/core/points';
import { floatText } from '../../engine/effects/floaters';
import { type AnimalRig, setRotation } from '../../engine/models/rigs';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { hourNow, isNight } from '../../farm/clock';
import { distanceToPlayer } from '../../farm/player';
import '../../farm/haunts/bites';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** `game.time` when the last "z" rose from the sleeping animal */
    lastSleepTextTime?: number;
  }
}

/** Hour at which animals fall asleep. */
const SLEEP_HOUR = 21.5;
/** Seconds for which an animal stays awake after the last warning that night creatures attack it. */
const SCARED_TIME = 12;

/** Lets an animal fall asleep or wake up. True if it sleeps. */
export function vidaAnimalSleep(animal: Animal): boolean {
  if (game.state === 'menu') return false;
  const isScared =
    animal.lastAttackWarningTime !== undefined &&
    game.time - animal.lastAttackWarningTime < SCARED_TIME;
  animal.isAsleep = isNight() && hourNow() >= SLEEP_HOUR && !isScared;
  if (animal.isAsleep) animal.wait = Math.max(1, animal.wait); // keeps it from walking
  return animal.isAsleep;
}

/** Lets animals fall asleep. Runs before the farm moves its animals. */
export function lullAnimals(): void {
  for (const animal of animals) vidaAnimalSleep(animal);
}

/** Lowers the heads of sleeping animals and shows a "z". Runs after the farm has posed its animals. */
export function poseSleepers(): void {
  for (const animal of animals)
    if (animal.isAsleep) vidaSleepPose(animal, !!animalOf(animal.type).hasFourLegs);
}

function lieDown({ head, body }: AnimalRig, hasFourLegs: boolean) {
  setRotation(head, 'x', hasFourLegs ? 0.9 : 0.55);
  if (!hasFourLegs) {
    head.position.z = Math.min(0.14, head.position.z);
    body.position.y = -0.04;
  }
}

function vidaSleepPose(animal: Animal, hasFourLegs: boolean) {
  if (animal.isInView) lieDown(animal.rig, hasFourLegs);
  if (distanceToPlayer(animal.pos) > 12) return;
  if (game.time - (animal.lastSleepTextTime ?? 0) < 3 + (animal.walk % 1.7)) return;
  animal.lastSleepTextTime = game.time;
  floatText(pointAbove(animal.pos, hasFourLegs ? 1.5 : 0.9), 'z', 'info', 1.6);
}

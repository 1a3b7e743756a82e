import { damp, lerpAngle } from '../../../engine/core/maths';
import { distanceBetween, type Pos } from '../../../engine/core/points';
import { randomBetween, randomSource } from '../../../engine/core/random';
import { isNight } from '../../../farm/clock';
import type { Slime } from '../../../farm/haunts/haunt';
import { navFree } from '../../../farm/nav/grid';
import { navGo } from '../../../farm/nav/walk';
import { floatTextOnFarm } from '../../../farm/news';
import { calmMode } from '../../../farm/night';
import { caoVivo, findHauntToFight, hitHaunt } from '../fighting-haunts';
import { CAO, type Cao, caoFase, casinhaDe, dogHomePlace, ignoreTarget } from './dogs';
import { caoLatido } from './voice';
import { caoCai, caoMorre } from './wounded';

/** Distance in metres by which a dog follows a haunt (night creature) beyond the area that the dog guards. */
const CHASE_MARGIN = 4;
/** Seconds for which a dog ignores a haunt that it couldn't reach. */
const IGNORE_TIME = 5;
/** Health regained per second while there is no danger. */
const HEALING_PER_SECOND = 1.5;
/** A hungry dog bites less hard and runs more slowly, by these factors. */
const HUNGRY_FACTORS = { bite: 0.5, speed: 0.7 };

/** How a dog strolls around its kennel by day: within this radius in metres, at this speed in m/s. */
const DAY_STROLL = { radius: 3.5, speed: 1.3 };
/** How a dog strolls around its kennel at night, when it is on guard. */
const NIGHT_STROLL = { radius: 6, speed: 2.2 };
/** How a puppy, which can't fight yet, runs about near its kennel while a haunt is close. */
const PUPPY_STROLL = { radius: 2.5, speed: 2.4 };

/** True if dogs are on guard: at night, except in calm mode, in which no haunts come. */
export const areDogsOnGuard = () => isNight() && !calmMode();

/** Returns the haunt that the dog should attack: one close to both the dog and its kennel. */
export const caoAlvo = (dog: Cao, homePlace: Pos): Slime | null =>
  findHauntToFight(dog, ({ pos }) => {
    const kennelDistance = distanceBetween(pos, homePlace);
    return kennelDistance <= CAO.guardRadius
      ? distanceBetween(pos, dog.pos) + 0.3 * kennelDistance
      : Infinity;
  });

/**
 * Simulates a dog, in every frame: at night it guards the farm against haunts, by day it strolls about and heals. A
 * wounded dog dies when its rescue time is over.
 */
export function caoTick(dog: Cao, dt: number): void {
  const homePlace = dogHomePlace(dog);
  dog.walkAnimationStrength = 0;
  if (dog.isWounded) {
    dog.rescueTimeLeft -= dt;
    if (dog.rescueTimeLeft <= 0) caoMorre(dog);
    return;
  }
  dog.barkDelay -= dt;
  dog.biteDelay -= dt;
  dog.invulnerableTime -= dt;
  if (!areDogsOnGuard()) {
    dog.target = null;
    dog.hp = Math.min(caoFase(dog).vida, dog.hp + HEALING_PER_SECOND * dt);
    caoPasseia(dog, homePlace, DAY_STROLL, dt);
    return;
  }
  const keepsTarget =
    dog.target &&
    caoVivo(dog.target) &&
    distanceBetween(dog.target.pos, homePlace) <= CAO.guardRadius + CHASE_MARGIN;
  if (!keepsTarget) dog.target = caoAlvo(dog, homePlace);
  if (!dog.target) {
    caoPasseia(dog, homePlace, NIGHT_STROLL, dt);
    return;
  }
  barkSometimes(dog);
  if (caoFase(dog).biteDamage) fight(dog, dog.target, dt);
  else {
    caoPasseia(dog, homePlace, PUPPY_STROLL, dt);
    turnTowards(dog, dog.target.pos, 8, dt);
  }
}

/** Makes the dog bark every few seconds. */
export function barkSometimes(dog: Cao): void {
  if (dog.barkDelay > 0) return;
  caoLatido(dog);
  dog.barkDelay = randomBetween(2.2, 3.7);
}

function turnTowards(dog: Cao, { x, z }: Pos, turnRate: number, dt: number) {
  dog.yaw = lerpAngle(dog.yaw, Math.atan2(x - dog.pos.x, z - dog.pos.z), damp(turnRate, dt));
}

/** Chases a haunt and bites it. */
function fight(dog: Cao, haunt: Slime, dt: number) {
  const { pos, def } = haunt;
  const reach = 0.85 + 0.35 * def.scale;
  const distance = distanceBetween(pos, dog.pos);
  const isFed = dog.mealKind > 0;
  if (distance > reach + 0.5) {
    const speed = CAO.chaseSpeed * (isFed ? 1 : HUNGRY_FACTORS.speed);
    if (navGo(dog, pos.x, pos.z, reach, dt, speed) === 'fail') ignoreTarget(dog, IGNORE_TIME);
    return;
  }
  turnTowards(dog, pos, 12, dt);
  if (dog.biteDelay <= 0) {
    dog.biteDelay = CAO.biteInterval;
    dog.headThrust = 1;
    const bite = caoFase(dog).biteDamage * (isFed ? 1 : HUNGRY_FACTORS.bite);
    if (hitHaunt(haunt, dog.pos, Math.max(1, Math.round(bite)), 3)) {
      dog.target = null;
      return;
    }
  }
  if (dog.invulnerableTime > 0 || distance >= reach + 0.9) return;
  dog.invulnerableTime = CAO.invulnerableTime;
  const lostHealth = Math.round(0.7 * def.damage);
  dog.hp -= lostHealth;
  floatTextOnFarm(dog.pos, 1.2, `-${lostHealth}`, 'hurt');
  if (dog.hp <= 0) caoCai(dog);
}

/** Makes the dog stroll around the place in front of its kennel. By day it sometimes rests for a while. */
function caoPasseia(dog: Cao, homePlace: Pos, { radius, speed }: typeof DAY_STROLL, dt: number) {
  dog.strollDelay -= dt;
  if (!dog.strollPoint || dog.strollDelay <= 0) {
    const takesNap = !areDogsOnGuard() && randomSource.next() < 0.2;
    dog.strollPoint = findBowlPlace(dog) ?? findFreePlace(homePlace, radius);
    dog.strollDelay = takesNap ? randomBetween(16, 30) : randomBetween(2.5, 6.5);
    dog.plannedPath = null;
  }
  const { x, z } = dog.strollPoint;
  if (distanceBetween(dog.pos, dog.strollPoint) > 0.35) navGo(dog, x, z, 0.3, dt, speed);
}

/** Returns the place in front of the empty bowl, where a hungry dog often waits, or null. */
function findBowlPlace(dog: Cao): Pos | null {
  const kennel = casinhaDe(dog);
  if (dog.mealKind || !kennel || areDogsOnGuard() || randomSource.next() < 0.5) return null;
  const { x, z } = dogHomePlace(dog);
  const place = { x: x + 0.2 * (kennel.x - x), z: z + 0.2 * (kennel.z - z) };
  return navFree(place.x, place.z) ? place : null;
}

function findFreePlace({ x, z }: Pos, radius: number): Pos {
  for (let attempt = 0; attempt < 8; attempt++) {
    const angle = randomBetween(0, 2 * Math.PI);
    const distance = randomBetween(0.5, 0.5 + radius);
    const place = { x: x + distance * Math.sin(angle), z: z + distance * Math.cos(angle) };
    if (navFree(place.x, place.z)) return place;
  }
  return { x, z };
}

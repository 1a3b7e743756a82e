import { damp, lerpAngle } from '../../../engine/core/maths';
import { distanceBetween, type Pos } from '../../../engine/core/points';
import { randomBetween, randomSource } from '../../../engine/core/random';
import { isNight } from '../../../farm/clock';
import type { Slime } from '../../../farm/haunts/haunt';
import { navFree } from '../../../farm/nav/grid';
import { navGo } from '../../../farm/nav/walk';
import { showFarmText } from '../../../farm/news';
import { calmMode } from '../../../farm/night';
import { caoVivo, findBestHaunt, hitHaunt } from '../foes';
import { CAO, type Cao, caoFase, casinhaDe, dogPlace, ignoreTarget } from './dogs';
import { caoCai, caoMorre } from './falling';
import { caoLatido } from './voice';

/** Distance in metres beyond its radius to which a dog follows a haunt. */
const CHASE_MARGIN = 4;
/** Seconds for which a dog ignores a haunt that it couldn't reach. */
const IGNORE_TIME = 5;
/** Health regained per second while there is no danger. */
const HEALING_PER_SECOND = 1.5;
/** Factors for the bite and the speed of a hungry dog. */
const HUNGRY_FACTORS = { bite: 0.5, speed: 0.7 };

/** How a dog strolls around its place: radius in metres, and speed in m/s. */
const DAY_STROLL = { raio: 3.5, vel: 1.3 };
const NIGHT_STROLL = { raio: 6, vel: 2.2 };
const PUPPY_STROLL = { raio: 2.5, vel: 2.4 };

/** True if dogs are on guard: at night, unless it is a calm one. */
export const areDogsOnGuard = () => isNight() && !calmMode();

/** Returns the haunt that the dog should attack: one close to both the dog and its kennel. */
export const caoAlvo = (dog: Cao, home: Pos): Slime | null =>
  findBestHaunt(dog, ({ pos }) => {
    const out = distanceBetween(pos, home);
    return out <= CAO.raio ? distanceBetween(pos, dog.pos) + 0.3 * out : Infinity;
  });

/** Updates a dog for one frame. */
export function caoTick(dog: Cao, dt: number): void {
  const home = dogPlace(dog);
  dog.moving = 0;
  if (dog.down) {
    dog.downT -= dt;
    if (dog.downT <= 0) caoMorre(dog);
    return;
  }
  dog.latT -= dt;
  dog.mordT -= dt;
  dog.revT -= dt;
  if (!areDogsOnGuard()) {
    dog.alvo = null;
    dog.hp = Math.min(caoFase(dog).vida, dog.hp + HEALING_PER_SECOND * dt);
    caoPasseia(dog, home, DAY_STROLL, dt);
    return;
  }
  const held =
    dog.alvo && caoVivo(dog.alvo) && distanceBetween(dog.alvo.pos, home) <= CAO.raio + CHASE_MARGIN;
  if (!held) dog.alvo = caoAlvo(dog, home);
  if (!dog.alvo) {
    caoPasseia(dog, home, NIGHT_STROLL, dt);
    return;
  }
  barkSometimes(dog);
  if (caoFase(dog).dano) fight(dog, dog.alvo, dt);
  else {
    caoPasseia(dog, home, PUPPY_STROLL, dt);
    turnTowards(dog, dog.alvo.pos, 8, dt);
  }
}

/** Lets the dog bark every few seconds. */
export function barkSometimes(dog: Cao): void {
  if (dog.latT > 0) return;
  caoLatido(dog);
  dog.latT = randomBetween(2.2, 3.7);
}

function turnTowards(dog: Cao, { x, z }: Pos, rate: number, dt: number) {
  dog.yaw = lerpAngle(dog.yaw, Math.atan2(x - dog.pos.x, z - dog.pos.z), damp(rate, dt));
}

/** Chases a haunt and bites it. */
function fight(dog: Cao, haunt: Slime, dt: number) {
  const { pos, K } = haunt;
  const reach = 0.85 + 0.35 * K.scale;
  const distance = distanceBetween(pos, dog.pos);
  const fed = dog.comeu > 0;
  if (distance > reach + 0.5) {
    const speed = CAO.vel * (fed ? 1 : HUNGRY_FACTORS.speed);
    if (navGo(dog, pos.x, pos.z, reach, dt, speed) === 'fail') ignoreTarget(dog, IGNORE_TIME);
    return;
  }
  turnTowards(dog, pos, 12, dt);
  if (dog.mordT <= 0) {
    dog.mordT = CAO.mordida;
    dog.lunge = 1;
    const bite = caoFase(dog).dano * (fed ? 1 : HUNGRY_FACTORS.bite);
    if (hitHaunt(haunt, dog.pos, Math.max(1, Math.round(bite)), 3)) {
      dog.alvo = null;
      return;
    }
  }
  if (dog.revT > 0 || distance >= reach + 0.9) return;
  dog.revT = CAO.revide;
  const lost = Math.round(0.7 * K.dmg);
  dog.hp -= lost;
  showFarmText(dog.pos, 1.2, `-${lost}`, 'hurt');
  if (dog.hp <= 0) caoCai(dog);
}

/** Lets the dog stroll around its place. By day it sometimes rests for a while. */
function caoPasseia(dog: Cao, home: Pos, { raio, vel }: typeof DAY_STROLL, dt: number) {
  dog.passeioT -= dt;
  if (!dog.passeio || dog.passeioT <= 0) {
    const naps = !areDogsOnGuard() && randomSource.next() < 0.2;
    dog.passeio = findBowlPlace(dog) ?? findFreePlace(home, raio);
    dog.passeioT = naps ? randomBetween(16, 30) : randomBetween(2.5, 6.5);
    dog.nav = null;
  }
  const { x, z } = dog.passeio;
  if (distanceBetween(dog.pos, dog.passeio) > 0.35) navGo(dog, x, z, 0.3, dt, vel);
}

/** Returns the place in front of the empty bowl, where a hungry dog often waits, or null. */
function findBowlPlace(dog: Cao): Pos | null {
  const building = casinhaDe(dog);
  if (dog.comeu || !building || areDogsOnGuard() || randomSource.next() < 0.5) return null;
  const { x, z } = dogPlace(dog);
  const at = { x: x + 0.2 * (building.x - x), z: z + 0.2 * (building.z - z) };
  return navFree(at.x, at.z) ? at : null;
}

function findFreePlace({ x, z }: Pos, raio: number): Pos {
  for (let n = 0; n < 8; n++) {
    const way = randomBetween(0, 2 * Math.PI);
    const distance = randomBetween(0.5, 0.5 + raio);
    const at = { x: x + distance * Math.sin(way), z: z + distance * Math.cos(way) };
    if (navFree(at.x, at.z)) return at;
  }
  return { x, z };
}

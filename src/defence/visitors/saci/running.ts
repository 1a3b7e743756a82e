import { game } from '../../../engine/core/game';
import { damp, lerpAngle, nearest } from '../../../engine/core/maths';
import { isNear, type Pos } from '../../../engine/core/points';
import { randomBetween } from '../../../engine/core/random';
import { set } from '../../../engine/core/set';
import { sfx } from '../../../engine/sound/sfx';
import { HOUSE } from '../../../engine/world/landmarks';
import { clampWorld } from '../../../engine/world/sea';
import { buildObs, resolveObstacles } from '../../../engine/world/solid';
import { type Animal, animals } from '../../../farm/animals/animals';
import { animalOf } from '../../../farm/animals/kinds';
import type { Slime } from '../../../farm/haunts/haunt';
import { coopNearest } from '../../../farm/haunts/people';
import { playFrom } from '../../../farm/hearing';
import { saciLeva, saciPega } from './ending';
import { SACI } from './kind';
import { saciPuxa } from './rope';

declare module '../../../farm/haunts/haunt' {
  interface Slime {
    /**
     * what a Saci does (comes for an animal, flees with it, or leaves), the animal he comes for, and the seconds until
     * he is gone
     */
    fase?: 'chega' | 'foge' | 'sai';
    alvo?: Animal | undefined;
    saiT?: number;
  }
}

/** Speeds in m/s: towards an animal, away from people, wandering about the farm, and leaving. */
const SPEED = { chega: 6.2, foge: 8.2, passeia: 5.6, sai: 8.5 };
/** Distances in metres at which a person makes the Saci run away, and cuts his rest short. */
const FLEE_DISTANCE = 9;
const REST_END_DISTANCE = 1.6;

type Destination = Pos & { why: 'foge' | 'passeia' | 'sai' };

/** Where the Saci is heading, and his next rest. */
const movement = {
  wp: null as Destination | null,
  /** seconds until the Saci chooses another point */
  wpT: 0,
  /** seconds until his next rest, and seconds left of the current one */
  descT: 9,
  descanso: 0,
  /** seconds for which an obstacle has blocked the Saci */
  stuckT: 0,
};

export const startRunning = () =>
  set(movement, { wp: null, wpT: 0, descT: randomBetween(7, 10), descanso: 0, stuckT: 0 });

/** Returns the animals that the Saci can take: all except young ones. */
export const saciAlvos = () => animals.filter((a) => a !== SACI.a && !a.bb);

/** Offsets in radians from the wanted direction, in the order in which they are tried. */
const ANGLE_OFFSETS = [0, 0.5, -0.5, 1, -1, 1.6, -1.6, 2.4, -2.4];

/** Returns a point `far` metres away in the given direction, or in a similar one if that leaves the world. */
function saciRumo({ x, z }: Pos, angle: number, far: number): Pos {
  for (const off of ANGLE_OFFSETS) {
    const to = { x: x + far * Math.sin(angle + off), z: z + far * Math.cos(angle + off) };
    const on = { ...to };
    clampWorld(on);
    if (isNear(on, to.x, to.z, 1)) return on;
  }
  return HOUSE;
}

/** Returns a random point around the house. */
function saciPasseio(): Pos {
  const way = randomBetween(0, 2 * Math.PI);
  const far = randomBetween(10, 36);
  const to = { x: HOUSE.x + far * Math.sin(way), z: HOUSE.z + far * Math.cos(way) };
  clampWorld(to);
  return to;
}

/** Moves the Saci straight towards a point. Returns false if he is there. */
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

const yardObstacles: (typeof buildObs)[number][] = [];

/** Keeps the Saci out of houses, trees and rocks. He can pass fences. */
function saciColide(pos: Pos) {
  yardObstacles.length = 0;
  for (const o of buildObs) if (o.yard && !o.broken) yardObstacles.push(o);
  for (const o of yardObstacles) o.broken = true;
  resolveObstacles(pos, 0.35, true);
  for (const o of yardObstacles) o.broken = false;
  clampWorld(pos);
}

/** Rate at which a push fades. */
const PUSH_DAMP = 9;

/** Updates the Saci for one frame. Not called on a guest's device. */
export function saciUpdate(saci: Slime, dt: number): void {
  saci.flash -= dt;
  saci.cd -= dt;
  saci.stun = Math.max(0, saci.stun - dt);
  saci.spawn = Math.min(1, saci.spawn + 2 * dt);
  const push = damp(PUSH_DAMP, dt) / PUSH_DAMP;
  saci.pos.x += saci.kb.x * push;
  saci.pos.z += saci.kb.z * push;
  saci.kb.x *= 1 - PUSH_DAMP * push;
  saci.kb.z *= 1 - PUSH_DAMP * push;
  if (SACI.a && !animals.includes(SACI.a)) {
    SACI.a = null; // the animal was sold meanwhile
    startLeaving(saci, 3);
  }

  const { x, z } = saci.pos;
  saci.moving = saci.stun <= 0 && actOnPhase(saci, dt);
  if (saci.dying) return;
  const wanted = Math.hypot(saci.pos.x - x, saci.pos.z - z);
  saciColide(saci.pos);
  const got = Math.hypot(saci.pos.x - x, saci.pos.z - z);
  movement.stuckT = saci.moving && got < 0.3 * wanted + 0.002 ? movement.stuckT + dt : 0;
  if (movement.stuckT > 0.5) {
    movement.wp = null;
    movement.stuckT = 0;
  }
  if (SACI.a) saciPuxa(saci, SACI.a, dt, saci.moving);
}

function startLeaving(saci: Slime, seconds: number) {
  saci.fase = 'sai';
  saci.saiT = seconds;
  movement.wp = null;
}

/** Lets the Saci act according to the phase of his visit. Returns true if he moved. */
function actOnPhase(saci: Slime, dt: number): boolean {
  if (saci.fase === 'foge') return flee(saci, dt);
  if (saci.fase === 'sai') return leaveFarm(saci, dt);
  return approachAnimal(saci, dt);
}

function approachAnimal(saci: Slime, dt: number): boolean {
  const open = saciAlvos();
  if (!saci.alvo || !open.includes(saci.alvo)) {
    const far = ({ pos }: Animal) => Math.hypot(pos.x - saci.pos.x, pos.z - saci.pos.z);
    saci.alvo = nearest(open, far) ?? undefined;
  }
  const { alvo } = saci;
  if (!alvo) {
    startLeaving(saci, 3);
    return false;
  }
  if (isNear(saci.pos, alvo.pos.x, alvo.pos.z, animalOf(alvo.type).four ? 1.6 : 1.1)) {
    saci.fase = 'foge';
    saciPega(alvo);
    return false;
  }
  return saciAnda(saci, alvo.pos, SPEED.chega * saci.spawn, dt);
}

function flee(saci: Slime, dt: number): boolean {
  if (game.time > SACI.fim) startLeaving(saci, 3.5);
  const { x, z, d: distance } = coopNearest(saci.pos);
  if (movement.descanso > 0) {
    movement.descanso -= dt;
    if (distance < REST_END_DISTANCE) movement.descanso = Math.min(movement.descanso, 0.6);
    saci.yaw = lerpAngle(saci.yaw, Math.atan2(x - saci.pos.x, z - saci.pos.z), damp(5, dt));
    return false;
  }
  movement.descT -= dt;
  if (movement.descT <= 0) {
    movement.descT = randomBetween(8, 13);
    movement.descanso = randomBetween(1.6, 2.5);
    playFrom(saci.pos, 30, () => sfx.risada());
  }
  const why = distance < FLEE_DISTANCE ? 'foge' : 'passeia';
  movement.wpT -= dt;
  const { wp } = movement;
  const there = why === 'passeia' && wp && isNear(saci.pos, wp.x, wp.z, 1);
  if (!wp || wp.why !== why || movement.wpT <= 0 || there) {
    const away = Math.atan2(saci.pos.x - x, saci.pos.z - z) + randomBetween(-0.5, 0.5);
    const to = why === 'foge' ? saciRumo(saci.pos, away, 9) : saciPasseio();
    movement.wp = { ...to, why };
    movement.wpT = why === 'foge' ? 0.7 : 6;
  }
  return saciAnda(saci, movement.wp ?? HOUSE, SPEED[why] * saci.slow, dt);
}

function leaveFarm(saci: Slime, dt: number): boolean {
  saci.saiT = (saci.saiT ?? 0) - dt;
  if (saci.saiT <= 0) {
    saciLeva(saci);
    return false;
  }
  if (movement.wp?.why !== 'sai') {
    const { x, z } = coopNearest(saci.pos);
    const to = saciRumo(saci.pos, Math.atan2(saci.pos.x - x, saci.pos.z - z), 30);
    movement.wp = { ...to, why: 'sai' };
  }
  return saciAnda(saci, movement.wp, SPEED.sai, dt);
}

import { game } from '../../../engine/core/game';
import { damp, lerpAngle, nearest } from '../../../engine/core/maths';
import { near, type Pos } from '../../../engine/core/points';
import { between } from '../../../engine/core/random';
import { set } from '../../../engine/core/set';
import { sfx } from '../../../engine/sound/sfx';
import { HOUSE } from '../../../engine/world/landmarks';
import { clampWorld } from '../../../engine/world/sea';
import { buildObs, resolveObstacles } from '../../../engine/world/solid';
import { type Animal, animals } from '../../../farm/animals/animals';
import { animalOf } from '../../../farm/animals/kinds';
import type { Slime } from '../../../farm/haunts/haunt';
import { coopNearest } from '../../../farm/haunts/people';
import { soundsFrom } from '../../../farm/hearing';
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
const FEAR = 9;
const CLOSE = 1.6;

type Way = Pos & { why: 'foge' | 'passeia' | 'sai' };

/** Where the Saci is heading, and his next rest. */
const run = {
  wp: null as Way | null,
  /** seconds until the Saci chooses another point */
  wpT: 0,
  /** seconds until his next rest, and seconds left of the current one */
  descT: 9,
  descanso: 0,
  /** seconds for which an obstacle has blocked the Saci */
  stuckT: 0,
};

export const startRunning = () =>
  set(run, { wp: null, wpT: 0, descT: between(7, 10), descanso: 0, stuckT: 0 });

/** Returns the animals that the Saci can take: all except young ones. */
export const saciAlvos = () => animals.filter((a) => a !== SACI.a && !a.bb);

/** Offsets in radians from the wanted direction, in the order in which they are tried. */
const AROUND = [0, 0.5, -0.5, 1, -1, 1.6, -1.6, 2.4, -2.4];

/** Returns a point `far` metres away in the given direction, or in a similar one if that leaves the world. */
function saciRumo({ x, z }: Pos, angle: number, far: number): Pos {
  for (const off of AROUND) {
    const to = { x: x + far * Math.sin(angle + off), z: z + far * Math.cos(angle + off) };
    const on = { ...to };
    clampWorld(on);
    if (near(on, to.x, to.z, 1)) return on;
  }
  return HOUSE;
}

/** Returns a random point around the house. */
function saciPasseio(): Pos {
  const way = between(0, 2 * Math.PI);
  const far = between(10, 36);
  const to = { x: HOUSE.x + far * Math.sin(way), z: HOUSE.z + far * Math.cos(way) };
  clampWorld(to);
  return to;
}

/** Moves the Saci straight towards a point. Returns false if he is there. */
function saciAnda(s: Slime, { x, z }: Pos, speed: number, dt: number): boolean {
  const dx = x - s.pos.x;
  const dz = z - s.pos.z;
  const d = Math.hypot(dx, dz);
  if (d < 0.05) return false;
  const step = Math.min(d, speed * dt);
  s.pos.x += (dx / d) * step;
  s.pos.z += (dz / d) * step;
  s.yaw = lerpAngle(s.yaw, Math.atan2(dx, dz), damp(9, dt));
  return true;
}

const pens: (typeof buildObs)[number][] = [];

/** Keeps the Saci out of houses, trees and rocks. He can pass fences. */
function saciColide(pos: Pos) {
  pens.length = 0;
  for (const o of buildObs) if (o.yard && !o.broken) pens.push(o);
  for (const o of pens) o.broken = true;
  resolveObstacles(pos, 0.35, true);
  for (const o of pens) o.broken = false;
  clampWorld(pos);
}

/** Rate at which a push fades. */
const PUSH_DAMP = 9;

/** Updates the Saci for one frame. Not called on a guest's device. */
export function saciUpdate(s: Slime, dt: number): void {
  s.flash -= dt;
  s.cd -= dt;
  s.stun = Math.max(0, s.stun - dt);
  s.spawn = Math.min(1, s.spawn + 2 * dt);
  const push = damp(PUSH_DAMP, dt) / PUSH_DAMP;
  s.pos.x += s.kb.x * push;
  s.pos.z += s.kb.z * push;
  s.kb.x *= 1 - PUSH_DAMP * push;
  s.kb.z *= 1 - PUSH_DAMP * push;
  if (SACI.a && !animals.includes(SACI.a)) {
    SACI.a = null; // the animal was sold meanwhile
    leave(s, 3);
  }

  const { x, z } = s.pos;
  s.moving = s.stun <= 0 && act(s, dt);
  if (s.dying) return;
  const wanted = Math.hypot(s.pos.x - x, s.pos.z - z);
  saciColide(s.pos);
  const got = Math.hypot(s.pos.x - x, s.pos.z - z);
  run.stuckT = s.moving && got < 0.3 * wanted + 0.002 ? run.stuckT + dt : 0;
  if (run.stuckT > 0.5) {
    run.wp = null;
    run.stuckT = 0;
  }
  if (SACI.a) saciPuxa(s, SACI.a, dt, s.moving);
}

function leave(s: Slime, seconds: number) {
  s.fase = 'sai';
  s.saiT = seconds;
  run.wp = null;
}

/** Lets the Saci act according to the phase of his visit. Returns true if he moved. */
function act(s: Slime, dt: number): boolean {
  if (s.fase === 'foge') return flee(s, dt);
  if (s.fase === 'sai') return goAway(s, dt);
  return come(s, dt);
}

function come(s: Slime, dt: number): boolean {
  const open = saciAlvos();
  if (!s.alvo || !open.includes(s.alvo)) {
    const far = ({ pos }: Animal) => Math.hypot(pos.x - s.pos.x, pos.z - s.pos.z);
    s.alvo = nearest(open, far) ?? undefined;
  }
  const { alvo } = s;
  if (!alvo) {
    leave(s, 3);
    return false;
  }
  if (near(s.pos, alvo.pos.x, alvo.pos.z, animalOf(alvo.type).four ? 1.6 : 1.1)) {
    s.fase = 'foge';
    saciPega(alvo);
    return false;
  }
  return saciAnda(s, alvo.pos, SPEED.chega * s.spawn, dt);
}

function flee(s: Slime, dt: number): boolean {
  if (game.time > SACI.fim) leave(s, 3.5);
  const { x, z, d } = coopNearest(s.pos);
  if (run.descanso > 0) {
    run.descanso -= dt;
    if (d < CLOSE) run.descanso = Math.min(run.descanso, 0.6);
    s.yaw = lerpAngle(s.yaw, Math.atan2(x - s.pos.x, z - s.pos.z), damp(5, dt));
    return false;
  }
  run.descT -= dt;
  if (run.descT <= 0) {
    run.descT = between(8, 13);
    run.descanso = between(1.6, 2.5);
    soundsFrom(s.pos, 30, () => sfx.risada());
  }
  const why = d < FEAR ? 'foge' : 'passeia';
  run.wpT -= dt;
  const { wp } = run;
  const there = why === 'passeia' && wp && near(s.pos, wp.x, wp.z, 1);
  if (!wp || wp.why !== why || run.wpT <= 0 || there) {
    const away = Math.atan2(s.pos.x - x, s.pos.z - z) + between(-0.5, 0.5);
    const to = why === 'foge' ? saciRumo(s.pos, away, 9) : saciPasseio();
    run.wp = { ...to, why };
    run.wpT = why === 'foge' ? 0.7 : 6;
  }
  return saciAnda(s, run.wp ?? HOUSE, SPEED[why] * s.slow, dt);
}

function goAway(s: Slime, dt: number): boolean {
  s.saiT = (s.saiT ?? 0) - dt;
  if (s.saiT <= 0) {
    saciLeva(s);
    return false;
  }
  if (run.wp?.why !== 'sai') {
    const { x, z } = coopNearest(s.pos);
    const to = saciRumo(s.pos, Math.atan2(s.pos.x - x, s.pos.z - z), 30);
    run.wp = { ...to, why: 'sai' };
  }
  return saciAnda(s, run.wp, SPEED.sai, dt);
}

import { damp, lerpAngle } from '../../../engine/core/maths';
import { apart, type Pos } from '../../../engine/core/points';
import { between, chance } from '../../../engine/core/random';
import { isNight } from '../../../farm/clock';
import type { Slime } from '../../../farm/haunts/haunt';
import { navFree } from '../../../farm/nav/grid';
import { navGo } from '../../../farm/nav/walk';
import { farmText } from '../../../farm/news';
import { calmMode } from '../../../farm/night';
import { bestFoe, caoVivo, strikeFoe } from '../foes';
import { CAO, type Cao, caoFase, casinhaDe, giveUp, placeOf } from './dogs';
import { caoCai, caoMorre } from './falling';
import { caoLatido } from './voice';

/** Distance in metres beyond its radius to which a dog follows a haunt. */
const LEASH = 4;
/** Seconds for which a dog ignores a haunt that it couldn't reach. */
const SKIP = 5;
/** Health regained per second while there is no danger. */
const HEAL = 1.5;
/** Factors for the bite and the speed of a hungry dog. */
const HUNGRY = { bite: 0.5, speed: 0.7 };

/** How a dog strolls around its place: radius in metres, and speed in m/s. */
const DAY = { raio: 3.5, vel: 1.3 };
const WATCH = { raio: 6, vel: 2.2 };
const PUPPY = { raio: 2.5, vel: 2.4 };

/** True if dogs are on guard: at night, unless it is a calm one. */
export const onGuard = () => isNight() && !calmMode();

/** Returns the haunt that the dog should attack: one close to both the dog and its kennel. */
export const caoAlvo = (c: Cao, home: Pos): Slime | null =>
  bestFoe(c, ({ pos }) => {
    const out = apart(pos, home);
    return out <= CAO.raio ? apart(pos, c.pos) + 0.3 * out : Infinity;
  });

/** Updates a dog for one frame. */
export function caoTick(c: Cao, dt: number): void {
  const home = placeOf(c);
  c.moving = 0;
  if (c.down) {
    c.downT -= dt;
    if (c.downT <= 0) caoMorre(c);
    return;
  }
  c.latT -= dt;
  c.mordT -= dt;
  c.revT -= dt;
  if (!onGuard()) {
    c.alvo = null;
    c.hp = Math.min(caoFase(c).vida, c.hp + HEAL * dt);
    caoPasseia(c, home, DAY, dt);
    return;
  }
  const held = c.alvo && caoVivo(c.alvo) && apart(c.alvo.pos, home) <= CAO.raio + LEASH;
  if (!held) c.alvo = caoAlvo(c, home);
  if (!c.alvo) {
    caoPasseia(c, home, WATCH, dt);
    return;
  }
  barks(c);
  if (caoFase(c).dano) fight(c, c.alvo, dt);
  else {
    caoPasseia(c, home, PUPPY, dt);
    face(c, c.alvo.pos, 8, dt);
  }
}

/** Lets the dog bark every few seconds. */
export function barks(c: Cao): void {
  if (c.latT > 0) return;
  caoLatido(c);
  c.latT = between(2.2, 3.7);
}

function face(c: Cao, { x, z }: Pos, rate: number, dt: number) {
  c.yaw = lerpAngle(c.yaw, Math.atan2(x - c.pos.x, z - c.pos.z), damp(rate, dt));
}

/** Chases a haunt and bites it. */
function fight(c: Cao, s: Slime, dt: number) {
  const { pos, K } = s;
  const reach = 0.85 + 0.35 * K.scale;
  const d = apart(pos, c.pos);
  const fed = c.comeu > 0;
  if (d > reach + 0.5) {
    const speed = CAO.vel * (fed ? 1 : HUNGRY.speed);
    if (navGo(c, pos.x, pos.z, reach, dt, speed) === 'fail') giveUp(c, SKIP);
    return;
  }
  face(c, pos, 12, dt);
  if (c.mordT <= 0) {
    c.mordT = CAO.mordida;
    c.lunge = 1;
    const bite = caoFase(c).dano * (fed ? 1 : HUNGRY.bite);
    if (strikeFoe(s, c.pos, Math.max(1, Math.round(bite)), 3)) {
      c.alvo = null;
      return;
    }
  }
  if (c.revT > 0 || d >= reach + 0.9) return;
  c.revT = CAO.revide;
  const lost = Math.round(0.7 * K.dmg);
  c.hp -= lost;
  farmText(c.pos, 1.2, `-${lost}`, 'hurt');
  if (c.hp <= 0) caoCai(c);
}

/** Lets the dog stroll around its place. By day it sometimes rests for a while. */
function caoPasseia(c: Cao, home: Pos, { raio, vel }: typeof DAY, dt: number) {
  c.passeioT -= dt;
  if (!c.passeio || c.passeioT <= 0) {
    const naps = !onGuard() && chance.next() < 0.2;
    c.passeio = wantsFood(c) ?? freeNear(home, raio);
    c.passeioT = naps ? between(16, 30) : between(2.5, 6.5);
    c.nav = null;
  }
  const { x, z } = c.passeio;
  if (apart(c.pos, c.passeio) > 0.35) navGo(c, x, z, 0.3, dt, vel);
}

/** Returns the place in front of the empty bowl, where a hungry dog often waits, or null. */
function wantsFood(c: Cao): Pos | null {
  const b = casinhaDe(c);
  if (c.comeu || !b || onGuard() || chance.next() < 0.5) return null;
  const { x, z } = placeOf(c);
  const at = { x: x + 0.2 * (b.x - x), z: z + 0.2 * (b.z - z) };
  return navFree(at.x, at.z) ? at : null;
}

function freeNear({ x, z }: Pos, raio: number): Pos {
  for (let n = 0; n < 8; n++) {
    const way = between(0, 2 * Math.PI);
    const d = between(0.5, 0.5 + raio);
    const at = { x: x + d * Math.sin(way), z: z + d * Math.cos(way) };
    if (navFree(at.x, at.z)) return at;
  }
  return { x, z };
}

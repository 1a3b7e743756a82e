import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { type AnimalRig, turnPart } from '../../engine/models/rigs';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { player } from '../../farm/player';

/** Idle movements of an animal that stands. */
interface Idle {
  /** seconds until the next movement */
  t: number;
  /** seconds since the current movement began */
  q: number;
  /** current movement: "cisca" pecks, "olha" looks around */
  modo: '' | 'cisca' | 'olha';
  /** length of the current movement, in seconds */
  dur: number;
  /** angle to which the head turns when looking around, in radians */
  oy: number;
  /** random phase, so that neighbours don't move alike, in radians */
  fase: number;
}

declare module '../../farm/animals/animals' {
  interface Animal {
    v?: Idle;
  }
}

/** Distance in metres from the player within which animals have idle movements. */
const IDLE_DISTANCE = 26;
const random = Math.random;

const newIdle = (): Idle => ({
  t: 1 + 4 * random(),
  q: 0,
  modo: '',
  dur: 1,
  oy: 0,
  fase: 6.283 * random(),
});

/** Animates animals near the player: they peck, graze, chew and look around, and breathe in their sleep. */
export function ambBichos(dt: number): void {
  if (dt <= 0 || game.state === 'menu') return;
  const { x, z } = player.pos;
  for (const a of animals) {
    if (!a.seen || Math.abs(a.pos.x - x) > IDLE_DISTANCE || Math.abs(a.pos.z - z) > IDLE_DISTANCE)
      continue;
    a.v ??= newIdle();
    const four = !!animalOf(a.type).four;
    if (a.asleep) animateSleep(a.rig, a.v);
    else if (a.moving > 0.3) animateWalk(a, a.v, four, dt);
    else animateStanding(a, a.v, four, dt);
  }
}

/** Turns a part towards an angle by a share of what is left. Does nothing if the part is there, as most parts are. */
function ease({ rotation }: Object3D, axis: 'x' | 'y' | 'z', goal: number, share: number) {
  const left = goal - rotation[axis];
  if (Math.abs(left) > 0.001) rotation[axis] += left * share;
}

function animateSleep({ root, body, head }: AnimalRig, v: Idle) {
  turnPart(root, 'z', 0);
  turnPart(body, 'z', 0.012 * Math.sin(1.1 * game.time + v.fase));
  ease(head, 'y', 0, 0.1);
  turnPart(head, 'z', 0);
  v.modo = '';
}

/** Rolls the animal from side to side as it walks. */
function roll({ rig, walk, moving }: Animal, four: boolean) {
  if (four) turnPart(rig.body, 'z', 0.035 * Math.sin(walk) * moving);
  else turnPart(rig.root, 'z', 0.09 * Math.sin(walk) * moving);
}

function animateWalk(a: Animal, v: Idle, four: boolean, dt: number) {
  const { head, body } = a.rig;
  const c = Math.min(1, 9 * dt);
  roll(a, four);
  v.modo = '';
  v.t = 0.6 + 2.2 * random();
  ease(head, 'y', 0, c);
  ease(head, 'z', 0, c);
  if (four) return;
  ease(head, 'x', 0, c);
  ease(body, 'x', 0, c);
}

function animateStanding(a: Animal, v: Idle, four: boolean, dt: number) {
  const { head, body } = a.rig;
  const { time } = game;
  roll(a, four);
  v.t -= dt;
  if (v.t <= 0 && !v.modo) startMovement(v, four);
  v.q += dt;
  if (v.modo === 'cisca') {
    const s = Math.max(0, Math.sin(9 * v.q));
    head.rotation.x = 0.25 + 0.75 * s;
    body.rotation.x = 0.12 + 0.12 * s;
    ease(head, 'y', 0, Math.min(1, 9 * dt));
    endMovement(v, 1.5 + 4 * random());
    return;
  }
  const looks = v.modo === 'olha';
  const k = Math.min(1, (looks ? 5 : 4) * dt);
  if (!four) {
    ease(head, 'x', 0, k);
    ease(body, 'x', 0, k);
  }
  if (looks) {
    ease(head, 'y', v.oy, k);
    ease(head, 'z', 0, k);
    // the head comes up from the grass
    if (four) head.rotation.x = -0.05 + 0.03 * Math.sin(1.3 * time + v.fase);
    endMovement(v, 2 + 5 * random());
  } else if (four) {
    ease(head, 'y', 0, k);
    head.rotation.z = 0.045 * Math.sin(7 * time + v.fase);
  } else turnPart(head, 'y', 0.12 * Math.sin(0.9 * time + v.fase));
}

function startMovement(v: Idle, four: boolean) {
  v.modo = !four && random() < 0.62 ? 'cisca' : 'olha';
  v.q = 0;
  v.oy = (2 * random() - 1) * (four ? 0.55 : 0.85);
  v.dur = v.modo === 'cisca' ? 0.9 + 0.9 * random() : 1.4 + 2.2 * random();
}

/** Ends a movement that has lasted long enough. The next one begins after `t` seconds. */
function endMovement(v: Idle, t: number) {
  if (v.q < v.dur) return;
  v.modo = '';
  v.t = t;
}

import '../sounds';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { seu } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { CROPS } from '../../engine/world/crop-kinds';
import { navTarget } from '../../engine/world/gates';
import { removeCrop } from '../beds';
import { isNight } from '../clock';
import { netMode } from '../deed';
import { soundsFrom } from '../hearing';
import { news } from '../news';
import { calmMode, clearHaunts } from '../night';
import { hurtAnimal } from './bites';
import { arrivals } from './coming';
import { beastBodies, bodiesRelax, keepOut } from './crowd';
import { feel, heading } from './detour';
import { goalOk, pickGoal, targetOf } from './goals';
import { alive, beastFlee, removeSlime, type Slime, type SlimeGoal, slimes } from './haunt';
import { hurtPlayer } from './hurt';
import { BEAST_SPEED, kindName } from './kinds';
import { coopHurt, coopNearest, coopSlimes } from './people';
import { updateQueen } from './queen';
import { followsFar, VAIN, wayRound } from './way-round';

/** Lets a haunt that no opening lets in hit the fence, on its way to a point. */
export const fenceBeast = hook((_s: Slime, _dt: number, _x: number, _z: number): void => {});
/** The way round to the entrance of a pen whose fence lies before a point. */
export const penNav = hook((_s: Slime, _x: number, _z: number): Pos | null => null);
/** A whole pen fence stands between two points. */
export const penBlocks = hook((_a: Pos, _b: Pos): unknown => null);

/** Seconds that a plant lasts, and between two bites at an animal. */
const MEAL = 2.2;
const BITE = 1.5;
/** Seconds of a blow, and until the next one may begin. */
const STRIKE = 0.28;
const REST = 1.1;
/** How fast it throws itself forward, in m/s, and how fast any push dies away. */
const LUNGE = 3.2;
const PUSH_DAMP = 9;
/** Seconds without coming nearer, after which it looks for a way, and gives a goal up. */
const SWINGS = 2;
const PATIENCE = 3.5;

/** Moves the haunts of the night on. */
export const updateSlimes = hook((dt: number): void => {
  if (netMode() === 'guest') {
    coopSlimes(dt);
    return;
  }
  if (calmMode()) {
    clearHaunts();
    return;
  }
  if (isNight()) {
    arrivals(dt);
    updateQueen(dt);
  }
  for (let i = 0; i < slimes.length; ) {
    const s = slimes[i] as Slime;
    live(s, dt);
    // it may have gone, and the next have taken its place
    if (slimes[i] === s) i++;
  }
  bodiesRelax();
});

function live(s: Slime, dt: number) {
  s.flash -= dt;
  s.cd -= dt;
  s.stun = Math.max(0, s.stun - dt);
  s.strikeT = Math.max(0, s.strikeT - dt);
  s.moving = s.eating = false;
  if (!alive(s)) {
    if (beastFlee(s, dt)) removeSlime(s);
    return;
  }
  s.spawn = Math.min(1, s.spawn + 2 * dt);
  lookAround(s, dt);

  const { x, z, d, id } = coopNearest(s.pos);
  const chases = !s.goal || d < s.K.aggro + followsFar(s);
  const toX = chases ? x : (s.goal as SlimeGoal).x;
  const toZ = chases ? z : (s.goal as SlimeGoal).z;
  const push = damp(PUSH_DAMP, dt) / PUSH_DAMP;
  s.pos.x += s.kb.x * push;
  s.pos.z += s.kb.z * push;
  const left = Math.exp(-PUSH_DAMP * dt);
  s.kb.x *= left;
  s.kb.z *= left;

  if (s.stun > 0) s.wind = s.eatT = 0;
  else if (s.wind > 0) drawBack(s, dt);
  else if (chases || !feed(s, s.goal as SlimeGoal, dt)) {
    s.eatT = 0;
    if (chases && d < reachP(s) && s.cd <= 0 && !s.bite && exposed(id)) {
      s.wind = s.K.wind || 0.5;
    }
    const stands = s.wind > 0 || s.bite !== null || (chases && waits(s, d, x, z));
    walk(s, toX, toZ, chases, stands ? 0 : chases ? 1 : 0.8, dt);
  } else s.guide = undefined; // it has arrived
  if (!s.moving) {
    beastBodies(s);
    keepOut(s);
  }
  fenceBeast(s, dt, toX, toZ);
  keepGoing(s, chases, dt);
}

/** An open window protects only who looks at it. */
const exposed = (id: string | null) => id !== null || game.state === 'playing';

/** How near a person must be for a blow, in metres. */
const reachP = ({ K }: Slime) => 0.55 + 0.45 * K.scale;

/** It is close enough to a person; before a house where somebody hides, a crowd stands in a ring. */
const waits = (s: Slime, d: number, x: number, z: number) =>
  d < 99 ? d < 0.85 * reachP(s) : Math.hypot(x - s.pos.x, z - s.pos.z) < 2 + (s.nid % 5);

/** Now and then it looks for what it wants; at once, when that is gone. */
function lookAround(s: Slime, dt: number) {
  s.goalT -= dt;
  const ok = s.goal !== null && goalOk(s.goal);
  if (s.goalT > 0 && (ok || !s.goal)) return;
  s.goalT = between(0.8, 1.4);
  if (ok) return;
  const before = s.goal;
  s.goal = pickGoal(s);
  if (s.goal === before) return; // still nothing but people
  s.bestD = Infinity;
  s.stuckT = 0;
}

const turnTo = (s: Slime, dx: number, dz: number, rate: number, dt: number) => {
  s.yaw = lerpAngle(s.yaw, Math.atan2(dx, dz), damp(rate, dt));
};

/** Draws back before a blow, and strikes at whoever is still there. */
function drawBack(s: Slime, dt: number) {
  const { pos } = s;
  s.eatT = 0;
  s.wind -= dt;
  const { x, z, d, id } = coopNearest(pos);
  turnTo(s, x - pos.x, z - pos.z, 10, dt);
  if (s.wind > 0) return;
  s.wind = 0;
  s.strikeT = STRIKE;
  s.cd = REST;
  s.kb.x += Math.sin(s.yaw) * LUNGE;
  s.kb.z += Math.cos(s.yaw) * LUNGE;
  if (d >= reachP(s) + 0.45 || s.bite || !exposed(id)) return;
  if (id === null) hurtPlayer(s.K.dmg, pos);
  else coopHurt(id, s.K.dmg, pos);
}

/** Spoils the plant or bites the animal that it has reached; false when it isn't there yet. */
function feed(s: Slime, goal: SlimeGoal, dt: number): boolean {
  const { pos, K } = s;
  const dx = goal.x - pos.x;
  const dz = goal.z - pos.z;
  const far = Math.hypot(dx, dz);
  if (goal.kind === 'crop') {
    if (far >= 0.7) return false;
    s.eating = true;
    s.eatT += dt;
    if (s.eatT > MEAL) spoil(s, goal);
    return true;
  }
  if (far >= 1.4 + 0.4 * K.scale || penBlocks(pos, goal)) return false;
  s.eating = true;
  turnTo(s, dx, dz, 8, dt);
  s.eatT += dt;
  if (s.eatT > BITE) {
    s.eatT = 0;
    hurtAnimal(goal.a, Math.round(0.8 * K.dmg), s);
  }
  return true;
}

function spoil(s: Slime, { tl }: SlimeGoal & { kind: 'crop' }) {
  const name = tl.crop ? CROPS[tl.crop.type].name.toLowerCase() : '';
  removeCrop(tl);
  s.eatT = 0;
  s.goal = null;
  soundsFrom(s.pos, 40, () => sfx.eat());
  news(`${kindName(s.K)} estragou ${seu(name)} ${name}!`);
}

/** Where the step under way began. */
const from = { x: 0, z: 0 };

/** Turns to the next point of its way, and takes a step towards it at a share of its speed. */
function walk(s: Slime, x: number, z: number, chases: boolean, pace: number, dt: number) {
  const { pos, K } = s;
  const way = navTarget(pos, x, z, true);
  s.left = way.left;
  const pen = way.x === x && way.z === z ? penNav(s, x, z) : null;
  const round = wayRound(s, pen ?? way, x, z, chases) ?? pen;
  s.penWay = round !== null;
  const { x: nx, z: nz } = round ?? way;
  const dx = nx - pos.x;
  const dz = nz - pos.z;
  const far = Math.hypot(dx, dz);
  if (far < 0.01) return;
  const straight = Math.atan2(dx, dz);
  const yaw = s.guide && round ? straight : heading(s.round, straight);
  s.yaw = lerpAngle(s.yaw, yaw, damp(6, dt));
  if (!pace) return;
  const step = Math.min(far, BEAST_SPEED * K.speed * pace * s.spawn * s.slow * dt);
  from.x = pos.x;
  from.z = pos.z;
  pos.x += Math.sin(yaw) * step;
  pos.z += Math.cos(yaw) * step;
  s.moving = true;
  beastBodies(s);
  keepOut(s);
  feel(s.round, from, pos, yaw, step, dt);
}

/** Looks for a way to what it can't come nearer to, and gives it up if there is none. */
function keepGoing(s: Slime, chases: boolean, dt: number) {
  const stands = s.stuckT === Infinity || !s.moving;
  if (s.bite || s.eating || s.penWay || (chases && stands)) {
    s.stuckT = 0;
    s.bestD = Infinity;
    return;
  }
  if (s.left < s.bestD - 0.3) {
    s.bestD = s.left;
    s.stuckT = 0;
    return;
  }
  const before = s.stuckT;
  s.stuckT += dt;
  // it can swing to and fro without running into anything
  if (before < SWINGS && s.stuckT >= SWINGS) s.round.tries = Math.max(VAIN, s.round.tries);
  if (!s.goal || chases || s.stuckT <= PATIENCE) return;
  s.skip = targetOf(s.goal);
  s.goal = null;
  s.goalT = 0;
  s.stuckT = 0;
  s.bestD = Infinity;
}

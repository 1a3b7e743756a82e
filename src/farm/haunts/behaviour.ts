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

/** Lets a haunt attack the fence that separates it from a point, if no opening leads there. */
export const fenceBeast = hook((_s: Slime, _dt: number, _x: number, _z: number): void => {});
/** Returns the next point on the way through a pen's entrance, if the pen's fence separates the haunt from a point. */
export const penNav = hook((_s: Slime, _x: number, _z: number): Pos | null => null);
/** Truthy if an unbroken fence of a pen separates two points. */
export const penBlocks = hook((_a: Pos, _b: Pos): unknown => null);

/** Seconds that a haunt takes to eat a plant. */
const MEAL = 2.2;
/** Seconds between two bites at an animal. */
const BITE = 1.5;
/** Duration of a blow, in seconds. */
const STRIKE = 0.28;
/** Seconds between two blows. */
const REST = 1.1;
/** Speed at which a haunt throws itself forward, in metres per second. */
const LUNGE = 3.2;
/** Rate at which the speed of a push decays, per second. */
const PUSH_DAMP = 9;
/** Seconds without progress after which a haunt searches for a path. */
const SWINGS = 2;
/** Seconds without progress after which a haunt gives up its goal. */
const PATIENCE = 3.5;

/** Simulates all haunts. Guests receive them from the host. */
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
    // if this haunt was removed, the next haunt is now at this index
    if (slimes[i] === s) i++;
  }
  bodiesRelax();
});

/** Simulates one haunt for a frame. */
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

/** True if this player can be hit. An open panel protects only the player on this device, whose id is null. */
const exposed = (id: string | null) => id !== null || game.state === 'playing';

/** Returns the distance at which a haunt can hit a player, in metres. */
const reachP = ({ K }: Slime) => 0.55 + 0.45 * K.scale;

/**
 * True if the haunt is close enough to stop. If all players are indoors, haunts wait in a loose ring around the house.
 */
const waits = (s: Slime, d: number, x: number, z: number) =>
  d < 99 ? d < 0.85 * reachP(s) : Math.hypot(x - s.pos.x, z - s.pos.z) < 2 + (s.nid % 5);

/** Looks for a new goal from time to time, or at once when the present one is gone. */
function lookAround(s: Slime, dt: number) {
  s.goalT -= dt;
  const ok = s.goal !== null && goalOk(s.goal);
  if (s.goalT > 0 && (ok || !s.goal)) return;
  s.goalT = between(0.8, 1.4);
  if (ok) return;
  const before = s.goal;
  s.goal = pickGoal(s);
  if (s.goal === before) return; // there is still nothing to attack but players
  s.bestD = Infinity;
  s.stuckT = 0;
}

const turnTo = (s: Slime, dx: number, dz: number, rate: number, dt: number) => {
  s.yaw = lerpAngle(s.yaw, Math.atan2(dx, dz), damp(rate, dt));
};

/** Draws back, then strikes. The blow hits only a player who is still near. */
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

/** Eats the plant or bites the animal that the haunt has reached. Returns false if it isn't there yet. */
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

/** Removes a plant that was eaten, and tells the player. */
function spoil(s: Slime, { tl }: SlimeGoal & { kind: 'crop' }) {
  const name = tl.crop ? CROPS[tl.crop.type].name.toLowerCase() : '';
  removeCrop(tl);
  s.eatT = 0;
  s.goal = null;
  soundsFrom(s.pos, 40, () => sfx.eat());
  news(`${kindName(s.K)} estragou ${seu(name)} ${name}!`);
}

/** Where the haunt stood before its current step. */
const from = { x: 0, z: 0 };

/** Moves a haunt one step towards (x, z), around obstacles. `pace` is the share of its full speed. */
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

/** Checks the haunt's progress. Without any, the haunt first searches for a path, then gives up its goal. */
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
  // a haunt that swings to and fro touches nothing, so no failed detours were counted
  if (before < SWINGS && s.stuckT >= SWINGS) s.round.tries = Math.max(VAIN, s.round.tries);
  if (!s.goal || chases || s.stuckT <= PATIENCE) return;
  s.skip = targetOf(s.goal);
  s.goal = null;
  s.goalT = 0;
  s.stuckT = 0;
  s.bestD = Infinity;
}

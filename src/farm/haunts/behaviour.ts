import '../sounds';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { seu } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { CROPS } from '../../engine/world/crop-kinds';
import { navTarget } from '../../engine/world/gates';
import { removeCrop } from '../beds';
import { isNight } from '../clock';
import { netMode } from '../deed';
import { playFrom } from '../hearing';
import { news } from '../news';
import { calmMode, clearHaunts } from '../night';
import { hurtAnimal } from './bites';
import { spawnHaunts } from './coming';
import { beastBodies, bodiesRelax, pushOutOfObstacles } from './crowd';
import { heading, updateDetour } from './detour';
import { goalOk, goalTarget, pickGoal } from './goals';
import { beastFlee, isAlive, removeSlime, type Slime, type SlimeGoal, slimes } from './haunt';
import { hurtPlayer } from './hurt';
import { BEAST_SPEED, kindName } from './kinds';
import { coopHurt, coopNearest, coopSlimes } from './people';
import { updateQueen } from './queen';
import { extraChaseDistance, MAX_FAILED_DETOURS, nextPathPoint } from './way-round';

/** Lets a haunt attack the fence that separates it from a point, if no opening leads there. */
export const fenceBeast = hook((_s: Slime, _dt: number, _x: number, _z: number): void => {});
/** Returns the next point on the way through a pen's entrance, if the pen's fence separates the haunt from a point. */
export const penNav = hook((_s: Slime, _x: number, _z: number): Pos | null => null);
/** Truthy if an unbroken fence of a pen separates two points. */
export const penBlocks = hook((_a: Pos, _b: Pos): unknown => null);

/** Seconds that a haunt takes to eat a plant. */
const EATING_TIME = 2.2;
/** Seconds between two bites at an animal. */
const BITE_INTERVAL = 1.5;
/** Duration of a blow, in seconds. */
const STRIKE_TIME = 0.28;
/** Seconds between two blows. */
const STRIKE_INTERVAL = 1.1;
/** Speed at which a haunt throws itself forward, in metres per second. */
const LUNGE_SPEED = 3.2;
/** Rate at which the speed of a push decays, per second. */
const PUSH_DAMPING = 9;
/** Seconds without progress after which a haunt searches for a path. */
const PATH_SEARCH_DELAY = 2;
/** Seconds without progress after which a haunt gives up its goal. */
const GIVE_UP_TIME = 3.5;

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
    spawnHaunts(dt);
    updateQueen(dt);
  }
  for (let i = 0; i < slimes.length; ) {
    const haunt = slimes[i] as Slime;
    simulateHaunt(haunt, dt);
    // if this haunt was removed, the next haunt is now at this index
    if (slimes[i] === haunt) i++;
  }
  bodiesRelax();
});

/** Simulates one haunt for a frame. */
function simulateHaunt(haunt: Slime, dt: number) {
  haunt.flash -= dt;
  haunt.cd -= dt;
  haunt.stun = Math.max(0, haunt.stun - dt);
  haunt.strikeT = Math.max(0, haunt.strikeT - dt);
  haunt.moving = haunt.eating = false;
  if (!isAlive(haunt)) {
    if (beastFlee(haunt, dt)) removeSlime(haunt);
    return;
  }
  haunt.spawn = Math.min(1, haunt.spawn + 2 * dt);
  updateGoal(haunt, dt);

  const { x, z, d: distance, id } = coopNearest(haunt.pos);
  const isChasing = !haunt.goal || distance < haunt.K.aggro + extraChaseDistance(haunt);
  const toX = isChasing ? x : (haunt.goal as SlimeGoal).x;
  const toZ = isChasing ? z : (haunt.goal as SlimeGoal).z;
  const push = damp(PUSH_DAMPING, dt) / PUSH_DAMPING;
  haunt.pos.x += haunt.kb.x * push;
  haunt.pos.z += haunt.kb.z * push;
  const left = Math.exp(-PUSH_DAMPING * dt);
  haunt.kb.x *= left;
  haunt.kb.z *= left;

  if (haunt.stun > 0) haunt.wind = haunt.eatT = 0;
  else if (haunt.wind > 0) drawBack(haunt, dt);
  else if (isChasing || !attackGoal(haunt, haunt.goal as SlimeGoal, dt)) {
    haunt.eatT = 0;
    if (
      isChasing &&
      distance < playerReach(haunt) &&
      haunt.cd <= 0 &&
      !haunt.bite &&
      canBeHit(id)
    ) {
      haunt.wind = haunt.K.wind || 0.5;
    }
    const isStanding =
      haunt.wind > 0 || haunt.bite !== null || (isChasing && shouldWait(haunt, distance, x, z));
    walkTowards(haunt, toX, toZ, isChasing, isStanding ? 0 : isChasing ? 1 : 0.8, dt);
  } else haunt.guide = undefined; // it has arrived
  if (!haunt.moving) {
    beastBodies(haunt);
    pushOutOfObstacles(haunt);
  }
  fenceBeast(haunt, dt, toX, toZ);
  checkProgress(haunt, isChasing, dt);
}

/** True if this player can be hit. An open panel protects only the player on this device, whose id is null. */
const canBeHit = (id: string | null) => id !== null || game.state === 'playing';

/** Returns the distance at which a haunt can hit a player, in metres. */
const playerReach = ({ K }: Slime) => 0.55 + 0.45 * K.scale;

/**
 * True if the haunt is close enough to stop. If all players are indoors, haunts wait in a loose ring around the house.
 */
const shouldWait = (haunt: Slime, distance: number, x: number, z: number) =>
  distance < 99
    ? distance < 0.85 * playerReach(haunt)
    : Math.hypot(x - haunt.pos.x, z - haunt.pos.z) < 2 + (haunt.nid % 5);

/** Looks for a new goal from time to time, or at once when the present one is gone. */
function updateGoal(haunt: Slime, dt: number) {
  haunt.goalT -= dt;
  const isValid = haunt.goal !== null && goalOk(haunt.goal);
  if (haunt.goalT > 0 && (isValid || !haunt.goal)) return;
  haunt.goalT = randomBetween(0.8, 1.4);
  if (isValid) return;
  const before = haunt.goal;
  haunt.goal = pickGoal(haunt);
  if (haunt.goal === before) return; // there is still nothing to attack but players
  haunt.bestD = Infinity;
  haunt.stuckT = 0;
}

const turnTo = (haunt: Slime, dx: number, dz: number, rate: number, dt: number) => {
  haunt.yaw = lerpAngle(haunt.yaw, Math.atan2(dx, dz), damp(rate, dt));
};

/** Draws back, then strikes. The blow hits only a player who is still near. */
function drawBack(haunt: Slime, dt: number) {
  const { pos } = haunt;
  haunt.eatT = 0;
  haunt.wind -= dt;
  const { x, z, d: distance, id } = coopNearest(pos);
  turnTo(haunt, x - pos.x, z - pos.z, 10, dt);
  if (haunt.wind > 0) return;
  haunt.wind = 0;
  haunt.strikeT = STRIKE_TIME;
  haunt.cd = STRIKE_INTERVAL;
  haunt.kb.x += Math.sin(haunt.yaw) * LUNGE_SPEED;
  haunt.kb.z += Math.cos(haunt.yaw) * LUNGE_SPEED;
  if (distance >= playerReach(haunt) + 0.45 || haunt.bite || !canBeHit(id)) return;
  if (id === null) hurtPlayer(haunt.K.dmg, pos);
  else coopHurt(id, haunt.K.dmg, pos);
}

/** Eats the plant or bites the animal that the haunt has reached. Returns false if it isn't there yet. */
function attackGoal(haunt: Slime, goal: SlimeGoal, dt: number): boolean {
  const { pos, K } = haunt;
  const dx = goal.x - pos.x;
  const dz = goal.z - pos.z;
  const distance = Math.hypot(dx, dz);
  if (goal.kind === 'crop') {
    if (distance >= 0.7) return false;
    haunt.eating = true;
    haunt.eatT += dt;
    if (haunt.eatT > EATING_TIME) destroyPlant(haunt, goal);
    return true;
  }
  if (distance >= 1.4 + 0.4 * K.scale || penBlocks(pos, goal)) return false;
  haunt.eating = true;
  turnTo(haunt, dx, dz, 8, dt);
  haunt.eatT += dt;
  if (haunt.eatT > BITE_INTERVAL) {
    haunt.eatT = 0;
    hurtAnimal(goal.a, Math.round(0.8 * K.dmg), haunt);
  }
  return true;
}

/** Removes a plant that was eaten, and tells the player. */
function destroyPlant(haunt: Slime, { tl }: SlimeGoal & { kind: 'crop' }) {
  const name = tl.crop ? CROPS[tl.crop.type].name.toLowerCase() : '';
  removeCrop(tl);
  haunt.eatT = 0;
  haunt.goal = null;
  playFrom(haunt.pos, 40, () => sfx.eat());
  news(`${kindName(haunt.K)} estragou ${seu(name)} ${name}!`);
}

/** Where the haunt stood before its current step. */
const previous = { x: 0, z: 0 };

/** Moves a haunt one step towards (x, z), around obstacles. `pace` is the share of its full speed. */
function walkTowards(
  haunt: Slime,
  x: number,
  z: number,
  isChasing: boolean,
  pace: number,
  dt: number,
) {
  const { pos, K } = haunt;
  const corner = navTarget(pos, x, z, true);
  haunt.left = corner.left;
  const pen = corner.x === x && corner.z === z ? penNav(haunt, x, z) : null;
  const detourPoint = nextPathPoint(haunt, pen ?? corner, x, z, isChasing) ?? pen;
  haunt.penWay = detourPoint !== null;
  const { x: nx, z: nz } = detourPoint ?? corner;
  const dx = nx - pos.x;
  const dz = nz - pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < 0.01) return;
  const goalDirection = Math.atan2(dx, dz);
  const yaw = haunt.guide && detourPoint ? goalDirection : heading(haunt.round, goalDirection);
  haunt.yaw = lerpAngle(haunt.yaw, yaw, damp(6, dt));
  if (!pace) return;
  const step = Math.min(distance, BEAST_SPEED * K.speed * pace * haunt.spawn * haunt.slow * dt);
  previous.x = pos.x;
  previous.z = pos.z;
  pos.x += Math.sin(yaw) * step;
  pos.z += Math.cos(yaw) * step;
  haunt.moving = true;
  beastBodies(haunt);
  pushOutOfObstacles(haunt);
  updateDetour(haunt.round, previous, pos, yaw, step, dt);
}

/** Checks the haunt's progress. Without any, the haunt first searches for a path, then gives up its goal. */
function checkProgress(haunt: Slime, isChasing: boolean, dt: number) {
  const isStanding = haunt.stuckT === Infinity || !haunt.moving;
  if (haunt.bite || haunt.eating || haunt.penWay || (isChasing && isStanding)) {
    haunt.stuckT = 0;
    haunt.bestD = Infinity;
    return;
  }
  if (haunt.left < haunt.bestD - 0.3) {
    haunt.bestD = haunt.left;
    haunt.stuckT = 0;
    return;
  }
  const before = haunt.stuckT;
  haunt.stuckT += dt;
  // a haunt that swings to and fro touches nothing, so no failed detours were counted
  if (before < PATH_SEARCH_DELAY && haunt.stuckT >= PATH_SEARCH_DELAY)
    haunt.round.tries = Math.max(MAX_FAILED_DETOURS, haunt.round.tries);
  if (!haunt.goal || isChasing || haunt.stuckT <= GIVE_UP_TIME) return;
  haunt.skip = goalTarget(haunt.goal);
  haunt.goal = null;
  haunt.goalT = 0;
  haunt.stuckT = 0;
  haunt.bestD = Infinity;
}

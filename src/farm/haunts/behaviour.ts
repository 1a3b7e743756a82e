import '../sounds';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { damp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { possessiveOf } from '../../engine/core/texts';
import { sfx } from '../../engine/sound/sfx';
import { CROPS } from '../../engine/world/crop-kinds';
import { navTarget } from '../../engine/world/gates';
import { removeCrop } from '../beds';
import { isNight } from '../clock';
import { multiplayerRole } from '../deed';
import { showNews } from '../news';
import { calmMode, clearHaunts } from '../night';
import { playSoundsAt } from '../spatial-sound';
import { hurtAnimal } from './bites';
import { beastBodies, bodiesRelax, pushOutOfObstacles } from './collisions';
import { updateDetour, walkingDirection } from './detour';
import { goalOk, pickGoal, preyOfGoal } from './goals';
import { beastFlee, isAlive, removeHaunt, type Slime, type SlimeGoal, slimes } from './haunt';
import { hurtPlayer } from './hurt';
import { BEAST_SPEED, kindName } from './kinds';
import { DETOURS_BEFORE_PATH_SEARCH, extraChaseDistance, nextPathPoint } from './obstacle-path';
import { updateQueen } from './queen';
import { spawnHaunts } from './spawning';
import { coopHurt, coopNearest, coopSlimes } from './target-player';

// The next three functions are implemented by the fence module.

/** Lets a haunt (night creature) attack the fence between it and a point, if no opening leads to the point. */
export const fenceBeast = hook((_haunt: Slime, _dt: number, _x: number, _z: number): void => {});
/** Returns where a haunt walks next to reach (x, z) through a pen's entrance; null if it doesn't go through one. */
export const penNav = hook((_haunt: Slime, _x: number, _z: number): Pos | null => null);
/** Returns a truthy value if an unbroken pen's fence separates two points. A haunt can't bite an animal through it. */
export const penBlocks = hook((_from: Pos, _to: Pos): unknown => null);

/** Seconds that a haunt takes to eat a plant. */
const EATING_TIME = 2.2;
/** Seconds between two bites at an animal. */
const BITE_INTERVAL = 1.5;
/** Duration of a haunt's blow, in seconds. */
const STRIKE_TIME = 0.28;
/** Seconds between two blows of a haunt. */
const STRIKE_INTERVAL = 1.1;
/** Speed at which a haunt throws itself forward when it strikes, in metres per second. */
const LUNGE_SPEED = 3.2;
/** Rate at which a haunt that was pushed slows down, per second. */
const PUSH_DAMPING = 9;
/** Seconds without progress after which a haunt searches for a path. */
const PATH_SEARCH_DELAY = 2;
/** Seconds without progress after which a haunt gives up its goal. */
const GIVE_UP_TIME = 3.5;

/** Simulates all haunts (night creatures). A guest's device receives them from the host instead. */
export const updateSlimes = hook((dt: number): void => {
  if (multiplayerRole() === 'guest') {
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
  haunt.cooldown -= dt;
  haunt.stunTime = Math.max(0, haunt.stunTime - dt);
  haunt.strikeTime = Math.max(0, haunt.strikeTime - dt);
  haunt.isMoving = haunt.isEating = false;
  if (!isAlive(haunt)) {
    if (beastFlee(haunt, dt)) removeHaunt(haunt);
    return;
  }
  haunt.spawnProgress = Math.min(1, haunt.spawnProgress + 2 * dt);
  updateGoal(haunt, dt);

  const { x, z, distance, playerId } = coopNearest(haunt.pos);
  const isChasing = !haunt.goal || distance < haunt.def.aggroDistance + extraChaseDistance(haunt);
  const targetX = isChasing ? x : (haunt.goal as SlimeGoal).x;
  const targetZ = isChasing ? z : (haunt.goal as SlimeGoal).z;
  const pushTime = damp(PUSH_DAMPING, dt) / PUSH_DAMPING;
  haunt.pos.x += haunt.pushVelocity.x * pushTime;
  haunt.pos.z += haunt.pushVelocity.z * pushTime;
  const pushDecay = Math.exp(-PUSH_DAMPING * dt);
  haunt.pushVelocity.x *= pushDecay;
  haunt.pushVelocity.z *= pushDecay;

  if (haunt.stunTime > 0) haunt.windupTime = haunt.eatTime = 0;
  else if (haunt.windupTime > 0) windUp(haunt, dt);
  else if (isChasing || !attackGoal(haunt, haunt.goal as SlimeGoal, dt)) {
    haunt.eatTime = 0;
    if (
      isChasing &&
      distance < attackDistance(haunt) &&
      haunt.cooldown <= 0 &&
      !haunt.bite &&
      canBeHit(playerId)
    ) {
      haunt.windupTime = haunt.def.windupTime || 0.5;
    }
    const shouldStandStill =
      haunt.windupTime > 0 ||
      haunt.bite !== null ||
      (isChasing && shouldWait(haunt, distance, x, z));
    walkTowards(haunt, targetX, targetZ, isChasing, shouldStandStill ? 0 : isChasing ? 1 : 0.8, dt);
  } else haunt.navigation = undefined; // the haunt has arrived
  if (!haunt.isMoving) {
    beastBodies(haunt);
    pushOutOfObstacles(haunt);
  }
  fenceBeast(haunt, dt, targetX, targetZ);
  checkProgress(haunt, isChasing, dt);
}

/** True if haunts can hit this player. An open panel protects only the player on this device, whose id is null. */
const canBeHit = (playerId: string | null) => playerId !== null || game.state === 'playing';

/** Returns the distance to a player at which a haunt begins a blow, in metres. The blow reaches a little farther. */
const attackDistance = ({ def }: Slime) => 0.55 + 0.45 * def.scale;

/**
 * True if the haunt should stop walking, because it is close enough to the player whom it attacks. If all players are
 * indoors, `distance` is 99, and (x, z) is where one of them went in. The haunts then wait in a loose ring around that
 * point.
 */
const shouldWait = (haunt: Slime, distance: number, x: number, z: number) =>
  distance < 99
    ? distance < 0.85 * attackDistance(haunt)
    : Math.hypot(x - haunt.pos.x, z - haunt.pos.z) < 2 + (haunt.id % 5);

/**
 * Searches for a new goal if the haunt can no longer attack its old one. A haunt without a goal searches about once a
 * second.
 */
function updateGoal(haunt: Slime, dt: number) {
  haunt.goalSearchDelay -= dt;
  const canAttackGoal = haunt.goal !== null && goalOk(haunt.goal);
  if (haunt.goalSearchDelay > 0 && (canAttackGoal || !haunt.goal)) return;
  haunt.goalSearchDelay = randomBetween(0.8, 1.4);
  if (canAttackGoal) return;
  const previousGoal = haunt.goal;
  haunt.goal = pickGoal(haunt);
  if (haunt.goal === previousGoal) return; // both are null: there is still nothing to attack but players
  haunt.shortestDistanceLeft = Infinity;
  haunt.stuckTime = 0;
}

const turnTo = (haunt: Slime, dx: number, dz: number, turnRate: number, dt: number) => {
  haunt.yaw = lerpAngle(haunt.yaw, Math.atan2(dx, dz), damp(turnRate, dt));
};

/** Lets a haunt wind up for a blow. At the end, it strikes, and hits the nearest player if they are still in reach. */
function windUp(haunt: Slime, dt: number) {
  const { pos } = haunt;
  haunt.eatTime = 0;
  haunt.windupTime -= dt;
  const { x, z, distance, playerId } = coopNearest(pos);
  turnTo(haunt, x - pos.x, z - pos.z, 10, dt);
  if (haunt.windupTime > 0) return;
  haunt.windupTime = 0;
  haunt.strikeTime = STRIKE_TIME;
  haunt.cooldown = STRIKE_INTERVAL;
  haunt.pushVelocity.x += Math.sin(haunt.yaw) * LUNGE_SPEED;
  haunt.pushVelocity.z += Math.cos(haunt.yaw) * LUNGE_SPEED;
  if (distance >= attackDistance(haunt) + 0.45 || haunt.bite || !canBeHit(playerId)) return;
  if (playerId === null) hurtPlayer(haunt.def.damage, pos);
  else coopHurt(playerId, haunt.def.damage, pos);
}

/**
 * Makes the haunt eat the plant or bite the animal that is its goal. Returns false if the haunt hasn't reached it yet.
 */
function attackGoal(haunt: Slime, goal: SlimeGoal, dt: number): boolean {
  const { pos, def } = haunt;
  const dx = goal.x - pos.x;
  const dz = goal.z - pos.z;
  const distance = Math.hypot(dx, dz);
  if (goal.kind === 'crop') {
    if (distance >= 0.7) return false;
    haunt.isEating = true;
    haunt.eatTime += dt;
    if (haunt.eatTime > EATING_TIME) destroyPlant(haunt, goal);
    return true;
  }
  if (distance >= 1.4 + 0.4 * def.scale || penBlocks(pos, goal)) return false;
  haunt.isEating = true;
  turnTo(haunt, dx, dz, 8, dt);
  haunt.eatTime += dt;
  if (haunt.eatTime > BITE_INTERVAL) {
    haunt.eatTime = 0;
    hurtAnimal(goal.animal, Math.round(0.8 * def.damage), haunt);
  }
  return true;
}

/** Removes the plant that the haunt has eaten, and tells the players. */
function destroyPlant(haunt: Slime, { bed }: SlimeGoal & { kind: 'crop' }) {
  const name = bed.crop ? CROPS[bed.crop.type].name.toLowerCase() : '';
  removeCrop(bed);
  haunt.eatTime = 0;
  haunt.goal = null;
  playSoundsAt(haunt.pos, 40, () => sfx.eat());
  showNews(`${kindName(haunt.def)} estragou ${possessiveOf(name)} ${name}!`);
}

/** Position before the current step of the haunt that moves now. All haunts share this object. */
const previousPos = { x: 0, z: 0 };

/** Moves a haunt one step towards (x, z), around obstacles. If `speedFactor` is 0, it only turns. */
function walkTowards(
  haunt: Slime,
  x: number,
  z: number,
  isChasing: boolean,
  speedFactor: number,
  dt: number,
) {
  const { pos, def } = haunt;
  const corner = navTarget(pos, x, z, true);
  haunt.distanceLeft = corner.distanceLeft;
  const penEntrance = corner.x === x && corner.z === z ? penNav(haunt, x, z) : null;
  const detourPoint = nextPathPoint(haunt, penEntrance ?? corner, x, z, isChasing) ?? penEntrance;
  haunt.isFollowingPath = detourPoint !== null;
  const { x: nextX, z: nextZ } = detourPoint ?? corner;
  const dx = nextX - pos.x;
  const dz = nextZ - pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < 0.01) return;
  const goalDirection = Math.atan2(dx, dz);
  const yaw =
    haunt.navigation && detourPoint ? goalDirection : walkingDirection(haunt.detour, goalDirection);
  haunt.yaw = lerpAngle(haunt.yaw, yaw, damp(6, dt));
  if (!speedFactor) return;
  const step = Math.min(
    distance,
    BEAST_SPEED * def.speedFactor * speedFactor * haunt.spawnProgress * haunt.trapSpeedFactor * dt,
  );
  previousPos.x = pos.x;
  previousPos.z = pos.z;
  pos.x += Math.sin(yaw) * step;
  pos.z += Math.cos(yaw) * step;
  haunt.isMoving = true;
  beastBodies(haunt);
  pushOutOfObstacles(haunt);
  updateDetour(haunt.detour, previousPos, pos, yaw, step, dt);
}

/**
 * Checks whether the haunt gets closer to its goal. If it doesn't, it first searches for a path, then gives up the
 * goal.
 */
function checkProgress(haunt: Slime, isChasing: boolean, dt: number) {
  const isStanding = haunt.stuckTime === Infinity || !haunt.isMoving;
  if (haunt.bite || haunt.isEating || haunt.isFollowingPath || (isChasing && isStanding)) {
    haunt.stuckTime = 0;
    haunt.shortestDistanceLeft = Infinity;
    return;
  }
  if (haunt.distanceLeft < haunt.shortestDistanceLeft - 0.3) {
    haunt.shortestDistanceLeft = haunt.distanceLeft;
    haunt.stuckTime = 0;
    return;
  }
  const previousStuckTime = haunt.stuckTime;
  haunt.stuckTime += dt;
  // A haunt searches for a path only after some detours. One that just walks back and forth makes none, so raise the
  // count.
  if (previousStuckTime < PATH_SEARCH_DELAY && haunt.stuckTime >= PATH_SEARCH_DELAY)
    haunt.detour.count = Math.max(DETOURS_BEFORE_PATH_SEARCH, haunt.detour.count);
  if (!haunt.goal || isChasing || haunt.stuckTime <= GIVE_UP_TIME) return;
  haunt.abandonedPrey = preyOfGoal(haunt.goal);
  haunt.goal = null;
  haunt.goalSearchDelay = 0;
  haunt.stuckTime = 0;
  haunt.shortestDistanceLeft = Infinity;
}

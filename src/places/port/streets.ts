import { clamp, damp, lerp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { pick, randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import type { CircleCollider } from '../../engine/world/colliders';
import type { PortoNpc } from './port';

// Moves the townspeople through the port's streets, around each other and everything else. All positions are in the
// port's coordinates.

/** Intersections between which the townspeople walk, row by row, starting at the sea. */
export const PORTO_NODES: readonly Pos[] = [-3, -15, -26].flatMap((z) =>
  [-22, -12, 0, 12, 22].map((x) => ({ x, z })),
);

/** X positions of the streets that lead from the sea inland, between the houses. */
const INLAND_STREET_X_POSITIONS = [-22, 0, 22];
/** Maximum distance in metres between two connected intersections. */
const MAX_BLOCK_LENGTH = 12.01;

/** For each intersection, the indices of those connected with it. */
const CONNECTED_NODES = PORTO_NODES.map((from) =>
  PORTO_NODES.flatMap((to, i) => {
    const isSameRow = from.z === to.z && Math.abs(from.x - to.x) < MAX_BLOCK_LENGTH;
    const isSameInlandStreet =
      from.x === to.x &&
      INLAND_STREET_X_POSITIONS.includes(to.x) &&
      Math.abs(from.z - to.z) < MAX_BLOCK_LENGTH;
    return to !== from && (isSameRow || isSameInlandStreet) ? [i] : [];
  }),
);

/** Picks a random intersection connected with this one. */
const pickNextNode = (node: number) => pick(CONNECTED_NODES[node] ?? [node]);

/** Returns the index of the intersection where a person starts. Each person has a different one. */
export const startNodeOf = (personIndex: number) => (4 * personIndex + 2) % PORTO_NODES.length;

/** The people and things that a walking person has to avoid, except the player. */
export interface StreetObstacles {
  people: readonly PortoNpc[];
  obstacles: readonly CircleCollider[];
}

/** Distance in metres at which people start to avoid each other. */
const AVOID_DISTANCE = 2.2;
/** The direction that `portoSteer` returns. The object is reused for each call. */
const steeredDirection = { x: 0, z: 0 };

/**
 * Turns a person's walking direction away from other people and obstacles. Returns an object that the next call
 * overwrites.
 */
export function portoSteer(
  person: Pos,
  directionX: number,
  directionZ: number,
  streetObstacles: StreetObstacles,
  player: Pos,
): Pos {
  steeredDirection.x = directionX;
  steeredDirection.z = directionZ;
  for (const other of streetObstacles.people)
    if (other !== person) avoidPerson(person, directionX, directionZ, other);
  avoidPerson(person, directionX, directionZ, player);
  for (const { x, z, radius } of streetObstacles.obstacles) {
    const awayX = person.x - x;
    const awayZ = person.z - z;
    const distance = Math.hypot(awayX, awayZ);
    const reach = radius + 1;
    if (distance >= reach || distance < 0.001) continue;
    const weight = (reach - distance) / reach;
    // pass the obstacle on the side to which the person is already heading
    const side = directionZ * awayX - directionX * awayZ >= 0 ? 1 : -1;
    steeredDirection.x += (weight * (1.8 * awayX - 1.3 * side * awayZ)) / distance;
    steeredDirection.z += (weight * (1.8 * awayZ + 1.3 * side * awayX)) / distance;
  }
  const length = Math.hypot(steeredDirection.x, steeredDirection.z) || 1;
  steeredDirection.x /= length;
  steeredDirection.z /= length;
  return steeredDirection;
}

/**
 * Turns `steeredDirection` away from another person. If that person is ahead, it also turns to the right, so that two
 * people who meet pass each other.
 */
function avoidPerson(person: Pos, directionX: number, directionZ: number, other: Pos) {
  const awayX = person.x - other.x;
  const awayZ = person.z - other.z;
  const distance = Math.hypot(awayX, awayZ);
  if (distance >= AVOID_DISTANCE || distance < 0.001) return;
  const weight = (1.5 * (AVOID_DISTANCE - distance)) / AVOID_DISTANCE;
  steeredDirection.x += (weight * awayX) / distance;
  steeredDirection.z += (weight * awayZ) / distance;
  if (-(directionX * awayX + directionZ * awayZ) / distance <= 0.15) return;
  steeredDirection.x += -directionZ * weight * 1.2;
  steeredDirection.z += directionX * weight * 1.2;
}

/** Pushes a person out of obstacles and other people, and keeps them off the pier. */
export function portoPush(person: Pos, { people, obstacles }: StreetObstacles): void {
  const push = (blocker: Pos, minDistance: number, overlapShare: number) => {
    const awayX = person.x - blocker.x;
    const awayZ = person.z - blocker.z;
    const distance = Math.hypot(awayX, awayZ);
    if (distance >= minDistance || distance < 0.001) return;
    person.x += (awayX / distance) * (minDistance - distance) * overlapShare;
    person.z += (awayZ / distance) * (minDistance - distance) * overlapShare;
  };
  for (const obstacle of obstacles) push(obstacle, obstacle.radius + 0.3, 1);
  for (const other of people) if (other !== person) push(other, 0.7, 0.5);
  person.x = clamp(person.x, -27, 27);
  person.z = clamp(person.z, -31, 8);
}

/** Walking speed in metres a second. */
const WALK_SPEED = 1.15;
/** Seconds between two checks whether a person gets closer to the next intersection. */
const STUCK_CHECK_INTERVAL = 2.5;
/**
 * Metres by which a person must have come closer to the next intersection since the last check. Otherwise they are
 * stuck, and walk to another one.
 */
const MIN_PROGRESS = 0.35;

/** Moves a person by one frame: they face the player, wait at an intersection, or walk to the next one. */
export function updateTownsperson(
  person: PortoNpc,
  dt: number,
  time: number,
  streetObstacles: StreetObstacles,
  player: Pos,
): void {
  const { root, body, legs, armR, armL } = person.rig;
  const [leftLeg, rightLeg] = legs;
  const relaxLimbs = (rate: number) => {
    for (const leg of legs) leg.rotation.x = lerp(leg.rotation.x, 0, rate);
    armL.rotation.x = lerp(armL.rotation.x, 0, rate);
  };
  const turnTo = (x: number, z: number) => {
    root.rotation.y = lerpAngle(root.rotation.y, Math.atan2(x, z), damp(8, dt));
  };
  if (person.talk > 0) {
    person.talk -= dt;
    turnTo(player.x - person.x, player.z - person.z);
    relaxLimbs(1);
    body.position.y = 0.01 * Math.sin(5 * time);
    armR.rotation.x = 0.25 * Math.sin(6 * time) - 0.5;
    return;
  }
  armR.rotation.x = lerp(armR.rotation.x, 0.08, damp(6, dt));
  if (person.wait > 0) {
    person.wait -= dt;
    relaxLimbs(damp(8, dt));
    body.position.y = 0.01 * Math.sin(2 * time + person.x);
    if (person.wait <= 0) person.nextNodeIndex = pickNextNode(person.lastNodeIndex);
    return;
  }
  const nextNode = PORTO_NODES[person.nextNodeIndex] ?? person;
  const goalX = nextNode.x - person.x;
  const goalZ = nextNode.z - person.z;
  const distance = Math.hypot(goalX, goalZ);
  if (distance < 0.6) {
    setFields(person, {
      lastNodeIndex: person.nextNodeIndex,
      wait: randomBetween(1, 6),
      timeSinceStuckCheck: 0,
      lastCheckedDistance: Infinity,
    });
    return;
  }
  const { x, z } = portoSteer(person, goalX / distance, goalZ / distance, streetObstacles, player);
  person.x += x * WALK_SPEED * dt;
  person.z += z * WALK_SPEED * dt;
  portoPush(person, streetObstacles);
  turnTo(x, z);
  person.walk += 7 * dt;
  const swing = Math.sin(person.walk);
  leftLeg.rotation.x = 0.7 * swing;
  rightLeg.rotation.x = -0.7 * swing;
  armL.rotation.x = -0.45 * swing;
  armR.rotation.x = 0.08 + 0.4 * swing;
  body.position.y = 0.05 * Math.abs(swing);
  person.timeSinceStuckCheck += dt;
  if (person.timeSinceStuckCheck < STUCK_CHECK_INTERVAL) return;
  person.timeSinceStuckCheck = 0;
  if (person.lastCheckedDistance - distance < MIN_PROGRESS)
    person.nextNodeIndex = pickNextNode(person.lastNodeIndex);
  person.lastCheckedDistance = distance;
}

import { clamp, damp, lerp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { pick, randomBetween } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import type { Circle } from '../../engine/world/solid';
import type { PortoNpc } from './port';

// Moves the townspeople through the port's streets, around each other and everything else. All positions are in the
// port's coordinates.

/** The intersections between which people walk, row by row from the sea. */
export const PORTO_NODES: readonly Pos[] = [-3, -15, -26].flatMap((z) =>
  [-22, -12, 0, 12, 22].map((x) => ({ x, z })),
);

/** X positions of the streets that lead from the sea inland, between the houses. */
const LANE_X = [-22, 0, 22];
/** Maximum distance in metres between two connected intersections. */
const MAX_BLOCK_LENGTH = 12.01;

/** For each intersection, the indices of those connected with it. */
const CONNECTED_NODES = PORTO_NODES.map((from) =>
  PORTO_NODES.flatMap((to, i) => {
    const along = from.z === to.z && Math.abs(from.x - to.x) < MAX_BLOCK_LENGTH;
    const across =
      from.x === to.x && LANE_X.includes(to.x) && Math.abs(from.z - to.z) < MAX_BLOCK_LENGTH;
    return to !== from && (along || across) ? [i] : [];
  }),
);

/** Picks a random intersection connected with this one. */
const pickNextNode = (at: number) => pick(CONNECTED_NODES[at] ?? [at]);

/** Index of the intersection at which a person starts, so that all start apart. */
export const startNode = (i: number) => (4 * i + 2) % PORTO_NODES.length;

/** Obstacles for a person who walks. */
export interface StreetObstacles {
  npcs: readonly PortoNpc[];
  obs: readonly Circle[];
}

/** Distance in metres at which people start to avoid each other. */
const AVOID_DISTANCE = 2.2;
/** Result of portoSteer, reused for each call. */
const heading = { x: 0, z: 0 };

/** Turns the direction (hx, hz) away from people and obstacles. Returns an object that the next call overwrites. */
export function portoSteer(
  person: Pos,
  hx: number,
  hz: number,
  street: StreetObstacles,
  player: Pos,
): Pos {
  heading.x = hx;
  heading.z = hz;
  for (const other of street.npcs) if (other !== person) avoidPerson(person, hx, hz, other);
  avoidPerson(person, hx, hz, player);
  for (const { x, z, r } of street.obs) {
    const ex = person.x - x;
    const ez = person.z - z;
    const d = Math.hypot(ex, ez);
    const reach = r + 1;
    if (d >= reach || d < 0.001) continue;
    const weight = (reach - d) / reach;
    const side = hz * ex - hx * ez >= 0 ? 1 : -1; // pass on the side to which the person is already heading
    heading.x += (weight * (1.8 * ex - 1.3 * side * ez)) / d;
    heading.z += (weight * (1.8 * ez + 1.3 * side * ex)) / d;
  }
  const long = Math.hypot(heading.x, heading.z) || 1;
  heading.x /= long;
  heading.z /= long;
  return heading;
}

/** Turns `heading` away from another person, and to the right if that person is ahead. */
function avoidPerson(person: Pos, hx: number, hz: number, other: Pos) {
  const ex = person.x - other.x;
  const ez = person.z - other.z;
  const d = Math.hypot(ex, ez);
  if (d >= AVOID_DISTANCE || d < 0.001) return;
  const weight = (1.5 * (AVOID_DISTANCE - d)) / AVOID_DISTANCE;
  heading.x += (weight * ex) / d;
  heading.z += (weight * ez) / d;
  if (-(hx * ex + hz * ez) / d <= 0.15) return;
  heading.x += -hz * weight * 1.2;
  heading.z += hx * weight * 1.2;
}

/** Pushes a person out of obstacles and other people, and keeps them off the pier. */
export function portoPush(person: Pos, { npcs, obs }: StreetObstacles): void {
  const push = (from: Pos, least: number, share: number) => {
    const ex = person.x - from.x;
    const ez = person.z - from.z;
    const d = Math.hypot(ex, ez);
    if (d >= least || d < 0.001) return;
    person.x += (ex / d) * (least - d) * share;
    person.z += (ez / d) * (least - d) * share;
  };
  for (const obstacle of obs) push(obstacle, obstacle.r + 0.3, 1);
  for (const other of npcs) if (other !== person) push(other, 0.7, 0.5);
  person.x = clamp(person.x, -27, 27);
  person.z = clamp(person.z, -31, 8);
}

/** Walking speed in metres a second. */
const WALK_SPEED = 1.15;
/** Seconds between two checks for progress. */
const CHECK_INTERVAL = 2.5;
/**
 * Metres by which a person must have come closer to the next intersection since the last check. Otherwise they are
 * stuck, and walk to another one.
 */
const MIN_PROGRESS = 0.35;

/** Moves a person by one frame: they face the player, wait at an intersection, or walk to the next one. */
export function updatePerson(
  person: PortoNpc,
  dt: number,
  time: number,
  street: StreetObstacles,
  player: Pos,
): void {
  const { root, body, legs, armR, armL } = person.rig;
  const [left, right] = legs;
  const stand = (rate: number) => {
    for (const leg of legs) leg.rotation.x = lerp(leg.rotation.x, 0, rate);
    armL.rotation.x = lerp(armL.rotation.x, 0, rate);
  };
  const turn = (x: number, z: number) => {
    root.rotation.y = lerpAngle(root.rotation.y, Math.atan2(x, z), damp(8, dt));
  };
  if (person.talk > 0) {
    person.talk -= dt;
    turn(player.x - person.x, player.z - person.z);
    stand(1);
    body.position.y = 0.01 * Math.sin(5 * time);
    armR.rotation.x = 0.25 * Math.sin(6 * time) - 0.5;
    return;
  }
  armR.rotation.x = lerp(armR.rotation.x, 0.08, damp(6, dt));
  if (person.wait > 0) {
    person.wait -= dt;
    stand(damp(8, dt));
    body.position.y = 0.01 * Math.sin(2 * time + person.x);
    if (person.wait <= 0) person.to = pickNextNode(person.at);
    return;
  }
  const goal = PORTO_NODES[person.to] ?? person;
  const gx = goal.x - person.x;
  const gz = goal.z - person.z;
  const d = Math.hypot(gx, gz);
  if (d < 0.6) {
    set(person, { at: person.to, wait: randomBetween(1, 6), chk: 0, lastD: Infinity });
    return;
  }
  const { x, z } = portoSteer(person, gx / d, gz / d, street, player);
  person.x += x * WALK_SPEED * dt;
  person.z += z * WALK_SPEED * dt;
  portoPush(person, street);
  turn(x, z);
  person.walk += 7 * dt;
  const swing = Math.sin(person.walk);
  left.rotation.x = 0.7 * swing;
  right.rotation.x = -0.7 * swing;
  armL.rotation.x = -0.45 * swing;
  armR.rotation.x = 0.08 + 0.4 * swing;
  body.position.y = 0.05 * Math.abs(swing);
  person.chk += dt;
  if (person.chk < CHECK_INTERVAL) return;
  person.chk = 0;
  if (person.lastD - d < MIN_PROGRESS) person.to = pickNextNode(person.at);
  person.lastD = d;
}

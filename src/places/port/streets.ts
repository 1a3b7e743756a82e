import { clamp, damp, lerp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { between, pick } from '../../engine/core/random';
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
const LANES = [-22, 0, 22];
/** Maximum distance in metres between two connected intersections. */
const BLOCK = 12.01;

/** For each intersection, the indices of those connected with it. */
const NEXT = PORTO_NODES.map((from) =>
  PORTO_NODES.flatMap((to, i) => {
    const along = from.z === to.z && Math.abs(from.x - to.x) < BLOCK;
    const across = from.x === to.x && LANES.includes(to.x) && Math.abs(from.z - to.z) < BLOCK;
    return to !== from && (along || across) ? [i] : [];
  }),
);

/** Picks a random intersection connected with this one. */
const onward = (at: number) => pick(NEXT[at] ?? [at]);

/** Index of the intersection at which a person starts, so that all start apart. */
export const startOf = (i: number) => (4 * i + 2) % PORTO_NODES.length;

/** Obstacles for a person who walks. */
export interface Street {
  npcs: readonly PortoNpc[];
  obs: readonly Circle[];
}

/** Distance in metres at which people start to avoid each other. */
const ELBOW = 2.2;
/** Result of portoSteer, reused for each call. */
const way = { x: 0, z: 0 };

/** Turns the direction (hx, hz) away from people and obstacles. Returns an object that the next call overwrites. */
export function portoSteer(n: Pos, hx: number, hz: number, street: Street, player: Pos): Pos {
  way.x = hx;
  way.z = hz;
  for (const other of street.npcs) if (other !== n) giveWay(n, hx, hz, other);
  giveWay(n, hx, hz, player);
  for (const { x, z, r } of street.obs) {
    const ex = n.x - x;
    const ez = n.z - z;
    const d = Math.hypot(ex, ez);
    const reach = r + 1;
    if (d >= reach || d < 0.001) continue;
    const w = (reach - d) / reach;
    const side = hz * ex - hx * ez >= 0 ? 1 : -1; // pass on the side to which the person is already heading
    way.x += (w * (1.8 * ex - 1.3 * side * ez)) / d;
    way.z += (w * (1.8 * ez + 1.3 * side * ex)) / d;
  }
  const long = Math.hypot(way.x, way.z) || 1;
  way.x /= long;
  way.z /= long;
  return way;
}

/** Turns `heading` away from another person, and to the right if that person is ahead. */
function giveWay(n: Pos, hx: number, hz: number, other: Pos) {
  const ex = n.x - other.x;
  const ez = n.z - other.z;
  const d = Math.hypot(ex, ez);
  if (d >= ELBOW || d < 0.001) return;
  const w = (1.5 * (ELBOW - d)) / ELBOW;
  way.x += (w * ex) / d;
  way.z += (w * ez) / d;
  if (-(hx * ex + hz * ez) / d <= 0.15) return;
  way.x += -hz * w * 1.2;
  way.z += hx * w * 1.2;
}

/** Pushes a person out of obstacles and other people, and keeps them off the pier. */
export function portoPush(n: Pos, { npcs, obs }: Street): void {
  const push = (from: Pos, least: number, share: number) => {
    const ex = n.x - from.x;
    const ez = n.z - from.z;
    const d = Math.hypot(ex, ez);
    if (d >= least || d < 0.001) return;
    n.x += (ex / d) * (least - d) * share;
    n.z += (ez / d) * (least - d) * share;
  };
  for (const o of obs) push(o, o.r + 0.3, 1);
  for (const other of npcs) if (other !== n) push(other, 0.7, 0.5);
  n.x = clamp(n.x, -27, 27);
  n.z = clamp(n.z, -31, 8);
}

/** Walking speed in metres a second. */
const PACE = 1.15;
/** Seconds between two checks for progress. */
const CHECK = 2.5;
/**
 * Metres by which a person must have come closer to the next intersection since the last check. Otherwise they are
 * stuck, and walk to another one.
 */
const NEARER = 0.35;

/** Moves a person by one frame: they face the player, wait at an intersection, or walk to the next one. */
export function walkOn(n: PortoNpc, dt: number, time: number, street: Street, player: Pos): void {
  const { root, body, legs, armR, armL } = n.rig;
  const [left, right] = legs;
  const stand = (rate: number) => {
    for (const leg of legs) leg.rotation.x = lerp(leg.rotation.x, 0, rate);
    armL.rotation.x = lerp(armL.rotation.x, 0, rate);
  };
  const turn = (x: number, z: number) => {
    root.rotation.y = lerpAngle(root.rotation.y, Math.atan2(x, z), damp(8, dt));
  };
  if (n.talk > 0) {
    n.talk -= dt;
    turn(player.x - n.x, player.z - n.z);
    stand(1);
    body.position.y = 0.01 * Math.sin(5 * time);
    armR.rotation.x = 0.25 * Math.sin(6 * time) - 0.5;
    return;
  }
  armR.rotation.x = lerp(armR.rotation.x, 0.08, damp(6, dt));
  if (n.wait > 0) {
    n.wait -= dt;
    stand(damp(8, dt));
    body.position.y = 0.01 * Math.sin(2 * time + n.x);
    if (n.wait <= 0) n.to = onward(n.at);
    return;
  }
  const goal = PORTO_NODES[n.to] ?? n;
  const gx = goal.x - n.x;
  const gz = goal.z - n.z;
  const d = Math.hypot(gx, gz);
  if (d < 0.6) {
    set(n, { at: n.to, wait: between(1, 6), chk: 0, lastD: Infinity });
    return;
  }
  const { x, z } = portoSteer(n, gx / d, gz / d, street, player);
  n.x += x * PACE * dt;
  n.z += z * PACE * dt;
  portoPush(n, street);
  turn(x, z);
  n.walk += 7 * dt;
  const swing = Math.sin(n.walk);
  left.rotation.x = 0.7 * swing;
  right.rotation.x = -0.7 * swing;
  armL.rotation.x = -0.45 * swing;
  armR.rotation.x = 0.08 + 0.4 * swing;
  body.position.y = 0.05 * Math.abs(swing);
  n.chk += dt;
  if (n.chk < CHECK) return;
  n.chk = 0;
  if (n.lastD - d < NEARER) n.to = onward(n.at);
  n.lastD = d;
}

import { damp, easeOut, lerp, lerpAngle } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { turn } from '../../engine/models/rigs';
import { isOwned } from '../../engine/world/land';
import { WORLD_R } from '../../engine/world/landmarks';
import { clampWorld } from '../../engine/world/sea';
import { isInSight } from '../../engine/world/sight';
import { resolveObstacles } from '../../engine/world/solid';
import { inside, player } from '../player';
import { DEER_MAX, DEER_RESPAWN, type Deer, deer, herd, removeDeer, spawnDeer } from './deer';

/** Walking speed, in metres per second. */
const STROLL = 1.3;
/** Speed of a fleeing deer, in metres per second. */
const RUN = 5;
/** Speed of a fleeing deer that was hit, in metres per second. */
const LIMP = 3.2;
/** Distance to the player at which a deer flees, in metres. */
const SHY = 6.5;
/** Radius of a deer's body for collisions, in metres. */
const BODY = 0.55;
/** Minimum distance between the player and a new deer, in metres. */
const FAR = 28;
/** Seconds between two checks of a deer's progress. */
const CHECK = 1.2;

/** Moves this device's deer, and replaces missing ones. */
export function updateDeer(dt: number): void {
  refill(dt);
  let evicted = 0;
  for (let i = deer.length - 1; i >= 0; i--) {
    const d = deer[i] as Deer;
    if (d.dead) d.fall = Math.min(1, d.fall + 3 * dt);
    else if (isOwned(d.pos.x, d.pos.z)) {
      removeDeer(d);
      evicted++;
      continue;
    } else roam(d, dt);
    pose(d, dt);
  }
  while (evicted-- > 0) spawnDeer(FAR);
}

/** Adds a deer from time to time until the herd is complete. */
function refill(dt: number) {
  let n = 0;
  for (const d of deer) if (!d.dead) n++;
  if (n >= DEER_MAX) return;
  herd.spawnT -= dt;
  if (herd.spawnT > 0) return;
  herd.spawnT = DEER_RESPAWN;
  spawnDeer(FAR);
}

/** Where the deer stood before the current step. */
const before = { x: 0, z: 0 };

function roam(d: Deer, dt: number) {
  const { pos, tgt } = d;
  const speed = runAway(d, dt) || stroll(d, dt);
  const { x, z } = pos;
  before.x = x;
  before.z = z;
  if (speed > 0) {
    stepTo(d, tgt, speed, dt);
    resolveObstacles(pos, BODY);
    clampWorld(pos);
    if (isOwned(pos.x, pos.z)) stayOut(d);
  }

  d.moving = lerp(d.moving, Math.min(1, speed / 2), damp(8, dt));
  d.walk += dt * (speed > 3 ? 14 : 7) * d.moving;
}

/** Makes the deer flee if the player is near. Returns its speed, or 0 if it doesn't flee. */
function runAway(d: Deer, dt: number): number {
  const { pos, tgt } = d;
  const dx = pos.x - player.pos.x;
  const dz = pos.z - player.pos.z;
  const far = Math.hypot(dx, dz);
  if (!inside.indoors && far < SHY) d.flee = Math.max(d.flee, 1.5);
  if (d.flee <= 0) return 0;
  d.flee -= dt;
  const k = 5 / Math.max(far, 0.01);
  tgt.x = pos.x + dx * k;
  tgt.z = pos.z + dz * k;
  return d.hurt ? LIMP : RUN;
}

/** Lets the deer wait, choose its next goal, or walk there. Returns its speed. */
function stroll(d: Deer, dt: number): number {
  const { pos, tgt } = d;
  if (d.wait > 0) {
    d.wait -= dt;
    return 0;
  }
  if (Math.hypot(tgt.x - pos.x, tgt.z - pos.z) >= 0.4) return STROLL;
  d.wait = between(2, 7);
  const way = between(0, 6.28);
  const far = between(4, 12);
  tgt.x = pos.x + Math.sin(way) * far;
  tgt.z = pos.z + Math.cos(way) * far;
  if (isOwned(tgt.x, tgt.z) || Math.hypot(tgt.x, tgt.z) > WORLD_R - 2) halt(d);
  // the progress towards the last goal says nothing about the new one
  d.stuck = 0;
  d.lastD = Infinity;
  return 0;
}

/** Makes the deer stay where it is. */
const halt = ({ pos, tgt }: Deer) => {
  tgt.x = pos.x;
  tgt.z = pos.z;
};

function stepTo(d: Deer, to: Pos, speed: number, dt: number) {
  const { pos } = d;
  const dx = to.x - pos.x;
  const dz = to.z - pos.z;
  const far = Math.hypot(dx, dz);
  if (far < 0.001) return;
  const step = Math.min(far, speed * dt);
  pos.x += (dx / far) * step;
  pos.z += (dz / far) * step;
  d.yaw = lerpAngle(d.yaw, Math.atan2(dx, dz), damp(8, dt));
  d.stuck += dt;
  if (d.stuck < CHECK) return;
  d.stuck = 0;
  if (d.lastD - far < 0.3 && d.flee <= 0) halt(d);
  d.lastD = far;
}

/** Keeps the deer off the farm: it slides along the edge, or goes back. */
function stayOut(d: Deer) {
  const { pos } = d;
  if (!isOwned(pos.x, before.z)) pos.z = before.z;
  else if (!isOwned(before.x, pos.z)) pos.x = before.x;
  else set(pos, before);
  if (d.flee <= 0) halt(d);
}

// --- models ---

/** Height of a deer with its antlers, in metres. */
const TALL = 2.5;

function pose(d: Deer, dt: number) {
  const { root, body, neck, legs, mats } = d.rig;
  root.position.set(d.pos.x, 0, d.pos.z);
  turn(root, 'y', d.yaw);
  if (d.dead) {
    // it falls onto its side
    const e = easeOut(d.fall);
    body.rotation.z = (e * Math.PI) / 2;
    body.position.set(e, 0.3 * e, 0);
    return;
  }
  if (d.flash > 0) {
    d.flash -= dt;
    for (const fur of mats) fur.emissive.setHex(d.flash > 0 ? 0x888888 : 0);
  }
  if (!isInSight(d.pos, TALL)) return;
  const runs = d.flee > 0;
  const swing = Math.sin(d.walk) * d.moving;
  for (let i = 0; i < legs.length; i++) {
    const leg = legs[i];
    if (leg) turn(leg, 'x', (i === 0 || i === 3 ? 1 : -1) * swing * (runs ? 0.8 : 0.45));
  }
  body.position.y = runs ? 0.12 * Math.abs(swing) : 0;
  const grazes = d.moving < 0.2 && !runs;
  neck.rotation.x = lerp(neck.rotation.x, grazes ? 1 : 0, damp(grazes ? 3 : 6, dt));
}

import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp, damp, lerp, lerpAngle } from '../../engine/core/maths';
import { near, type Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { turn } from '../../engine/models/rigs';
import { isInSight } from '../../engine/world/sight';
import { pushRect } from '../../engine/world/solid';
import { buildingMoved } from '../building/building';
import { yardSpot } from '../building/pen';
import type { Building } from '../buildings';
import { type Animal, animals, homeOf } from './animals';
import { settle } from './homes';
import { type AnimalDef, animalOf } from './kinds';

/** Distance in metres at which an animal has reached its goal. */
const THERE = 0.2;
/** Seconds without progress after which an animal chooses another goal. */
const PATIENCE = 0.8;

/** Moves all animals, and updates their models. */
export const updateAnimals = hook((dt: number): void => {
  for (const a of animals) {
    const row = animalOf(a.type);
    const pen = homeOf(a);
    const goes = roam(a, row, pen, dt);
    if (pen) makeRoom(a, row, pen, dt);
    a.moving = lerp(a.moving, goes ? 1 : 0, damp(8, dt));
    a.walk += dt * (row.four ? 6 : 14) * a.moving;
    pose(a, row, pen);
    showProduct(a, row, dt);
  }
});

/** Returns the radius of an animal's body for collisions with its yard, in metres. */
const bodyOf = (four?: boolean) => (four ? 0.42 : 0.2);

/** Moves an animal one step towards its goal. Returns false if it stands still. */
function roam(a: Animal, row: AnimalDef, pen: Building | undefined, dt: number): boolean {
  if (a.wait > 0) {
    a.wait -= dt;
    return false;
  }
  const { pos, tgt } = a;
  const dx = tgt.x - pos.x;
  const dz = tgt.z - pos.z;
  const far = Math.hypot(dx, dz);
  if (far < THERE) {
    a.wait = between(1, 4.5);
    if (pen) goElsewhere(a, pen);
    return false;
  }
  const step = Math.min(far, row.speed * dt);
  pos.x += (dx / far) * step;
  pos.z += (dz / far) * step;
  a.yaw = lerpAngle(a.yaw, Math.atan2(dx, dz), damp(5, dt));
  if (!pen) return true;
  keepInYard(pos, bodyOf(row.four), pen);
  // walls and other animals may have pushed it back since its last step
  a.stuckT = a.left - far < 0.3 * step ? a.stuckT + dt : 0;
  a.left = far;
  if (a.stuckT > PATIENCE) goElsewhere(a, pen);
  return true;
}

/** Returns the point where an animal walks next. */
export const nextGoal = hook((_a: Animal, pen: Building): Pos => yardSpot(pen));

function goElsewhere(a: Animal, pen: Building) {
  set(a.tgt, nextGoal(a, pen));
  a.left = Infinity;
  a.stuckT = 0;
}

/** Gently pushes overlapping animals of the same building apart. */
function makeRoom(a: Animal, { r, four }: AnimalDef, pen: Building, dt: number) {
  const apart = 1.3 * r; // animals are longer than wide
  for (const b of animals) {
    if (b === a) return; // each pair is handled once
    // without this tolerance of 1 cm, they would go on pushing all night
    if (b.home !== a.home || !near(a.pos, b.pos.x, b.pos.z, apart - 0.01)) continue;
    const dx = a.pos.x - b.pos.x;
    const dz = a.pos.z - b.pos.z;
    const d = Math.hypot(dx, dz) || 1;
    const step = ((apart - d) / 2) * damp(5, dt);
    a.pos.x += (dx / d) * step;
    a.pos.z += (dz / d) * step;
    b.pos.x -= (dx / d) * step;
    b.pos.z -= (dz / d) * step;
    keepInYard(a.pos, bodyOf(four), pen);
    keepInYard(b.pos, bodyOf(four), pen);
  }
}

/**
 * Metres by which an obstacle at the yard's edge is extended outwards, so that no animal is pushed out on that side.
 */
const BEHIND = 9;
const wall = { x0: 0, x1: 0, z0: 0, z1: 0 };

/** Keeps an animal of radius r inside its yard, and out of the trough and the hut. */
function keepInYard(pos: Pos, r: number, { yard }: Building) {
  if (!yard) return;
  for (const o of yard.things) {
    wall.x0 = o.x0 - r <= yard.x0 ? yard.x0 - BEHIND : o.x0;
    wall.x1 = o.x1 + r >= yard.x1 ? yard.x1 + BEHIND : o.x1;
    wall.z0 = o.z0 - r <= yard.z0 ? yard.z0 - BEHIND : o.z0;
    wall.z1 = o.z1 + r >= yard.z1 ? yard.z1 + BEHIND : o.z1;
    pushRect(pos, r, wall);
  }
  pos.x = clamp(pos.x, yard.x0, yard.x1);
  pos.z = clamp(pos.z, yard.z0, yard.z1);
}

/** Animals move along with their building. */
buildingMoved.after((_, b) => {
  for (const a of animals) if (a.home === b.id) settle(a, b);
});

// --- models ---

/** Walking animation (see `moving`) below which an animal counts as standing still. */
const STILL = 0.005;

function pose(a: Animal, row: AnimalDef, pen?: Building) {
  const { pos, yaw, walk, moving } = a;
  const { root, body, head, legs } = a.rig;
  const swing = Math.sin(walk) * moving;
  const pond = row.swim ? pen?.pond : undefined;
  const floats = !!pond && near(pos, pond.x, pond.z, pond.r - 0.25);
  root.position.set(pos.x, floats ? -0.2 + 0.02 * Math.sin(2.2 * game.time + walk) : 0, pos.z);
  turn(root, 'y', yaw);
  if (row.swim) for (const leg of legs) leg.visible = !floats;
  const wasSeen = a.seen;
  a.seen = isInSight(pos, row.hy);
  if (!a.seen || (a.asleep && wasSeen && moving < STILL)) return;
  if (row.four) {
    for (let i = 0; i < legs.length; i++) {
      // crosswise: front left with back right
      turn(legs[i] as Object3D, 'x', (i === 0 || i === 3 ? 0.4 : -0.4) * swing);
    }
    turn(head, 'x', 0.06 * Math.sin(0.8 * game.time + walk) + 0.25 * (1 - moving));
    return;
  }
  body.position.y = 0.05 * Math.abs(swing);
  head.position.z = 0.24 + 0.04 * Math.sin(2 * walk) * moving;
  const [left, right] = legs;
  if (!left || !right) return;
  turn(left, 'x', 0.6 * swing);
  turn(right, 'x', -0.6 * swing);
}

/** Shows the animal's product above its back, slowly turning, if there is one to collect. */
function showProduct({ icon, ready, pos, walk, seen }: Animal, { hy }: AnimalDef, dt: number) {
  icon.visible = ready;
  if (!ready) return;
  icon.position.set(pos.x, hy + 0.1 * Math.sin(3 * game.time + walk), pos.z);
  if (seen) icon.rotation.y += 2 * dt;
}

import type { Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { whenLaid } from '../../engine/core/later';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { type Building, buildings } from '../../farm/buildings';
import { isNight } from '../../farm/clock';
import { netMode } from '../../farm/deed';
import { navGo, type Walker } from '../../farm/nav/walk';
import { calmMode } from '../../farm/night';
import { addPuff } from '../../farm/smoke';
import { doorOf, workHouse } from '../../farm/workers/worker';
import { type Attendant, npcMake } from '../../production/stations/attendant';
import { bestaRow } from './turret-model';

/** The archer who stands at a crossbow turret at night. Only decoration: the turret shoots by itself. */
interface Archer extends Walker {
  b: Building;
  npc: Attendant;
  pos: Vector3;
  walk: number;
  st: 'home' | 'run' | 'post' | 'back';
  /** seconds until the archer leaves the house */
  delay: number;
  /** seconds left of the recoil animation */
  recoil: number;
}
const archers = new Map<Building, Archer>();

/** Running speed in metres per second. */
const RUN = 4.6;
/** Height of the platform, and distance of the archer behind the crossbow, in metres. */
const FLOOR = 0.18;
const BEHIND = 0.55;

/**
 * True for a guest. Guests receive the whole farm again whenever something is built, so their archers appear directly
 * at their posts instead of running there each time.
 */
const resent = () => netMode() === 'guest';

function make(b: Building): Archer {
  const npc = npcMake(scene, { x: b.x, z: b.z, scale: 0.72, anim: 'besta', seed: 7 * b.id + 3 });
  const { root } = npc.r;
  return {
    b,
    npc,
    pos: root.position,
    yaw: 0,
    moving: 0,
    walk: 0,
    nav: null,
    st: 'home',
    delay: resent() ? 0 : 0.7 * archers.size,
    recoil: 0,
  };
}

/** Returns the direction in which a turret's head points, in world coordinates. */
export const aimOf = ({ head, rot }: Building) => (head?.rotation.y ?? 0) + (rot * Math.PI) / 2;

export const recoilOf = (b: Building) => {
  const archer = archers.get(b);
  if (archer) archer.recoil = 0.22;
};

function hide(a: Archer, delay: number) {
  set(a, { st: 'home', delay, nav: null });
  a.npc.r.root.visible = false;
}

function leaveHome(a: Archer) {
  const house = workHouse();
  const { root } = a.npc.r;
  root.visible = true;
  if (house && !resent()) {
    const { x, z } = doorOf(house);
    a.pos.set(x, 0, z);
    set(a, { st: 'run', nav: null });
    return;
  }
  a.pos.set(a.b.x, FLOOR, a.b.z);
  if (!resent()) addPuff(a.b.x, 1, a.b.z, 1.4);
  a.st = 'post';
}

function run(a: Archer, dt: number, night: boolean) {
  const house = workHouse();
  const back = a.st === 'back';
  if (back && !house) {
    hide(a, 0.5);
    return;
  }
  const goal = back && house ? doorOf(house) : a.b;
  a.moving = 0;
  const way = navGo(a, goal.x, goal.z, back ? 0.8 : 1.45, dt, RUN);
  a.pos.y = 0;
  runPose(a);
  if (way === 'walk') {
    if (!back && !night) set(a, { st: 'back', nav: null });
    return;
  }
  if (back) hide(a, 0.5 + Math.random());
  else {
    if (way === 'fail') a.pos.set(a.b.x, FLOOR, a.b.z);
    set(a, { st: 'post', nav: null });
  }
}

function runPose({ npc, moving, yaw, walk }: Archer) {
  const { root, body, legs, armR, armL } = npc.r;
  const sn = Math.sin(walk) * moving;
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.9 * sn;
  legs[1].rotation.x = -0.9 * sn;
  armR.rotation.x = -0.9 * sn - 0.2;
  armL.rotation.x = 0.9 * sn - 0.2;
  body.position.y = 0.07 * Math.abs(sn);
  body.rotation.x = 0.14 * moving;
}

function stand(a: Archer, dt: number, night: boolean, aiming: boolean) {
  if (!night) {
    if (workHouse()) set(a, { st: 'back', nav: null });
    else hide(a, 0.5);
    return;
  }
  const { b, pos, npc, recoil } = a;
  const yaw = aimOf(b);
  const k = damp(9, dt);
  pos.x = lerp(pos.x, b.x - BEHIND * Math.sin(yaw), k);
  pos.z = lerp(pos.z, b.z - BEHIND * Math.cos(yaw), k);
  pos.y = lerp(pos.y, FLOOR, k);
  const turn = damp(12, dt);
  a.yaw = lerpAngle(a.yaw, yaw, turn);
  const { root, body, legs, armR, armL } = npc.r;
  root.rotation.y = a.yaw;
  const cd = b.cd ?? 0;
  const cranks = cd > 0 && cd < 0.9 * bestaRow(b.lvl).cd ? 0.2 * Math.sin(14 * game.time) : 0;
  const right = aiming ? (recoil > 0 ? -0.75 : -1.15 + cranks) : -0.15;
  const lean = aiming ? (recoil > 0 ? -0.12 : 0.06) : 0;
  for (const [part, to] of [
    [armR, right],
    [armL, aiming ? -1.2 : -0.15],
    [body, lean],
    [legs[0], 0],
    [legs[1], 0],
  ] as const)
    part.rotation.x = lerp(part.rotation.x, to, turn);
  body.position.y = 0.008 * Math.sin(2 * game.time + 1.3 * b.id);
}

/** Updates a turret's archer for one frame. */
export function archerUpdate(b: Building, dt: number, aiming: boolean): void {
  const a = archers.get(b) ?? make(b);
  archers.set(b, a);
  const night = isNight() && !calmMode();
  a.recoil = Math.max(0, a.recoil - dt);
  if (a.st === 'home') {
    if (night) a.delay -= dt;
    if (!night || a.delay > 0) return;
    leaveHome(a);
  }
  a.walk += dt * 17 * a.moving;
  if (a.st === 'post') stand(a, dt, night, aiming);
  else run(a, dt, night);
}

function dismiss(b: Building, { npc }: Archer) {
  npc.r.root.removeFromParent();
  archers.delete(b);
}

/** Removes the archers whose turrets no longer exist. */
export function archersClean(): void {
  for (const [b, archer] of archers) if (!buildings.includes(b)) dismiss(b, archer);
}
whenLaid(() => {
  for (const [b, archer] of archers) dismiss(b, archer);
});

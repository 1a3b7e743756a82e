import type { Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { onFarmCleanup } from '../../engine/core/later';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { type Building, buildings } from '../../farm/buildings';
import { isNight } from '../../farm/clock';
import { netMode } from '../../farm/deed';
import { navGo, type Walker } from '../../farm/nav/walk';
import { calmMode } from '../../farm/night';
import { addPuff } from '../../farm/smoke';
import { doorSpot, workHouse } from '../../farm/workers/worker';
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
const RUN_SPEED = 4.6;
/** Height of the platform, and distance of the archer behind the crossbow, in metres. */
const PLATFORM_HEIGHT = 0.18;
const STANDING_DISTANCE = 0.55;

/**
 * True for a guest. Guests receive the whole farm again whenever something is built, so their archers appear directly
 * at their posts instead of running there each time.
 */
const isFarmSentAgain = () => netMode() === 'guest';

function createArcher(turret: Building): Archer {
  const npc = npcMake(scene, {
    x: turret.x,
    z: turret.z,
    scale: 0.72,
    anim: 'besta',
    seed: 7 * turret.id + 3,
  });
  const { root } = npc.r;
  return {
    b: turret,
    npc,
    pos: root.position,
    yaw: 0,
    moving: 0,
    walk: 0,
    nav: null,
    st: 'home',
    delay: isFarmSentAgain() ? 0 : 0.7 * archers.size,
    recoil: 0,
  };
}

/** Returns the direction in which a turret's head points, in world coordinates. */
export const turretDirection = ({ head, rot }: Building) =>
  (head?.rotation.y ?? 0) + (rot * Math.PI) / 2;

export const startRecoil = (turret: Building) => {
  const archer = archers.get(turret);
  if (archer) archer.recoil = 0.22;
};

function hideArcher(archer: Archer, delay: number) {
  set(archer, { st: 'home', delay, nav: null });
  archer.npc.r.root.visible = false;
}

function leaveHome(archer: Archer) {
  const house = workHouse();
  const { root } = archer.npc.r;
  root.visible = true;
  if (house && !isFarmSentAgain()) {
    const { x, z } = doorSpot(house);
    archer.pos.set(x, 0, z);
    set(archer, { st: 'run', nav: null });
    return;
  }
  archer.pos.set(archer.b.x, PLATFORM_HEIGHT, archer.b.z);
  if (!isFarmSentAgain()) addPuff(archer.b.x, 1, archer.b.z, 1.4);
  archer.st = 'post';
}

function runArcher(archer: Archer, dt: number, night: boolean) {
  const house = workHouse();
  const back = archer.st === 'back';
  if (back && !house) {
    hideArcher(archer, 0.5);
    return;
  }
  const goal = back && house ? doorSpot(house) : archer.b;
  archer.moving = 0;
  const way = navGo(archer, goal.x, goal.z, back ? 0.8 : 1.45, dt, RUN_SPEED);
  archer.pos.y = 0;
  runPose(archer);
  if (way === 'walk') {
    if (!back && !night) set(archer, { st: 'back', nav: null });
    return;
  }
  if (back) hideArcher(archer, 0.5 + Math.random());
  else {
    if (way === 'fail') archer.pos.set(archer.b.x, PLATFORM_HEIGHT, archer.b.z);
    set(archer, { st: 'post', nav: null });
  }
}

function runPose({ npc, moving, yaw, walk }: Archer) {
  const { root, body, legs, armR, armL } = npc.r;
  const swing = Math.sin(walk) * moving;
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.9 * swing;
  legs[1].rotation.x = -0.9 * swing;
  armR.rotation.x = -0.9 * swing - 0.2;
  armL.rotation.x = 0.9 * swing - 0.2;
  body.position.y = 0.07 * Math.abs(swing);
  body.rotation.x = 0.14 * moving;
}

function standAtPost(archer: Archer, dt: number, night: boolean, aiming: boolean) {
  if (!night) {
    if (workHouse()) set(archer, { st: 'back', nav: null });
    else hideArcher(archer, 0.5);
    return;
  }
  const { b: turret, pos, npc, recoil } = archer;
  const yaw = turretDirection(turret);
  const k = damp(9, dt);
  pos.x = lerp(pos.x, turret.x - STANDING_DISTANCE * Math.sin(yaw), k);
  pos.z = lerp(pos.z, turret.z - STANDING_DISTANCE * Math.cos(yaw), k);
  pos.y = lerp(pos.y, PLATFORM_HEIGHT, k);
  const turn = damp(12, dt);
  archer.yaw = lerpAngle(archer.yaw, yaw, turn);
  const { root, body, legs, armR, armL } = npc.r;
  root.rotation.y = archer.yaw;
  const cd = turret.cd ?? 0;
  const cranks = cd > 0 && cd < 0.9 * bestaRow(turret.lvl).cd ? 0.2 * Math.sin(14 * game.time) : 0;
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
  body.position.y = 0.008 * Math.sin(2 * game.time + 1.3 * turret.id);
}

/** Updates a turret's archer for one frame. */
export function archerUpdate(turret: Building, dt: number, aiming: boolean): void {
  const archer = archers.get(turret) ?? createArcher(turret);
  archers.set(turret, archer);
  const night = isNight() && !calmMode();
  archer.recoil = Math.max(0, archer.recoil - dt);
  if (archer.st === 'home') {
    if (night) archer.delay -= dt;
    if (!night || archer.delay > 0) return;
    leaveHome(archer);
  }
  archer.walk += dt * 17 * archer.moving;
  if (archer.st === 'post') standAtPost(archer, dt, night, aiming);
  else runArcher(archer, dt, night);
}

function removeArcher(turret: Building, { npc }: Archer) {
  npc.r.root.removeFromParent();
  archers.delete(turret);
}

/** Removes the archers whose turrets no longer exist. */
export function archersClean(): void {
  for (const [turret, archer] of archers)
    if (!buildings.includes(turret)) removeArcher(turret, archer);
}
onFarmCleanup(() => {
  for (const [turret, archer] of archers) removeArcher(turret, archer);
});

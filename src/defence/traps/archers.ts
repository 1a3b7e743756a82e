import type { Vector3 } from 'three';
import { game } from '../../engine/core/game';
import { damp, lerp, lerpAngle } from '../../engine/core/maths';
import { setFields } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { onFarmCleanup } from '../../engine/core/timers';
import { type Building, buildings } from '../../farm/buildings';
import { isNight } from '../../farm/clock';
import { multiplayerRole } from '../../farm/deed';
import { navGo, type Walker } from '../../farm/nav/walk';
import { calmMode } from '../../farm/night';
import { addPuff } from '../../farm/smoke';
import { doorSpot, workHouse } from '../../farm/workers/worker';
import { type Attendant, npcMake } from '../../production/stations/attendant';
import { turretLevel } from './turret-model';

/** The archer who stands at a crossbow turret at night. Only decoration: the turret shoots by itself. */
interface Archer extends Walker {
  turret: Building;
  /** the archer's figure */
  figure: Attendant;
  pos: Vector3;
  /** phase of the walking animation, in radians */
  walkPhase: number;
  /** inside the workers' house, running to the turret, standing there, or running back */
  state: 'home' | 'run' | 'post' | 'back';
  /** seconds until the archer leaves the house */
  departureDelay: number;
  /** seconds left of the recoil animation */
  recoilTime: number;
}
const archers = new Map<Building, Archer>();

/** Running speed in metres per second. */
const RUN_SPEED = 4.6;
/** Height of the turret's platform, in metres. */
const PLATFORM_HEIGHT = 0.18;
/** Distance at which the archer stands behind the crossbow, in metres. */
const ARCHER_DISTANCE = 0.55;

/**
 * True on a guest's device. Guests receive the whole farm again whenever something is built, so their archers appear
 * directly at their posts instead of running there each time.
 */
const isGuest = () => multiplayerRole() === 'guest';

function createArcher(turret: Building): Archer {
  const figure = npcMake(scene, {
    x: turret.x,
    z: turret.z,
    scale: 0.72,
    workKind: 'besta',
    seed: 7 * turret.id + 3,
  });
  const { root } = figure.rig;
  return {
    turret,
    figure,
    pos: root.position,
    yaw: 0,
    walkAnimationStrength: 0,
    walkPhase: 0,
    plannedPath: null,
    state: 'home',
    departureDelay: isGuest() ? 0 : 0.7 * archers.size,
    recoilTime: 0,
  };
}

/** Returns the direction in which a turret's crossbow points, in world coordinates. */
export const turretDirection = ({ head: turningPart, quarterTurns }: Building) =>
  (turningPart?.rotation.y ?? 0) + (quarterTurns * Math.PI) / 2;

export const startRecoil = (turret: Building) => {
  const archer = archers.get(turret);
  if (archer) archer.recoilTime = 0.22;
};

function hideArcher(archer: Archer, departureDelay: number) {
  setFields(archer, { state: 'home', departureDelay, plannedPath: null });
  archer.figure.rig.root.visible = false;
}

function leaveHome(archer: Archer) {
  const house = workHouse();
  const { root } = archer.figure.rig;
  root.visible = true;
  if (house && !isGuest()) {
    const { x, z } = doorSpot(house);
    archer.pos.set(x, 0, z);
    setFields(archer, { state: 'run', plannedPath: null });
    return;
  }
  archer.pos.set(archer.turret.x, PLATFORM_HEIGHT, archer.turret.z);
  if (!isGuest()) addPuff(archer.turret.x, 1, archer.turret.z, 1.4);
  archer.state = 'post';
}

function runArcher(archer: Archer, dt: number, isOnDuty: boolean) {
  const house = workHouse();
  const isReturning = archer.state === 'back';
  if (isReturning && !house) {
    hideArcher(archer, 0.5);
    return;
  }
  const goal = isReturning && house ? doorSpot(house) : archer.turret;
  archer.walkAnimationStrength = 0;
  const walkResult = navGo(archer, goal.x, goal.z, isReturning ? 0.8 : 1.45, dt, RUN_SPEED);
  archer.pos.y = 0;
  runPose(archer);
  if (walkResult === 'walk') {
    if (!isReturning && !isOnDuty) setFields(archer, { state: 'back', plannedPath: null });
    return;
  }
  if (isReturning) hideArcher(archer, 0.5 + Math.random());
  else {
    if (walkResult === 'fail') archer.pos.set(archer.turret.x, PLATFORM_HEIGHT, archer.turret.z);
    setFields(archer, { state: 'post', plannedPath: null });
  }
}

function runPose({ figure, walkAnimationStrength, yaw, walkPhase }: Archer) {
  const { root, body, legs, armR, armL } = figure.rig;
  const swing = Math.sin(walkPhase) * walkAnimationStrength;
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.9 * swing;
  legs[1].rotation.x = -0.9 * swing;
  armR.rotation.x = -0.9 * swing - 0.2;
  armL.rotation.x = 0.9 * swing - 0.2;
  body.position.y = 0.07 * Math.abs(swing);
  body.rotation.x = 0.14 * walkAnimationStrength;
}

function standAtPost(archer: Archer, dt: number, isOnDuty: boolean, isAiming: boolean) {
  if (!isOnDuty) {
    if (workHouse()) setFields(archer, { state: 'back', plannedPath: null });
    else hideArcher(archer, 0.5);
    return;
  }
  const { turret, pos, figure, recoilTime } = archer;
  const yaw = turretDirection(turret);
  const moveShare = damp(9, dt);
  pos.x = lerp(pos.x, turret.x - ARCHER_DISTANCE * Math.sin(yaw), moveShare);
  pos.z = lerp(pos.z, turret.z - ARCHER_DISTANCE * Math.cos(yaw), moveShare);
  pos.y = lerp(pos.y, PLATFORM_HEIGHT, moveShare);
  const turnShare = damp(12, dt);
  archer.yaw = lerpAngle(archer.yaw, yaw, turnShare);
  const { root, body, legs, armR, armL } = figure.rig;
  root.rotation.y = archer.yaw;
  const cooldown = turret.cooldown ?? 0;
  const crankAngle =
    cooldown > 0 && cooldown < 0.9 * turretLevel(turret.lvl).cooldown
      ? 0.2 * Math.sin(14 * game.time)
      : 0;
  const rightArmAngle = isAiming ? (recoilTime > 0 ? -0.75 : -1.15 + crankAngle) : -0.15;
  const leanAngle = isAiming ? (recoilTime > 0 ? -0.12 : 0.06) : 0;
  for (const [joint, angle] of [
    [armR, rightArmAngle],
    [armL, isAiming ? -1.2 : -0.15],
    [body, leanAngle],
    [legs[0], 0],
    [legs[1], 0],
  ] as const)
    joint.rotation.x = lerp(joint.rotation.x, angle, turnShare);
  body.position.y = 0.008 * Math.sin(2 * game.time + 1.3 * turret.id);
}

/** Updates a turret's archer for one frame. */
export function archerUpdate(turret: Building, dt: number, isAiming: boolean): void {
  const archer = archers.get(turret) ?? createArcher(turret);
  archers.set(turret, archer);
  const isOnDuty = isNight() && !calmMode();
  archer.recoilTime = Math.max(0, archer.recoilTime - dt);
  if (archer.state === 'home') {
    if (isOnDuty) archer.departureDelay -= dt;
    if (!isOnDuty || archer.departureDelay > 0) return;
    leaveHome(archer);
  }
  archer.walkPhase += dt * 17 * archer.walkAnimationStrength;
  if (archer.state === 'post') standAtPost(archer, dt, isOnDuty, isAiming);
  else runArcher(archer, dt, isOnDuty);
}

function removeArcher(turret: Building, { figure }: Archer) {
  figure.rig.root.removeFromParent();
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

import { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { damp, lerp, lerpAngle } from '../engine/core/maths';
import { type Pos, pointAbove } from '../engine/core/points';
import { burst } from '../engine/effects/particles';
import { clampWorld } from '../engine/world/sea';
import { fenceSolid, resolveObstacles } from '../engine/world/solid';
import { updateAct } from './actions';
import { tileIJ, tileKey } from './beds';
import { buffOn } from './buffs';
import { paths } from './buildings';
import { controls } from './controls';
import { inside, PUSH_DAMPING, player } from './player';
import { poseFarmer } from './poses';

/** True while the player can't walk, whatever the input. */
export const isHeldInPlace = hook((): boolean => false);

/** Pushes a body of radius r out of haunts. */
export const pushOutOfHaunts = hook((_pos: Pos, _r: number): void => {});

/** Returns the camera's rotation from north, in radians: "up" must always walk away from the camera. */
export const cameraTurn = hook((): number => 0);

/** Radius of the player's body for collisions with solid things, in metres. */
const BODY_RADIUS = 0.42;
/** Radius of the player's body for collisions with haunts, in metres. */
const BODY_RADIUS_FOR_HAUNTS = 0.38;
/** Longest move between two collision checks, in metres, so that the player can't get through a fence. */
const MAX_STEP = 0.3;

/** True if a point is on stone path. */
export const onPath = (x: number, z: number) => {
  if (!paths.size) return false;
  const { i, j } = tileIJ(x, z);
  return paths.has(tileKey(i, j));
};

const pressed = (a: string, b: string) => (controls.keys.has(a) || controls.keys.has(b) ? 1 : 0);

/** Writes the direction of the movement input, with a length of at most 1. */
export function inputDir(out: Vector3): Vector3 {
  out.set(0, 0, 0);
  if (isHeldInPlace()) return out;
  const { stick } = controls;
  out.x = pressed('d', 'arrowright') - pressed('a', 'arrowleft') + (stick.on ? stick.x : 0);
  out.z = pressed('s', 'arrowdown') - pressed('w', 'arrowup') + (stick.on ? stick.y : 0);
  const turn = cameraTurn();
  if (turn) out.applyAxisAngle(UP_AXIS, turn);
  return out.clampLength(0, 1);
}

const UP_AXIS = new Vector3(0, 1, 0);
const walkDirection = new Vector3();

/** Moves the player and advances the current action. */
export function updatePlayer(dt: number): void {
  player.invuln = Math.max(0, player.invuln - dt);
  inputDir(walkDirection);
  const moving = game.state === 'playing' && walkDirection.lengthSq() > 0.01;
  const room = inside.indoors && !inside.inMine;
  player.running = moving && !room && (controls.keys.has('shift') || controls.run);

  const way = moving ? walkingSpeed(room) * dt : 0;
  // exact integral of the damped push, so that its distance doesn't depend on the frame rate
  const push = damp(PUSH_DAMPING, dt) / PUSH_DAMPING;
  go(walkDirection.x * way + player.kb.x * push, walkDirection.z * way + player.kb.z * push);
  player.kb.multiplyScalar(Math.exp(-PUSH_DAMPING * dt));

  if (moving && !player.act) player.targetYaw = Math.atan2(walkDirection.x, walkDirection.z);
  player.yaw = lerpAngle(player.yaw, player.targetYaw, damp(14, dt));

  player.moveAmt = lerp(player.moveAmt, moving ? 1 : 0, damp(10, dt));
  if (moving) player.walk += dt * (player.running ? 17 : 11);
  if (player.running && Math.random() < 15 * dt) {
    burst(pointAbove(player.pos, 0.1), 0xcdb68a, 1, 1, 1.2, 0.3);
  }
  updateAct(dt);
  poseFarmer(dt);
}

/** Returns the current walking speed, in metres per second. */
function walkingSpeed(room: boolean): number {
  let v = player.speed;
  if (room) v *= 0.7;
  if (!inside.indoors && onPath(player.pos.x, player.pos.z)) v *= 1.35;
  if (player.running) v *= 1.7;
  if (buffOn('rapido')) v *= 1.25;
  if (player.act) v *= 0.4;
  return v;
}

/** Moves the player and resolves collisions. */
function go(dx: number, dz: number) {
  const steps = Math.max(1, Math.ceil(Math.hypot(dx, dz) / MAX_STEP));
  for (let n = 0; n < steps; n++) {
    player.pos.x += dx / steps;
    player.pos.z += dz / steps;
    resolveCollisions(player.pos);
  }
}

function resolveCollisions(pos: Pos) {
  if (inside.place) {
    inside.place.walls(pos, BODY_RADIUS);
    return;
  }
  pushOutOfHaunts(pos, BODY_RADIUS_FOR_HAUNTS);
  resolveObstacles(pos, BODY_RADIUS);
  fenceSolid(pos, BODY_RADIUS);
  clampWorld(pos);
}

import type { Object3D } from 'three';
import { game } from '../../../engine/core/game';
import { angDiff, clamp, damp, lerp } from '../../../engine/core/maths';
import { farmText } from '../../../farm/news';
import { inside, player, toPlayer } from '../../../farm/player';
import { type Cao, caoFase } from './dogs';
import { HEAD_Y, HEAD_Z, TAIL } from './model';

/** A dog's pose. Lengths in metres, angles in radians. */
interface Pose {
  /** height and tilt of the body */
  y: number;
  tilt: number;
  /** angles of the front and back legs, neck, head and tail */
  front: number;
  back: number;
  neck: number;
  nod: number;
  tail: number;
}

const STANDS: Pose = { y: 0, tilt: 0, front: 0, back: 0, neck: 0, nod: 0, tail: TAIL };
const SITS: Pose = {
  ...STANDS,
  y: -0.07,
  tilt: -0.42,
  front: 0.42,
  back: -0.78,
  nod: 0.4,
  tail: 0,
};
const SNIFFS: Pose = { ...STANDS, tilt: 0.16, front: -0.16, back: -0.16, neck: 1.45, nod: -0.75 };
const SLEEPS: Pose = {
  y: -0.27,
  tilt: 0,
  front: -1.45,
  back: -1.35,
  neck: 1.05,
  nod: -0.95,
  tail: -0.1,
};

/** Seconds of standing still after which a dog changes its pose, and after which it is asleep. */
const IDLE = 0.7;
const ASLEEP = 7.5;
/** Distances in metres at which a dog looks at the player, and at which its thoughts are shown. */
const LOOKS = 5;
const TELLS = 12;

/**
 * Returns the pose of a dog that stands still. It depends on the dog's position, so that every device shows the same.
 */
function poseOf(c: Cao): Pose {
  if (c.down || c.still < IDLE) return STANDS;
  if (c.still > ASLEEP) return SLEEPS;
  if (!c.comeu) return SITS;
  return [SNIFFS, SITS, SNIFFS, STANDS][Math.abs(Math.round(7 * (c.pos.x + c.pos.z))) % 4] ?? SITS;
}

declare module './dogs' {
  interface Cao {
    /** the dog's pose in the last frame */
    holds?: Pose;
    /** `game.time` of the next symbol above the dog */
    thinksAt?: number;
  }
}

/** Animates a dog. Runs on every device. */
export function caoPose(c: Cao, dt: number): void {
  const { root, body, neck, head, eyes, ears, tail, legs } = c.rig;
  const { time } = game;
  c.still = c.moving > 0.1 || c.alvo ? 0 : c.still + dt;
  const want = poseOf(c);
  c.holds ??= { ...want };
  const now = c.holds;
  const k = damp(7, dt);
  for (const part of PARTS) now[part] = lerp(now[part], want[part], k);
  const sleeps = want === SLEEPS;

  const { esc, cabeca } = caoFase(c);
  root.scale.setScalar(esc);
  head.scale.setScalar(cabeca);
  root.position.set(c.pos.x, lerp(root.position.y, c.down ? 0.1 : 0, k), c.pos.z);
  root.rotation.y = c.yaw;

  c.walk += 14 * dt * c.moving;
  const swing = 0.8 * Math.sin(c.walk) * c.moving;
  body.rotation.z = lerp(body.rotation.z, c.down ? Math.PI / 2 : 0, damp(c.down ? 6 : 8, dt));
  body.rotation.x = now.tilt;
  body.position.y = now.y + 0.03 * Math.abs(Math.sin(c.walk)) * c.moving;
  body.scale.y = 1 + (sleeps ? 0.025 : 0.01) * Math.sin((sleeps ? 1.8 : 4) * time);
  for (let i = 0; i < legs.length; i++) {
    const leg = legs[i] as Object3D;
    leg.rotation.x = (i < 2 ? now.front : now.back) + (i === 0 || i === 3 ? swing : -swing);
  }

  c.lunge = lerp(c.lunge, 0, damp(10, dt));
  const near = !inside.indoors && toPlayer(c.pos) < LOOKS && !sleeps && !c.down && !c.alvo;
  const aside = near
    ? clamp(angDiff(c.yaw, Math.atan2(player.pos.x - c.pos.x, player.pos.z - c.pos.z)), -0.9, 0.9)
    : 0;
  head.rotation.y = lerp(head.rotation.y, aside, damp(6, dt));
  const snuffles = want === SNIFFS ? 0.08 * Math.sin(11 * time) : 0;
  neck.rotation.x = now.neck + snuffles + 0.04 * Math.sin(2 * c.walk) * c.moving;
  head.rotation.x = now.nod - 0.5 * c.lunge - (c.alvo ? 0.12 : 0);
  head.position.set(0, HEAD_Y, HEAD_Z + 0.13 * c.lunge);
  eyes.scale.y = sleeps || c.down ? 0.12 : 1;
  const flaps = 0.25 * Math.abs(Math.sin(c.walk)) * c.moving + (c.alvo ? 0.35 : 0);
  const [left, right] = ears;
  left.rotation.z = 0.35 + flaps + 0.5 * c.lunge;
  right.rotation.z = -left.rotation.z;

  const wag = c.down || sleeps ? 0 : 0.5 * Math.sin((c.moving > 0.1 || near ? 14 : 7) * time);
  tail.rotation.set(now.tail, wag, 0);
  think(c, sleeps);
}

const PARTS = Object.keys(STANDS) as (keyof Pose)[];

/** Shows a "z" above a sleeping dog, and meat above a hungry one. */
function think(c: Cao, sleeps: boolean) {
  if (c.down || c.alvo || (!sleeps && c.comeu) || game.time < (c.thinksAt ?? 0)) return;
  c.thinksAt = game.time + (sleeps ? 3.2 : 7);
  if (toPlayer(c.pos) < TELLS)
    farmText(c.pos, sleeps ? 0.7 : 1.25, sleeps ? 'z' : '🍖', 'info', 1.6);
}

import type { Object3D } from 'three';
import { game } from '../../../engine/core/game';
import { angDiff, clamp, damp, lerp } from '../../../engine/core/maths';
import { showFarmText } from '../../../farm/news';
import { distanceToPlayer, inside, player } from '../../../farm/player';
import { type Cao, caoFase } from './dogs';
import { HEAD_Y, HEAD_Z, TAIL_ANGLE } from './model';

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

const STANDING: Pose = { y: 0, tilt: 0, front: 0, back: 0, neck: 0, nod: 0, tail: TAIL_ANGLE };
const SITTING: Pose = {
  ...STANDING,
  y: -0.07,
  tilt: -0.42,
  front: 0.42,
  back: -0.78,
  nod: 0.4,
  tail: 0,
};
const SNIFFING: Pose = {
  ...STANDING,
  tilt: 0.16,
  front: -0.16,
  back: -0.16,
  neck: 1.45,
  nod: -0.75,
};
const SLEEPING: Pose = {
  y: -0.27,
  tilt: 0,
  front: -1.45,
  back: -1.35,
  neck: 1.05,
  nod: -0.95,
  tail: -0.1,
};

/** Seconds of standing still after which a dog changes its pose, and after which it is asleep. */
const POSE_DELAY = 0.7;
const SLEEP_DELAY = 7.5;
/** Distances in metres at which a dog looks at the player, and at which its thoughts are shown. */
const LOOK_DISTANCE = 5;
const THOUGHT_DISTANCE = 12;

/**
 * Returns the pose of a dog that stands still. It depends on the dog's position, so that every device shows the same.
 */
function restingPose(dog: Cao): Pose {
  if (dog.down || dog.still < POSE_DELAY) return STANDING;
  if (dog.still > SLEEP_DELAY) return SLEEPING;
  if (!dog.comeu) return SITTING;
  return (
    [SNIFFING, SITTING, SNIFFING, STANDING][
      Math.abs(Math.round(7 * (dog.pos.x + dog.pos.z))) % 4
    ] ?? SITTING
  );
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
export function caoPose(dog: Cao, dt: number): void {
  const { root, body, neck, head, eyes, ears, tail, legs } = dog.rig;
  const { time } = game;
  dog.still = dog.moving > 0.1 || dog.alvo ? 0 : dog.still + dt;
  const want = restingPose(dog);
  dog.holds ??= { ...want };
  const now = dog.holds;
  const k = damp(7, dt);
  for (const part of POSE_PARTS) now[part] = lerp(now[part], want[part], k);
  const sleeps = want === SLEEPING;

  const { esc, cabeca } = caoFase(dog);
  root.scale.setScalar(esc);
  head.scale.setScalar(cabeca);
  root.position.set(dog.pos.x, lerp(root.position.y, dog.down ? 0.1 : 0, k), dog.pos.z);
  root.rotation.y = dog.yaw;

  dog.walk += 14 * dt * dog.moving;
  const swing = 0.8 * Math.sin(dog.walk) * dog.moving;
  body.rotation.z = lerp(body.rotation.z, dog.down ? Math.PI / 2 : 0, damp(dog.down ? 6 : 8, dt));
  body.rotation.x = now.tilt;
  body.position.y = now.y + 0.03 * Math.abs(Math.sin(dog.walk)) * dog.moving;
  body.scale.y = 1 + (sleeps ? 0.025 : 0.01) * Math.sin((sleeps ? 1.8 : 4) * time);
  for (let i = 0; i < legs.length; i++) {
    const leg = legs[i] as Object3D;
    leg.rotation.x = (i < 2 ? now.front : now.back) + (i === 0 || i === 3 ? swing : -swing);
  }

  dog.lunge = lerp(dog.lunge, 0, damp(10, dt));
  const near =
    !inside.indoors &&
    distanceToPlayer(dog.pos) < LOOK_DISTANCE &&
    !sleeps &&
    !dog.down &&
    !dog.alvo;
  const aside = near
    ? clamp(
        angDiff(dog.yaw, Math.atan2(player.pos.x - dog.pos.x, player.pos.z - dog.pos.z)),
        -0.9,
        0.9,
      )
    : 0;
  head.rotation.y = lerp(head.rotation.y, aside, damp(6, dt));
  const snuffles = want === SNIFFING ? 0.08 * Math.sin(11 * time) : 0;
  neck.rotation.x = now.neck + snuffles + 0.04 * Math.sin(2 * dog.walk) * dog.moving;
  head.rotation.x = now.nod - 0.5 * dog.lunge - (dog.alvo ? 0.12 : 0);
  head.position.set(0, HEAD_Y, HEAD_Z + 0.13 * dog.lunge);
  eyes.scale.y = sleeps || dog.down ? 0.12 : 1;
  const flaps = 0.25 * Math.abs(Math.sin(dog.walk)) * dog.moving + (dog.alvo ? 0.35 : 0);
  const [left, right] = ears;
  left.rotation.z = 0.35 + flaps + 0.5 * dog.lunge;
  right.rotation.z = -left.rotation.z;

  const wag = dog.down || sleeps ? 0 : 0.5 * Math.sin((dog.moving > 0.1 || near ? 14 : 7) * time);
  tail.rotation.set(now.tail, wag, 0);
  showThought(dog, sleeps);
}

const POSE_PARTS = Object.keys(STANDING) as (keyof Pose)[];

/** Shows a "z" above a sleeping dog, and meat above a hungry one. */
function showThought(dog: Cao, sleeps: boolean) {
  if (dog.down || dog.alvo || (!sleeps && dog.comeu) || game.time < (dog.thinksAt ?? 0)) return;
  dog.thinksAt = game.time + (sleeps ? 3.2 : 7);
  if (distanceToPlayer(dog.pos) < THOUGHT_DISTANCE)
    showFarmText(dog.pos, sleeps ? 0.7 : 1.25, sleeps ? 'z' : '🍖', 'info', 1.6);
}

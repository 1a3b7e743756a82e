import type { Object3D } from 'three';
import { game } from '../../../engine/core/game';
import { angDiff, clamp, damp, lerp } from '../../../engine/core/maths';
import { floatTextOnFarm } from '../../../farm/news';
import { distanceToPlayer, player } from '../../../farm/player';
import { type Cao, caoFase } from './dogs';
import { HEAD_OFFSET_Y, HEAD_OFFSET_Z, TAIL_ANGLE } from './model';

/** A dog's pose. Lengths in metres, angles in radians. */
interface Pose {
  /** how much higher the body is than when the dog stands; negative if lower */
  bodyOffsetY: number;
  bodyAngle: number;
  frontLegAngle: number;
  backLegAngle: number;
  neckAngle: number;
  headAngle: number;
  tailAngle: number;
}

const STANDING_POSE: Pose = {
  bodyOffsetY: 0,
  bodyAngle: 0,
  frontLegAngle: 0,
  backLegAngle: 0,
  neckAngle: 0,
  headAngle: 0,
  tailAngle: TAIL_ANGLE,
};
const SITTING_POSE: Pose = {
  ...STANDING_POSE,
  bodyOffsetY: -0.07,
  bodyAngle: -0.42,
  frontLegAngle: 0.42,
  backLegAngle: -0.78,
  headAngle: 0.4,
  tailAngle: 0,
};
const SNIFFING_POSE: Pose = {
  ...STANDING_POSE,
  bodyAngle: 0.16,
  frontLegAngle: -0.16,
  backLegAngle: -0.16,
  neckAngle: 1.45,
  headAngle: -0.75,
};
const SLEEPING_POSE: Pose = {
  bodyOffsetY: -0.27,
  bodyAngle: 0,
  frontLegAngle: -1.45,
  backLegAngle: -1.35,
  neckAngle: 1.05,
  headAngle: -0.95,
  tailAngle: -0.1,
};

/** Seconds of standing still after which a dog sits down or sniffs. */
const POSE_DELAY = 0.7;
/** Seconds of standing still after which a dog falls asleep. */
const SLEEP_DELAY = 7.5;
/** Distance in metres within which a dog looks at the player. */
const LOOK_DISTANCE = 5;
/** Distance in metres within which the symbols above a dog, such as a "z", are shown. */
const THOUGHT_DISTANCE = 12;

/**
 * Returns the pose of a dog that stands still. Chooses it by the dog's position instead of at random, so that every
 * device shows the same pose.
 */
function restingPose(dog: Cao): Pose {
  if (dog.isWounded || dog.stillTime < POSE_DELAY) return STANDING_POSE;
  if (dog.stillTime > SLEEP_DELAY) return SLEEPING_POSE;
  if (!dog.mealKind) return SITTING_POSE;
  return (
    [SNIFFING_POSE, SITTING_POSE, SNIFFING_POSE, STANDING_POSE][
      Math.abs(Math.round(7 * (dog.pos.x + dog.pos.z))) % 4
    ] ?? SITTING_POSE
  );
}

declare module './dogs' {
  interface Cao {
    /** the dog's pose in the last frame */
    currentPose?: Pose;
    /** `game.time` at which the next symbol, such as a "z", may appear above the dog */
    nextThoughtTime?: number;
  }
}

/** Animates a dog. Runs on every device. */
export function caoPose(dog: Cao, dt: number): void {
  const { root, body, neck, head, eyes, ears, tail, legs } = dog.rig;
  const { time } = game;
  dog.stillTime = dog.walkAnimationStrength > 0.1 || dog.target ? 0 : dog.stillTime + dt;
  const targetPose = restingPose(dog);
  dog.currentPose ??= { ...targetPose };
  const pose = dog.currentPose;
  const poseShare = damp(7, dt);
  for (const part of POSE_PARTS) pose[part] = lerp(pose[part], targetPose[part], poseShare);
  const isAsleep = targetPose === SLEEPING_POSE;

  const { scale, headScale } = caoFase(dog);
  root.scale.setScalar(scale);
  head.scale.setScalar(headScale);
  root.position.set(
    dog.pos.x,
    lerp(root.position.y, dog.isWounded ? 0.1 : 0, poseShare),
    dog.pos.z,
  );
  root.rotation.y = dog.yaw;

  dog.walk += 14 * dt * dog.walkAnimationStrength;
  const swing = 0.8 * Math.sin(dog.walk) * dog.walkAnimationStrength;
  body.rotation.z = lerp(
    body.rotation.z,
    dog.isWounded ? Math.PI / 2 : 0,
    damp(dog.isWounded ? 6 : 8, dt),
  );
  body.rotation.x = pose.bodyAngle;
  body.position.y =
    pose.bodyOffsetY + 0.03 * Math.abs(Math.sin(dog.walk)) * dog.walkAnimationStrength;
  body.scale.y = 1 + (isAsleep ? 0.025 : 0.01) * Math.sin((isAsleep ? 1.8 : 4) * time);
  for (let i = 0; i < legs.length; i++) {
    const leg = legs[i] as Object3D;
    leg.rotation.x =
      (i < 2 ? pose.frontLegAngle : pose.backLegAngle) + (i === 0 || i === 3 ? swing : -swing);
  }

  dog.headThrust = lerp(dog.headThrust, 0, damp(10, dt));
  const isPlayerNear =
    distanceToPlayer(dog.pos) < LOOK_DISTANCE && !isAsleep && !dog.isWounded && !dog.target;
  const headTurn = isPlayerNear
    ? clamp(
        angDiff(dog.yaw, Math.atan2(player.pos.x - dog.pos.x, player.pos.z - dog.pos.z)),
        -0.9,
        0.9,
      )
    : 0;
  head.rotation.y = lerp(head.rotation.y, headTurn, damp(6, dt));
  const sniffAngle = targetPose === SNIFFING_POSE ? 0.08 * Math.sin(11 * time) : 0;
  neck.rotation.x =
    pose.neckAngle + sniffAngle + 0.04 * Math.sin(2 * dog.walk) * dog.walkAnimationStrength;
  head.rotation.x = pose.headAngle - 0.5 * dog.headThrust - (dog.target ? 0.12 : 0);
  head.position.set(0, HEAD_OFFSET_Y, HEAD_OFFSET_Z + 0.13 * dog.headThrust);
  eyes.scale.y = isAsleep || dog.isWounded ? 0.12 : 1;
  const earAngle =
    0.25 * Math.abs(Math.sin(dog.walk)) * dog.walkAnimationStrength + (dog.target ? 0.35 : 0);
  const [left, right] = ears;
  left.rotation.z = 0.35 + earAngle + 0.5 * dog.headThrust;
  right.rotation.z = -left.rotation.z;

  const tailSwing =
    dog.isWounded || isAsleep
      ? 0
      : 0.5 * Math.sin((dog.walkAnimationStrength > 0.1 || isPlayerNear ? 14 : 7) * time);
  tail.rotation.set(pose.tailAngle, tailSwing, 0);
  showThought(dog, isAsleep);
}

const POSE_PARTS = Object.keys(STANDING_POSE) as (keyof Pose)[];

/** Shows a "z" above a sleeping dog, and meat above a hungry one. */
function showThought(dog: Cao, isAsleep: boolean) {
  if (
    dog.isWounded ||
    dog.target ||
    (!isAsleep && dog.mealKind) ||
    game.time < (dog.nextThoughtTime ?? 0)
  )
    return;
  dog.nextThoughtTime = game.time + (isAsleep ? 3.2 : 7);
  if (distanceToPlayer(dog.pos) < THOUGHT_DISTANCE)
    floatTextOnFarm(dog.pos, isAsleep ? 0.7 : 1.25, isAsleep ? 'z' : '🍖', 'info', 1.6);
}

import { hook } from '../engine/core/hook';
import { easeInOut, easeOut, lerp } from '../engine/core/maths';
import type { PlayerAction } from './player';

/**
 * A pose of a player's figure. Angles are in radians, about the axis from left to right: negative angles move an arm
 * forward, positive ones bend the body forward.
 */
export interface FigurePose {
  rightArmAngle: number;
  /** angle of the tool in the right hand */
  toolAngle: number;
  bodyAngle: number;
  /** if absent, the left arm swings as in walking */
  leftArmAngle?: number | undefined;
  /** rotation of the whole figure about the vertical axis, in radians */
  turnAngle?: number;
  /** height of a jump, in metres */
  jumpHeight?: number;
}

/** A function that returns the pose at an action's progress, 0 to 1. The next call may reuse the returned object. */
export type PoseFunction = (progress: number, act: PlayerAction) => FigurePose;

/** The pose that `chopPose` returns. The object is reused, so that frames allocate no memory. */
const reusedChopPose: FigurePose = { rightArmAngle: 0, toolAngle: 0, bodyAngle: 0 };

/** Returns the pose of a blow from above the head. The tool starts to fall at 0.46 of the action, and hits at 0.58. */
export function chopPose(progress: number): FigurePose {
  if (progress < 0.4) {
    const raiseProgress = easeInOut(progress / 0.4);
    reusedChopPose.rightArmAngle = lerp(-0.9, -3, raiseProgress);
    reusedChopPose.toolAngle = lerp(-0.1, -0.55, raiseProgress);
    reusedChopPose.bodyAngle = lerp(0, -0.1, raiseProgress);
  } else if (progress < 0.46) {
    reusedChopPose.rightArmAngle = -3 - 0.06 * Math.sin((Math.PI * (progress - 0.4)) / 0.06);
    reusedChopPose.toolAngle = -0.55;
    reusedChopPose.bodyAngle = -0.1;
  } else if (progress < 0.58) {
    const dropProgress = (progress - 0.46) / 0.12;
    reusedChopPose.rightArmAngle = lerp(-3, -0.35, dropProgress * dropProgress);
    reusedChopPose.toolAngle = lerp(-0.55, -0.4, dropProgress);
    reusedChopPose.bodyAngle = lerp(-0.1, 0.22, dropProgress * dropProgress);
  } else {
    const returnProgress = easeOut((progress - 0.58) / 0.42);
    reusedChopPose.rightArmAngle = lerp(-0.35, -0.9, returnProgress);
    reusedChopPose.toolAngle = lerp(-0.4, -0.1, returnProgress);
    reusedChopPose.bodyAngle = lerp(0.22, 0, returnProgress);
  }
  reusedChopPose.leftArmAngle = 0.7 * reusedChopPose.rightArmAngle;
  return reusedChopPose;
}

/** Returns the pose of a simple sword stroke. */
export const swordPose = hook(
  (progress: number, _act: PlayerAction): FigurePose => ({
    rightArmAngle: lerp(-2.6, -0.5, easeOut(progress)),
    toolAngle: -0.4,
    bodyAngle: 0,
  }),
);

/** Returns 0 at the start and the end of an action, and 1 halfway. */
const halfSine = (progress: number) => Math.sin(Math.PI * progress);

/** Returns the pose of pouring water: the hand holds the can in front of the body, then tips it. */
export const pourPose = (progress: number): FigurePose => ({
  rightArmAngle: -1.2,
  toolAngle: 1.2 + 0.7 * halfSine(progress),
  bodyAngle: 0,
});

/** Returns the pose of an arm that is stretched out to plant, pick or fish. */
export const reachPose = (progress: number): FigurePose => ({
  rightArmAngle: -1 - 0.3 * halfSine(progress),
  toolAngle: 0,
  bodyAngle: 0,
});

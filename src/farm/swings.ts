import { hook } from '../engine/core/hook';
import { easeInOut, easeOut, lerp } from '../engine/core/maths';
import type { Act } from './player';

/** Rotations of a figure about the sideways axis, in radians: forward is negative for arms, positive for the body. */
export interface Swing {
  /** right arm */
  arm: number;
  /** tool in the right hand */
  tool: number;
  /** the body */
  lean: number;
  /** left arm; it moves with the walk if absent */
  armL?: number | undefined;
  /** rotation of the whole figure about the vertical axis, in radians */
  twist?: number;
  /** height of a jump, in metres */
  hop?: number;
}

/** Returns the pose at an action's progress, 0 to 1. The next call may reuse the returned object. */
export type Gesture = (progress: number, act: Act) => Swing;

const chop: Swing = { arm: 0, tool: 0, lean: 0 };

/** A swing from over the head: the tool starts to fall at 0.46 of the action and hits at 0.58. */
export function chopPose(progress: number): Swing {
  if (progress < 0.4) {
    const up = easeInOut(progress / 0.4);
    chop.arm = lerp(-0.9, -3, up);
    chop.tool = lerp(-0.1, -0.55, up);
    chop.lean = lerp(0, -0.1, up);
  } else if (progress < 0.46) {
    chop.arm = -3 - 0.06 * Math.sin((Math.PI * (progress - 0.4)) / 0.06);
    chop.tool = -0.55;
    chop.lean = -0.1;
  } else if (progress < 0.58) {
    const down = (progress - 0.46) / 0.12;
    chop.arm = lerp(-3, -0.35, down * down);
    chop.tool = lerp(-0.55, -0.4, down);
    chop.lean = lerp(-0.1, 0.22, down * down);
  } else {
    const back = easeOut((progress - 0.58) / 0.42);
    chop.arm = lerp(-0.35, -0.9, back);
    chop.tool = lerp(-0.4, -0.1, back);
    chop.lean = lerp(0.22, 0, back);
  }
  chop.armL = 0.7 * chop.arm;
  return chop;
}

/** The sword's basic stroke. */
export const swordPose = hook(
  (progress: number, _act: Act): Swing => ({
    arm: lerp(-2.6, -0.5, easeOut(progress)),
    tool: -0.4,
    lean: 0,
  }),
);

/** Returns 0 at the start and the end of an action, and 1 halfway. */
const halfSine = (progress: number) => Math.sin(Math.PI * progress);

/** The hand holds a can upright in front, then tips it. */
export const pourPose = (progress: number): Swing => ({
  arm: -1.2,
  tool: 1.2 + 0.7 * halfSine(progress),
  lean: 0,
});

/** The arm is stretched out to plant, pick or fish. */
export const reachPose = (progress: number): Swing => ({
  arm: -1 - 0.3 * halfSine(progress),
  tool: 0,
  lean: 0,
});

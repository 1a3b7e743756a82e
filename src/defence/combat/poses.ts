import { easeInOut, easeOut, lerp } from '../../engine/core/maths';
import { set } from '../../engine/core/set';
import { type Swing, swordPose } from '../../farm/swings';

type JointAngles = readonly [from: number, to: number];

/**
 * One phase of a stroke, with the angle of each joint at its beginning and end. `until` is the share of the stroke's
 * time at which it ends.
 */
interface Phase {
  until: number;
  ease: (u: number) => number;
  arm: JointAngles;
  tool: JointAngles;
  twist: JointAngles;
  lean: JointAngles;
}

const easeIn = (u: number) => u * u;
const UNCHANGED: JointAngles = [0, 0];

/** The three strokes of a combo: a cut from above, a thrust, and a heavy blow from above the head. */
const STROKE_PHASES: Record<1 | 2 | 3, readonly Phase[]> = {
  1: [
    {
      until: 0.3,
      ease: easeOut,
      arm: [-0.9, -2.7],
      tool: [-0.1, -0.5],
      twist: [0, 0.5],
      lean: [0, -0.08],
    },
    {
      until: 0.45,
      ease: easeIn,
      arm: [-2.7, -0.45],
      tool: [-0.4, -0.4],
      twist: [0.5, -0.35],
      lean: [-0.08, 0.2],
    },
    {
      until: 1,
      ease: easeOut,
      arm: [-0.45, -0.9],
      tool: [-0.4, -0.1],
      twist: [-0.35, 0],
      lean: [0.2, 0],
    },
  ],
  2: [
    {
      until: 0.3,
      ease: easeOut,
      arm: [-0.9, -0.15],
      tool: [-0.1, -1.1],
      twist: [0, 0.25],
      lean: [0, -0.05],
    },
    {
      until: 0.45,
      ease: easeOut,
      arm: [-0.15, -1.3],
      tool: [-1.1, -0.35],
      twist: [0.25, -0.12],
      lean: [-0.05, 0.28],
    },
    {
      until: 1,
      ease: easeOut,
      arm: [-1.3, -0.9],
      tool: [-0.35, -0.1],
      twist: [-0.12, 0],
      lean: [0.28, 0],
    },
  ],
  3: [
    {
      until: 0.25,
      ease: easeInOut,
      arm: [-1, -3.1],
      tool: [-0.1, -0.55],
      twist: UNCHANGED,
      lean: [0, -0.12],
    },
    {
      until: 0.45,
      ease: easeIn,
      arm: [-3.1, -0.3],
      tool: [-0.55, -0.4],
      twist: UNCHANGED,
      lean: [-0.12, 0.3],
    },
    {
      until: 1,
      ease: easeOut,
      arm: [-0.3, -0.9],
      tool: [-0.4, -0.1],
      twist: UNCHANGED,
      lean: [0.3, 0],
    },
  ],
};

const currentPose: Swing = { arm: 0, tool: 0, lean: 0 };

/** Returns the pose at `progress` (0 to 1) of a stroke. Each call returns the same object with new values. */
swordPose.answer((progress, { combo, spin }) => {
  if (spin) {
    const twist = 2 * Math.PI * easeOut(progress);
    return set(currentPose, { arm: -1.4, tool: -0.4, lean: 0.1, armL: 1.2, twist, hop: 0 });
  }
  const step = combo === 2 || combo === 3 ? combo : 1;
  const phases = STROKE_PHASES[step];
  const at = phases.findIndex(({ until }) => progress <= until);
  const phase = phases[at] ?? (phases[2] as Phase);
  const from = phases[at - 1]?.until ?? 0;
  const u = phase.ease((progress - from) / (phase.until - from));
  const turn = ([a, b]: JointAngles) => lerp(a, b, u);
  currentPose.arm = turn(phase.arm);
  currentPose.tool = turn(phase.tool);
  currentPose.lean = turn(phase.lean);
  currentPose.twist = turn(phase.twist);
  currentPose.armL = step === 2 ? 0.5 : currentPose.arm / 2;
  currentPose.hop = step === 3 ? 0.3 * Math.sin(Math.PI * progress) : 0;
  return currentPose;
});

import { easeInOut, easeOut, lerp } from '../../engine/core/maths';
import { setFields } from '../../engine/core/set';
import { type FigurePose, swordPose } from '../../farm/tool-poses';

type AngleRange = readonly [from: number, to: number];

/** One phase of a sword stroke. During the phase, each joint turns from its first angle to its second. */
interface StrokePhase {
  /** progress of the whole stroke, from 0 to 1, at which the phase ends */
  endProgress: number;
  ease: (phaseProgress: number) => number;
  armAngles: AngleRange;
  toolAngles: AngleRange;
  /** rotation of the whole player about the vertical axis */
  turnAngles: AngleRange;
  /** how far the body bends forward */
  bodyAngles: AngleRange;
}

const easeIn = (phaseProgress: number) => phaseProgress * phaseProgress;
const NO_ROTATION: AngleRange = [0, 0];

/** The three strokes of a combo: a cut from above, a thrust, and a heavy blow from above the head. */
const STROKE_PHASES: Record<1 | 2 | 3, readonly StrokePhase[]> = {
  1: [
    {
      endProgress: 0.3,
      ease: easeOut,
      armAngles: [-0.9, -2.7],
      toolAngles: [-0.1, -0.5],
      turnAngles: [0, 0.5],
      bodyAngles: [0, -0.08],
    },
    {
      endProgress: 0.45,
      ease: easeIn,
      armAngles: [-2.7, -0.45],
      toolAngles: [-0.4, -0.4],
      turnAngles: [0.5, -0.35],
      bodyAngles: [-0.08, 0.2],
    },
    {
      endProgress: 1,
      ease: easeOut,
      armAngles: [-0.45, -0.9],
      toolAngles: [-0.4, -0.1],
      turnAngles: [-0.35, 0],
      bodyAngles: [0.2, 0],
    },
  ],
  2: [
    {
      endProgress: 0.3,
      ease: easeOut,
      armAngles: [-0.9, -0.15],
      toolAngles: [-0.1, -1.1],
      turnAngles: [0, 0.25],
      bodyAngles: [0, -0.05],
    },
    {
      endProgress: 0.45,
      ease: easeOut,
      armAngles: [-0.15, -1.3],
      toolAngles: [-1.1, -0.35],
      turnAngles: [0.25, -0.12],
      bodyAngles: [-0.05, 0.28],
    },
    {
      endProgress: 1,
      ease: easeOut,
      armAngles: [-1.3, -0.9],
      toolAngles: [-0.35, -0.1],
      turnAngles: [-0.12, 0],
      bodyAngles: [0.28, 0],
    },
  ],
  3: [
    {
      endProgress: 0.25,
      ease: easeInOut,
      armAngles: [-1, -3.1],
      toolAngles: [-0.1, -0.55],
      turnAngles: NO_ROTATION,
      bodyAngles: [0, -0.12],
    },
    {
      endProgress: 0.45,
      ease: easeIn,
      armAngles: [-3.1, -0.3],
      toolAngles: [-0.55, -0.4],
      turnAngles: NO_ROTATION,
      bodyAngles: [-0.12, 0.3],
    },
    {
      endProgress: 1,
      ease: easeOut,
      armAngles: [-0.3, -0.9],
      toolAngles: [-0.4, -0.1],
      turnAngles: NO_ROTATION,
      bodyAngles: [0.3, 0],
    },
  ],
};

const currentPose: FigurePose = { rightArmAngle: 0, toolAngle: 0, bodyAngle: 0 };

/** Returns the pose at `progress` (0 to 1) of a stroke. Each call returns the same object with new values. */
swordPose.answer((progress, { comboStep, spin: isSpin }) => {
  if (isSpin) {
    const turnAngle = 2 * Math.PI * easeOut(progress);
    return setFields(currentPose, {
      rightArmAngle: -1.4,
      toolAngle: -0.4,
      bodyAngle: 0.1,
      leftArmAngle: 1.2,
      turnAngle,
      jumpHeight: 0,
    });
  }
  const stroke = comboStep === 2 || comboStep === 3 ? comboStep : 1;
  const phases = STROKE_PHASES[stroke];
  const phaseIndex = phases.findIndex(({ endProgress }) => progress <= endProgress);
  const phase = phases[phaseIndex] ?? (phases[2] as StrokePhase);
  const startProgress = phases[phaseIndex - 1]?.endProgress ?? 0;
  const phaseProgress = phase.ease(
    (progress - startProgress) / (phase.endProgress - startProgress),
  );
  const currentAngle = ([a, b]: AngleRange) => lerp(a, b, phaseProgress);
  currentPose.rightArmAngle = currentAngle(phase.armAngles);
  currentPose.toolAngle = currentAngle(phase.toolAngles);
  currentPose.bodyAngle = currentAngle(phase.bodyAngles);
  currentPose.turnAngle = currentAngle(phase.turnAngles);
  currentPose.leftArmAngle = stroke === 2 ? 0.5 : currentPose.rightArmAngle / 2;
  currentPose.jumpHeight = stroke === 3 ? 0.3 * Math.sin(Math.PI * progress) : 0;
  return currentPose;
});

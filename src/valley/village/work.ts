import { Group } from 'three';
import { game } from '../../engine/core/game';
import { angDiff, clamp, damp, lerp, smoothstep } from '../../engine/core/maths';
import { add } from '../../engine/core/meshes';
import { view } from '../../engine/core/page';
import { gBox, gCyl, gIco, torusGeometry } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { isTalking, lineSpokenBy } from '../../places/speech/say';
import type { ValleyResident } from './residents';

// Animations of the villagers at work, while nobody talks with them.

/**
 * Rotations of arms, tool, body and head in radians. All residents share this object, so that no new ones are created
 * in each frame.
 */
const pose = { rightArmAngle: 0, leftArmAngle: 0, toolAngle: 0, bodyLean: 0, headAngle: 0 };

function setPose(
  rightArmAngle: number,
  leftArmAngle: number,
  toolAngle: number,
  bodyLean: number,
  headAngle: number,
) {
  pose.rightArmAngle = rightArmAngle;
  pose.leftArmAngle = leftArmAngle;
  pose.toolAngle = toolAngle;
  pose.bodyLean = bodyLean;
  pose.headAngle = headAngle;
}

/**
 * Returns 1 while a resident works and 0 in their pauses, with soft changes between them. Work and pause together take
 * `cycleTime` seconds, of which the work takes the share `activeShare`.
 */
const workIntensity = (time: number, cycleTime: number, activeShare: number) =>
  smoothstep(
    clamp(4 * Math.min((time / cycleTime) % 1, activeShare - ((time / cycleTime) % 1)), 0, 1),
  );

interface Occupation {
  /** Creates the model of the tool in the person's hand. */
  createTool(): Group;
  /** Sets the pose for this time, in seconds. */
  animate(time: number): void;
}

const defineToolModel = (addParts: (toolGroup: Group) => void) => () => {
  const tool = new Group();
  addParts(tool);
  return mergeModel(tool);
};

/** The residents' tools and animations, in the order of VALE_MORADORES. */
const OCCUPATIONS: readonly Occupation[] = [
  {
    // scrapes off a fish's scales
    createTool: defineToolModel((toolGroup) => {
      add(toolGroup, gCyl(0.022, 0.022, 0.13, 6), mats().darkWood, 0, 0, 0, false);
      add(toolGroup, gBox(0.012, 0.24, 0.05), mats().steel, 0, -0.17, 0, false);
    }),
    animate: (time) => {
      const workAmount = workIntensity(time, 7, 0.75);
      setPose(
        -0.95 + 0.2 * workAmount * Math.sin(8 * time),
        -0.85 - 0.06 * workAmount,
        -0.9,
        0.16,
        0.3,
      );
    },
  },
  {
    // turns a fruit in her hands and lays it back
    createTool: defineToolModel((toolGroup) => {
      add(toolGroup, gIco(0.085, 2), mats().red, 0, -0.06, 0.05, false);
      add(toolGroup, gCyl(0.008, 0.008, 0.05, 4), mats().brown, 0, 0.03, 0.05, false);
    }),
    animate: (time) => {
      const liftAmount = workIntensity(time, 5, 0.6);
      const turnAmount = 0.1 * liftAmount * Math.sin(7 * time);
      setPose(
        -0.9 - 0.5 * liftAmount,
        -0.9 - 0.45 * liftAmount + turnAmount,
        turnAmount,
        0.14 * (1 - liftAmount),
        0.3 - 0.12 * liftAmount,
      );
    },
  },
  {
    // stirs, and tastes now and then
    createTool: defineToolModel((toolGroup) => {
      add(toolGroup, gCyl(0.016, 0.02, 0.5, 6), mats().wood, 0, -0.2, 0, false);
      add(toolGroup, gIco(0.055, 1), mats().wood, 0, -0.47, 0, false).scale.z = 0.6;
    }),
    animate: (time) => {
      const stirAmount = workIntensity(time, 9, 0.8);
      const stirAngle = 2.6 * time;
      setPose(
        lerp(-1.75, -1.15 + 0.14 * Math.sin(stirAngle), stirAmount),
        -0.35,
        lerp(-1.2, 0.75 + 0.2 * Math.cos(stirAngle), stirAmount),
        0.1 * stirAmount,
        lerp(-0.05, 0.28, stirAmount),
      );
    },
  },
  {
    // taps on a ring, then stops and looks at it
    createTool: defineToolModel((toolGroup) => {
      add(toolGroup, gCyl(0.016, 0.02, 0.3, 6), mats().wood, 0, -0.1, 0, false);
      add(toolGroup, gBox(0.06, 0.07, 0.15), mats().iron, 0, -0.25, 0, false);
    }),
    animate: (time) => {
      const workAmount = workIntensity(time, 6, 0.65);
      const tapAmount = workAmount * Math.abs(Math.sin(5.5 * time));
      setPose(-0.95 - 0.5 * tapAmount, -0.9, -0.75 - 0.25 * tapAmount, 0.2, 0.35);
    },
  },
  {
    // holds the string of his kite and pulls at it
    createTool: defineToolModel((toolGroup) => {
      add(toolGroup, gCyl(0.05, 0.05, 0.14, 10), mats().wood, 0, -0.04, 0.02, false).rotation.z =
        Math.PI / 2;
      add(
        toolGroup,
        torusGeometry(0.05, 0.014, 10),
        mats().white,
        0,
        -0.04,
        0.02,
        false,
      ).rotation.y = Math.PI / 2;
    }),
    animate: (time) => {
      const pullAmount = workIntensity(time, 4, 0.4);
      setPose(-2 + 0.3 * pullAmount * Math.sin(6 * time), -1.5 - 0.3 * pullAmount, 0, -0.08, -0.3);
    },
  },
];

/** Puts the resident's tool into their hand. */
export function giveTool(resident: ValleyResident, residentIndex: number): void {
  const occupation = OCCUPATIONS[residentIndex];
  if (occupation) resident.hand.add(occupation.createTool());
}

/** A resident works only if they are turned away from their bench by less than this angle, in radians. */
const MAX_ANGLE_FROM_BENCH = 0.9;

/**
 * Animates a resident at work. Call it after `updateWaitingCharacter`, which also moves the arms of residents at work.
 */
export function animateWork(resident: ValleyResident, residentIndex: number, dt: number): void {
  const { root, body, armR, armL, hand, head, waitingYaw: benchYaw, speaker } = resident;
  const angleFromBench = Math.abs(angDiff(benchYaw, root.rotation.y));
  const isWorking = !isTalking(speaker) && angleFromBench < MAX_ANGLE_FROM_BENCH;
  resident.workPoseWeight = lerp(
    resident.workPoseWeight,
    isWorking ? 1 : 0,
    damp(isWorking ? 2.5 : 7, dt),
  );
  const workPoseWeight = resident.workPoseWeight;
  OCCUPATIONS[residentIndex]?.animate(
    view.prefersReducedMotion ? 0 : game.time + 1.7 * residentIndex,
  );
  armR.rotation.x = lerp(armR.rotation.x, pose.rightArmAngle, workPoseWeight);
  armL.rotation.x = lerp(armL.rotation.x, pose.leftArmAngle, workPoseWeight);
  hand.rotation.x = pose.toolAngle * workPoseWeight;
  head.rotation.x = pose.headAngle * workPoseWeight;
  if (!lineSpokenBy(speaker)) body.rotation.x = pose.bodyLean * workPoseWeight;
}

import { Group } from 'three';
import { game } from '../../engine/core/game';
import { angDiff, clamp, damp, lerp, smoothstep } from '../../engine/core/maths';
import { add } from '../../engine/core/meshes';
import { view } from '../../engine/core/page';
import { gBox, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats } from '../../engine/models/palette';
import { currentLine, isTalking } from '../../places/speech/say';
import type { ValleyResident } from './residents';

// Animations of the villagers at work, while nobody talks with them.

/** Rotations of arms, tool, body and head in radians. There is one object for all, set anew for each person. */
const pose = { right: 0, left: 0, tool: 0, lean: 0, head: 0 };

function setPose(right: number, left: number, tool: number, lean: number, head: number) {
  pose.right = right;
  pose.left = left;
  pose.tool = tool;
  pose.lean = lean;
  pose.head = head;
}

/** Alternates between work and a pause: returns 1 while working and 0 in the pause, with soft changes between them. */
const workShare = (t: number, round: number, busy: number) =>
  smoothstep(clamp(4 * Math.min((t / round) % 1, busy - ((t / round) % 1)), 0, 1));

interface Trade {
  /** Creates the model of the tool in the person's hand. */
  held(): Group;
  /** Sets the pose for the time `t`, in seconds. */
  work(t: number): void;
}

const inHand = (make: (hand: Group) => void) => () => {
  const held = new Group();
  make(held);
  return mergeModel(held);
};

/** In the order of the residents. */
const TRADES: readonly Trade[] = [
  {
    // scales a fish
    held: inHand((hand) => {
      add(hand, gCyl(0.022, 0.022, 0.13, 6), mats().woodD, 0, 0, 0, false);
      add(hand, gBox(0.012, 0.24, 0.05), mats().steel, 0, -0.17, 0, false);
    }),
    work: (t) => {
      const busy = workShare(t, 7, 0.75);
      setPose(-0.95 + 0.2 * busy * Math.sin(8 * t), -0.85 - 0.06 * busy, -0.9, 0.16, 0.3);
    },
  },
  {
    // turns a fruit in her hands and lays it back
    held: inHand((hand) => {
      add(hand, gIco(0.085, 2), mats().red, 0, -0.06, 0.05, false);
      add(hand, gCyl(0.008, 0.008, 0.05, 4), mats().stem, 0, 0.03, 0.05, false);
    }),
    work: (t) => {
      const up = workShare(t, 5, 0.6);
      const rub = 0.1 * up * Math.sin(7 * t);
      setPose(-0.9 - 0.5 * up, -0.9 - 0.45 * up + rub, rub, 0.14 * (1 - up), 0.3 - 0.12 * up);
    },
  },
  {
    // stirs, and tastes now and then
    held: inHand((hand) => {
      add(hand, gCyl(0.016, 0.02, 0.5, 6), mats().wood, 0, -0.2, 0, false);
      add(hand, gIco(0.055, 1), mats().wood, 0, -0.47, 0, false).scale.z = 0.6;
    }),
    work: (t) => {
      const stir = workShare(t, 9, 0.8);
      const round = 2.6 * t;
      setPose(
        lerp(-1.75, -1.15 + 0.14 * Math.sin(round), stir),
        -0.35,
        lerp(-1.2, 0.75 + 0.2 * Math.cos(round), stir),
        0.1 * stir,
        lerp(-0.05, 0.28, stir),
      );
    },
  },
  {
    // taps on a ring, then stops and looks at it
    held: inHand((hand) => {
      add(hand, gCyl(0.016, 0.02, 0.3, 6), mats().wood, 0, -0.1, 0, false);
      add(hand, gBox(0.06, 0.07, 0.15), mats().iron, 0, -0.25, 0, false);
    }),
    work: (t) => {
      const busy = workShare(t, 6, 0.65);
      const tap = busy * Math.abs(Math.sin(5.5 * t));
      setPose(-0.95 - 0.5 * tap, -0.9, -0.75 - 0.25 * tap, 0.2, 0.35);
    },
  },
  {
    // holds the string of his kite and pulls at it
    held: inHand((hand) => {
      add(hand, gCyl(0.05, 0.05, 0.14, 10), mats().wood, 0, -0.04, 0.02, false).rotation.z =
        Math.PI / 2;
      add(hand, gTorus(0.05, 0.014, 10), mats().white, 0, -0.04, 0.02, false).rotation.y =
        Math.PI / 2;
    }),
    work: (t) => {
      const pull = workShare(t, 4, 0.4);
      setPose(-2 + 0.3 * pull * Math.sin(6 * t), -1.5 - 0.3 * pull, 0, -0.08, -0.3);
    },
  },
];

/** Puts the resident's tool into their hand. */
export function giveTool(npc: ValleyResident, i: number): void {
  const trade = TRADES[i];
  if (trade) npc.hand.add(trade.held());
}

/** Angle in radians from which a resident who has turned away from the bench stops working. */
const MAX_BENCH_ANGLE = 0.9;

/** Animates a resident at work. Call it after `updateCharacter`, which sets breathing and looking around. */
export function animateWork(npc: ValleyResident, i: number, dt: number): void {
  const { root, body, armR, armL, hand, head, yaw0, talker } = npc;
  const aside = Math.abs(angDiff(yaw0, root.rotation.y));
  const free = !isTalking(talker) && aside < MAX_BENCH_ANGLE;
  npc.busy = lerp(npc.busy, free ? 1 : 0, damp(free ? 2.5 : 7, dt));
  const share = npc.busy;
  TRADES[i]?.work(view.reduceMotion ? 0 : game.time + 1.7 * i);
  armR.rotation.x = lerp(armR.rotation.x, pose.right, share);
  armL.rotation.x = lerp(armL.rotation.x, pose.left, share);
  hand.rotation.x = pose.tool * share;
  head.rotation.x = pose.head * share;
  if (!currentLine(talker)) body.rotation.x = pose.lean * share;
}

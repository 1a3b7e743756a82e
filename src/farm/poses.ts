import type { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { damp, easeInOut, easeOut, lerp } from '../engine/core/maths';
import type { FarmerRig } from '../engine/models/rigs';
import { CHOP_KIND } from './actions';
import { type Act, player } from './player';

/** Turns about the sideways axis, in radians; forward is negative for arms, positive for the body. */
export interface Swing {
  /** right arm, and the tool in its hand */
  arm: number;
  tool: number;
  /** the body */
  lean: number;
  /** left arm; it follows as it likes when absent */
  armL?: number | undefined;
  /** the whole figure about the upright axis, and how high it leaps, in metres */
  twist?: number;
  hop?: number;
}

/** How the hand carries a tool at rest; 0 without a row. */
export const REST_TOOL: Record<string, number> = {
  enxada: -1.9,
  espada: -1.9,
  machado: -1.9,
  picareta: -1.9,
  martelo: -1.9,
  vara: -2.3,
};

const chop: Swing = { arm: 0, tool: 0, lean: 0 };

/** A tool swung over the head, at q of the way. The answer is one record, written anew by the next call. */
export function chopPose(q: number): Swing {
  if (q < 0.4) {
    const up = easeInOut(q / 0.4);
    chop.arm = lerp(-0.9, -3, up);
    chop.tool = lerp(-0.1, -0.55, up);
    chop.lean = lerp(0, -0.1, up);
  } else if (q < 0.46) {
    chop.arm = -3 - 0.06 * Math.sin((Math.PI * (q - 0.4)) / 0.06);
    chop.tool = -0.55;
    chop.lean = -0.1;
  } else if (q < 0.58) {
    const down = (q - 0.46) / 0.12;
    chop.arm = lerp(-3, -0.35, down * down);
    chop.tool = lerp(-0.55, -0.4, down);
    chop.lean = lerp(-0.1, 0.22, down * down);
  } else {
    const back = easeOut((q - 0.58) / 0.42);
    chop.arm = lerp(-0.35, -0.9, back);
    chop.tool = lerp(-0.4, -0.1, back);
    chop.lean = lerp(0.22, 0, back);
  }
  return chop;
}

/** The sword's stroke at q of the way. */
export const swordPose = hook(
  (q: number, _act: Act): Swing => ({ arm: lerp(-2.6, -0.5, easeOut(q)), tool: -0.4, lean: 0 }),
);

export function actPose(act: Act): Swing {
  const { kind, t, dur } = act;
  const q = Math.min(1, t / dur);
  const bow = Math.sin(Math.PI * q);
  if (kind === 'espada') return swordPose(q, act);
  // the hand keeps the can upright under the lifted arm, then tips it
  if (kind === 'regador') return { arm: -1.2, tool: 1.2 + 0.7 * bow, lean: 0 };
  if (!CHOP_KIND.has(kind)) return { arm: -1 - 0.3 * bow, tool: 0, lean: 0 };
  const pose = chopPose(q);
  pose.armL = 0.7 * pose.arm;
  return pose;
}

/** Which model the hand shows for an item. */
export const heldModel = (item: string) =>
  item.startsWith('sem_') || item === 'adubo' ? 'semente' : item;

/** What a farmer's figure shows: this device's, or another player's. */
export interface Posture {
  pos: Vector3;
  yaw: number;
  /** phase of the walk, and how much he walks, 0 to 1 */
  walk: number;
  moveAmt: number;
  act: Act | null;
  /** the item in hand */
  tool: string;
}

/** Puts a farmer's figure where he stands, as he walks and works. */
export function poseFigure(rig: FarmerRig, state: Posture, dt: number): void {
  const { pos, yaw, walk, moveAmt, act, tool } = state;
  const { root, body, legs, armR, armL, hand, tools } = rig;
  const k = damp(16, dt);
  const swing = Math.sin(walk) * moveAmt;

  root.position.copy(pos);
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.7 * swing;
  legs[1].rotation.x = -0.7 * swing;
  body.position.y = Math.abs(Math.sin(walk)) * 0.06 * moveAmt + 0.01 * Math.sin(2.2 * game.time);

  const shown = heldModel(act?.kind === 'espada' ? 'espada' : tool); // any hand can draw it
  for (const name in tools) (tools[name] as (typeof tools)[string]).visible = name === shown;

  let left = 0.5 * swing;
  if (act) {
    const pose = actPose(act);
    armR.rotation.x = pose.arm;
    hand.rotation.x = pose.tool;
    body.rotation.x = pose.lean;
    root.rotation.y += pose.twist ?? 0;
    body.position.y += pose.hop ?? 0;
    left = pose.armL ?? left;
  } else {
    armR.rotation.x = lerp(armR.rotation.x, 0.1 - 0.5 * swing, k);
    hand.rotation.x = lerp(hand.rotation.x, REST_TOOL[shown] ?? 0, k);
    body.rotation.x = lerp(body.rotation.x, 0, k);
  }
  armL.rotation.x = lerp(armL.rotation.x, left, k);
}

/** The farmer of this device; he flickers while nothing can hurt him. */
export function poseFarmer(dt: number): void {
  const { rig, invuln } = player;
  if (!rig) return;
  poseFigure(rig, player, dt);
  rig.body.visible = invuln <= 0 || Math.floor(16 * invuln) % 2 === 1;
}

import type { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { damp, lerp } from '../engine/core/maths';
import { blRig } from '../engine/models/merge';
import type { FarmerRig } from '../engine/models/rigs';
import { toolOf } from './items';
import { type Act, player } from './player';
import { reachPose, type Swing } from './swings';

/** Returns the pose for an action's progress. Without a tool, the player reaches out with a bare hand. */
const actPose = (act: Act): Swing =>
  (toolOf(act.kind)?.swing ?? reachPose)(Math.min(1, act.t / act.dur), act);

/**
 * Returns the name of the model that the hand shows for an item. A tool's own model is built when it is first
 * held.
 */
function heldModelName({ tools, hand }: FarmerRig, item: string): string {
  if (item.startsWith('sem_')) return 'semente';
  const model = toolOf(item)?.model ?? '';
  if (typeof model === 'string') return model;
  if (!tools[item]) {
    tools[item] = blRig(`tool ${item}`, model);
    hand.add(tools[item]);
  }
  return item;
}

/** State of a player's figure, on this device or another. */
export interface FigureState {
  pos: Vector3;
  yaw: number;
  /** phase of the walking animation */
  walk: number;
  /** strength of the walking animation, 0 to 1 */
  moveAmt: number;
  act: Act | null;
  /** the item in hand */
  tool: string;
}

/** Updates a player's figure: position, walking, and the use of tools. */
export function poseFigure(rig: FarmerRig, state: FigureState, dt: number): void {
  const { pos, yaw, walk, moveAmt, act, tool } = state;
  const { root, body, legs, armR, armL, hand, tools } = rig;
  const blend = damp(16, dt);
  const swing = Math.sin(walk) * moveAmt;

  root.position.copy(pos);
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.7 * swing;
  legs[1].rotation.x = -0.7 * swing;
  body.position.y = Math.abs(Math.sin(walk)) * 0.06 * moveAmt + 0.01 * Math.sin(2.2 * game.time);

  const shown = heldModelName(rig, act?.kind === 'espada' ? 'espada' : tool); // the sword can be used with anything in hand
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
    armR.rotation.x = lerp(armR.rotation.x, 0.1 - 0.5 * swing, blend);
    hand.rotation.x = lerp(hand.rotation.x, toolOf(tool)?.rest ?? 0, blend);
    body.rotation.x = lerp(body.rotation.x, 0, blend);
  }
  armL.rotation.x = lerp(armL.rotation.x, left, blend);
}

/** Updates the figure of this device's player. It flickers while the player can't be hurt. */
export function poseFarmer(dt: number): void {
  const { rig, invuln } = player;
  if (!rig) return;
  poseFigure(rig, player, dt);
  rig.body.visible = invuln <= 0 || Math.floor(16 * invuln) % 2 === 1;
}

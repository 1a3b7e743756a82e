import type { Vector3 } from 'three';
import { game } from '../engine/core/game';
import { damp, lerp } from '../engine/core/maths';
import { blRig } from '../engine/models/merge';
import type { FarmerRig } from '../engine/models/rigs';
import { toolDefOf } from './items';
import { type PlayerAction, player } from './player';
import { type FigurePose, reachPose } from './tool-poses';

/** Returns the player's pose during an action. Without a tool, the player reaches out with a bare hand. */
const actionPose = (act: PlayerAction): FigurePose =>
  (toolDefOf(act.toolKey)?.pose ?? reachPose)(Math.min(1, act.elapsedTime / act.duration), act);

/**
 * Returns the name of the model that the player's hand holds for an item. If the tool has its own model, builds it when
 * the tool is held for the first time.
 */
function heldModelName({ tools, hand }: FarmerRig, item: string): string {
  if (item.startsWith('sem_')) return 'semente';
  const model = toolDefOf(item)?.model ?? '';
  if (typeof model === 'string') return model;
  if (!tools[item]) {
    tools[item] = blRig(`tool ${item}`, model);
    hand.add(tools[item]);
  }
  return item;
}

/** What `poseFigure` needs to know about a player, who may be on another device. */
export interface FigureState {
  pos: Vector3;
  yaw: number;
  /** phase of the walking animation, in radians */
  walk: number;
  /** strength of the walking animation, 0 to 1 */
  walkAnimationStrength: number;
  act: PlayerAction | null;
  /** key of the item in the player's hand */
  tool: string;
}

/** Updates a player's figure: position, walking, and the use of tools. */
export function poseFigure(rig: FarmerRig, state: FigureState, dt: number): void {
  const { pos, yaw, walk: walkPhase, walkAnimationStrength, act, tool } = state;
  const { root, body, legs, armR, armL, hand, tools } = rig;
  const blendFactor = damp(16, dt);
  const legSwing = Math.sin(walkPhase) * walkAnimationStrength;

  root.position.copy(pos);
  root.rotation.y = yaw;
  legs[0].rotation.x = 0.7 * legSwing;
  legs[1].rotation.x = -0.7 * legSwing;
  body.position.y =
    Math.abs(Math.sin(walkPhase)) * 0.06 * walkAnimationStrength + 0.01 * Math.sin(2.2 * game.time);

  const shownModel = heldModelName(rig, act?.toolKey === 'espada' ? 'espada' : tool); // the sword can be used with anything in hand
  for (const name in tools) (tools[name] as (typeof tools)[string]).visible = name === shownModel;

  let leftArmAngle = 0.5 * legSwing;
  if (act) {
    const pose = actionPose(act);
    armR.rotation.x = pose.rightArmAngle;
    hand.rotation.x = pose.toolAngle;
    body.rotation.x = pose.bodyAngle;
    root.rotation.y += pose.turnAngle ?? 0;
    body.position.y += pose.jumpHeight ?? 0;
    leftArmAngle = pose.leftArmAngle ?? leftArmAngle;
  } else {
    armR.rotation.x = lerp(armR.rotation.x, 0.1 - 0.5 * legSwing, blendFactor);
    hand.rotation.x = lerp(hand.rotation.x, toolDefOf(tool)?.carryAngle ?? 0, blendFactor);
    body.rotation.x = lerp(body.rotation.x, 0, blendFactor);
  }
  armL.rotation.x = lerp(armL.rotation.x, leftArmAngle, blendFactor);
}

/** Updates the figure of this device's player, which flickers while the player can't be hurt. */
export function poseFarmer(dt: number): void {
  const { rig, invulnerableTime } = player;
  if (!rig) return;
  poseFigure(rig, player, dt);
  rig.body.visible = invulnerableTime <= 0 || Math.floor(16 * invulnerableTime) % 2 === 1;
}

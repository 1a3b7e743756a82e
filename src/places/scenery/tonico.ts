import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';
import type { FarmerRig } from '../../engine/models/rigs';
import { player } from '../../farm/player';
import { VIZ } from '../neighbours/neighbours';
import { fala, lineSpokenBy } from '../speech/say';
import { animateSpeech, type ConversationPartner } from '../speech/talking';

/** A character who waits for the player at one point of a place. */
export interface WaitingCharacter extends FarmerRig {
  /** direction in which they look while they wait, in radians */
  waitingYaw: number;
  /** position while they wait, in the place's coordinates */
  localX: number;
  localZ: number;
  /** the same position in the inner world's coordinates */
  x: number;
  z: number;
  /** the character as a speaker, if they can speak; then their hands move with the words */
  speaker?: ConversationPartner;
}

export function addWaitingCharacter(
  areaGroup: Group,
  look: Partial<Look> | undefined,
  localX: number,
  localZ: number,
  waitingYaw: number,
): WaitingCharacter {
  const rig = buildFarmer(look, { tools: false });
  rig.root.position.set(localX, 0, localZ);
  rig.root.rotation.y = waitingYaw;
  areaGroup.add(rig.root);
  const { x, z } = areaGroup.position;
  return Object.assign(rig, { waitingYaw, localX, localZ, x: x + localX, z: z + localZ });
}

/** Adds a model of Tonico, one of the neighbours, to a place away from his homestead. */
export const ilhaTonico = (areaGroup: Group, localX: number, localZ: number, waitingYaw: number) =>
  addWaitingCharacter(
    areaGroup,
    VIZ.find(({ id }) => id === 'tonico')?.look,
    localX,
    localZ,
    waitingYaw,
  );

/** If a character is farther than this from their waiting point, in metres, another module is moving them. */
const AWAY_DISTANCE = 0.3;
/** Distance in metres at which the character turns to the player. */
const LOOK_DISTANCE = 9;

/** Updates a waiting character once a frame: they breathe, move their arms and turn to the player. */
export function updateWaitingCharacter(character: WaitingCharacter, dt: number): void {
  const { root, body, armL, armR, localX, localZ, waitingYaw } = character;
  const time = game.time;
  const breath = Math.sin(2.1 * time);
  body.position.y = 0.012 * breath;
  body.scale.y = 1 + 0.008 * breath;
  if (Math.hypot(root.position.x - localX, root.position.z - localZ) > AWAY_DISTANCE) return;
  const dx = player.pos.x - character.x;
  const dz = player.pos.z - character.z;
  const yaw = Math.hypot(dx, dz) < LOOK_DISTANCE ? Math.atan2(dx, dz) : waitingYaw;
  root.rotation.y = lerpAngle(root.rotation.y, yaw, damp(fala.currentLine ? 6 : 3, dt));
  if (character.speaker) animateSpeech(character.speaker);
  if (character.speaker && lineSpokenBy(character.speaker)) return;
  armL.rotation.x = 0.06 * Math.sin(1.1 * time);
  armR.rotation.x = 0.06 * Math.sin(1.1 * time + 1.4);
  armL.rotation.z = 0.06 + 0.02 * breath;
  armR.rotation.z = -armL.rotation.z;
}

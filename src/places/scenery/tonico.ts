import type { Group } from 'three';
import { game } from '../../engine/core/game';
import { damp, lerpAngle } from '../../engine/core/maths';
import { buildFarmer } from '../../engine/models/farmer';
import type { Look } from '../../engine/models/look';
import type { FarmerRig } from '../../engine/models/rigs';
import { player } from '../../farm/player';
import { VIZ } from '../neighbours/neighbours';
import { currentLine, fala } from '../speech/say';
import { animateSpeech, type Talker } from '../speech/talking';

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
  /** set if the character can speak, so that the hands move with the words */
  talker?: Talker;
}

export function addCharacter(
  place: Group,
  look: Partial<Look> | undefined,
  localX: number,
  localZ: number,
  waitingYaw: number,
): WaitingCharacter {
  const rig = buildFarmer(look, { tools: false });
  rig.root.position.set(localX, 0, localZ);
  rig.root.rotation.y = waitingYaw;
  place.add(rig.root);
  const { x, z } = place.position;
  return Object.assign(rig, { waitingYaw, localX, localZ, x: x + localX, z: z + localZ });
}

/** Adds Tonico at a point away from his homestead. */
export const ilhaTonico = (place: Group, localX: number, localZ: number, waitingYaw: number) =>
  addCharacter(place, VIZ.find(({ id }) => id === 'tonico')?.look, localX, localZ, waitingYaw);

/** Distance in metres from the waiting point beyond which another module is moving the character. */
const AWAY_DISTANCE = 0.3;
/** Distance in metres at which the character turns to the player. */
const LOOK_DISTANCE = 9;

/** Updates a waiting character once a frame: they breathe, move their arms and turn to the player. */
export function updateCharacter(character: WaitingCharacter, dt: number): void {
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
  if (character.talker) animateSpeech(character.talker);
  if (character.talker && currentLine(character.talker)) return;
  armL.rotation.x = 0.06 * Math.sin(1.1 * time);
  armR.rotation.x = 0.06 * Math.sin(1.1 * time + 1.4);
  armL.rotation.z = 0.06 + 0.02 * breath;
  armR.rotation.z = -armL.rotation.z;
}

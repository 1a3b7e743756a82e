import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { inside, outdoorPos } from '../player';

/** The player that a haunt attacks. */
export interface TargetPlayer extends Pos {
  /** distance in metres; 99 if no player is outdoors */
  d: number;
  /** id of another player; null for the player on this device */
  id: string | null;
}

const targetPlayer: TargetPlayer = { x: 0, z: 0, d: 99, id: null };

/** Returns the player outdoors who is nearest to a point. The next call overwrites the returned object. */
export const coopNearest = hook(({ x, z }: Pos): Readonly<TargetPlayer> => {
  const position = outdoorPos();
  targetPlayer.x = position.x;
  targetPlayer.z = position.z;
  targetPlayer.d = inside.indoors ? 99 : Math.hypot(position.x - x, position.z - z);
  return targetPlayer;
});

/** Returns the position of the player near whom the next haunt appears. */
export const coopSpawnAround = hook(outdoorPos);

/** Hits another player with a blow that comes from a point. */
export const coopHurt = hook((_id: string, _dmg: number, _from: Pos): void => {});

/** Updates a guest's haunts from what the host has sent. */
export const coopSlimes = hook((_dt: number): void => {});

import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { inside, outdoorPos } from '../player';

/** The player that a haunt attacks. */
export interface Quarry extends Pos {
  /** distance in metres; 99 if no player is outdoors */
  d: number;
  /** id of another player; null for the player on this device */
  id: string | null;
}

const quarry: Quarry = { x: 0, z: 0, d: 99, id: null };

/** Returns the player outdoors who is nearest to a point. The next call overwrites the returned object. */
export const coopNearest = hook(({ x, z }: Pos): Readonly<Quarry> => {
  const at = outdoorPos();
  quarry.x = at.x;
  quarry.z = at.z;
  quarry.d = inside.indoors ? 99 : Math.hypot(at.x - x, at.z - z);
  return quarry;
});

/** Returns the position of the player near whom the next haunt appears. */
export const coopSpawnAround = hook(outdoorPos);

/** Hits another player with a blow that comes from a point. */
export const coopHurt = hook((_id: string, _dmg: number, _from: Pos): void => {});

/** Updates a guest's haunts from what the host has sent. */
export const coopSlimes = hook((_dt: number): void => {});

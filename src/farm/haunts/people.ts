import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { inside, outdoorPos } from '../player';

/** The person whom a haunt reckons with. */
export interface Quarry extends Pos {
  /** metres to him; 99 when nobody is outdoors */
  d: number;
  /** another player's id; null for the farmer of this device */
  id: string | null;
}

const quarry: Quarry = { x: 0, z: 0, d: 99, id: null };

/**
 * Who is outdoors and nearest to a point.
 * The answer is one record, written anew by the next call.
 */
export const coopNearest = hook(({ x, z }: Pos): Readonly<Quarry> => {
  const at = outdoorPos();
  quarry.x = at.x;
  quarry.z = at.z;
  quarry.d = inside.indoors ? 99 : Math.hypot(at.x - x, at.z - z);
  return quarry;
});

/** Around whom the next haunt comes out of the woods. */
export const coopSpawnAround = hook(outdoorPos);

/** Lets a blow from a point hit another player. */
export const coopHurt = hook((_id: string, _dmg: number, _from: Pos): void => {});

/** A guest's haunts: what the host has sent of his. */
export const coopSlimes = hook((_dt: number): void => {});

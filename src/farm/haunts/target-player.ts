import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { inside, playerPosOnFarm } from '../player';

/** The player whom a haunt (night creature) attacks. */
export interface NearestPlayer extends Pos {
  /** distance from the haunt in metres; 99 if no player is outdoors */
  distance: number;
  /** id of another player; null for the player on this device */
  playerId: string | null;
}

/** The nearest player. `coopNearest` reuses this object, so that frames allocate no memory. */
const nearestPlayer: NearestPlayer = { x: 0, z: 0, distance: 99, playerId: null };

/**
 * Returns the player outdoors who is nearest to a point. If all are indoors, `distance` is 99. The next call reuses the
 * returned object. The multiplayer module adds the other players; without it, only this device's player counts.
 */
export const coopNearest = hook(({ x, z }: Pos): Readonly<NearestPlayer> => {
  const outdoorPosition = playerPosOnFarm();
  nearestPlayer.x = outdoorPosition.x;
  nearestPlayer.z = outdoorPosition.z;
  nearestPlayer.distance = inside.isAwayFromFarm
    ? 99
    : Math.hypot(outdoorPosition.x - x, outdoorPosition.z - z);
  return nearestPlayer;
});

/** Returns the position of the player near whom the next haunt appears. */
export const coopSpawnAround = hook(playerPosOnFarm);

/**
 * Damages a player on another device, and pushes them away from the attacker. This and the next function are
 * implemented by the multiplayer module.
 */
export const coopHurt = hook((_id: string, _damage: number, _from: Pos): void => {});

/** On a guest's device, moves the haunts to where the host has reported them. */
export const coopSlimes = hook((_dt: number): void => {});

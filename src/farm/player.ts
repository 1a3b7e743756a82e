import { Vector3 } from 'three';
import * as v from 'valibot';
import { hook } from '../engine/core/hook';
import type { Pos } from '../engine/core/points';
import { finiteNumber } from '../engine/core/schemas';
import { section } from '../engine/core/section';
import { onLeaveFarm } from '../engine/core/timers';
import type { FarmerRig } from '../engine/models/rigs';
import type { Place } from './place';

/** The player's current action: one use of a tool. */
export interface PlayerAction {
  /** key of the tool, or "semente" when the player plants or picks something */
  toolKey: string;
  /** seconds since the action began */
  elapsedTime: number;
  /** duration in seconds */
  duration: number;
  /** true after the sword has hit */
  hit: boolean;
  /** called when the tool hits, and then removed */
  onHit?: (() => void) | undefined;
  /** true after the tool's swish has been played */
  hasPlayedSwish?: boolean;
}

/** The player of this device. */
export const player = {
  /** the player's model; null until it is built */
  rig: null as FarmerRig | null,
  /** position on the ground */
  pos: new Vector3(),
  /** velocity of a push, such as by a hit, in m/s */
  pushVelocity: new Vector3(),
  /** where the player was when leaving the farm */
  lastFarmPos: new Vector3(),
  /** direction that the player faces, in radians: atan2(dx, dz) */
  yaw: 0,
  /** direction that the player is turning to, in radians */
  targetYaw: 0,
  hp: 100,
  maxHp: 100,
  /** walking speed in m/s */
  speed: 5.5,
  /** seconds for which the player can't be hurt */
  invulnerableTime: 0,
  /** null while the player does nothing with the hands */
  act: null as PlayerAction | null,
  /** phase of the walking animation, in radians */
  walk: 0,
  /** strength of the walking animation, 0 to 1 */
  walkAnimationStrength: 0,
  /** key of the item in the player's hand: a tool or any other item, such as "sem_milho"; '' if the hand is empty */
  tool: 'machado',
  /** true while the player runs */
  running: false,
};

/** Ends what the player is doing, and stops a push. Called when the player wakes up or leaves the farm. */
export const stopPlayer = hook((): void => {
  player.act = null;
  player.pushVelocity.set(0, 0, 0);
});
onLeaveFarm(stopPlayer);

/** Rate at which the speed of a push decays, per second. */
export const PUSH_DAMPING = 10;

/** The player's reach, in metres. */
export const REACH = 2.6;
/** Reach for clicks, in metres: seen from the camera, the player seems to touch things that are a step away. */
export const CLICK_REACH = REACH + 0.8;

/** The place where the player is when not on the farm. */
export const inside = {
  /** the current place; null on the farm. Only `movePlayerTo` changes it. */
  place: null as Place | null,
  /** true in the house and in areas beyond the farm */
  get isAwayFromFarm() {
    return this.place !== null;
  },
  /** true in any area beyond the farm, not only in the mine */
  get inMine() {
    return this.place?.placeType === 2;
  },
};

export const isInHouse = () => inside.place?.placeType === 1;

/** Returns the player's position on the farm. For a player elsewhere, that is where they left the farm. */
export const playerPosOnFarm = (): Pos => (inside.isAwayFromFarm ? player.lastFarmPos : player.pos);

/** Returns the distance in metres from the player to a point in the same place. */
export const distanceToPlayerInScene = ({ x, z }: Pos) =>
  Math.hypot(x - player.pos.x, z - player.pos.z);

/**
 * Returns the distance in metres from the player to a point outside the house. It is infinite for a player in
 * the house, because the room has the same coordinates as a part of the farm. All other places are far away from the
 * farm.
 */
export const distanceToPlayer = (point: Pos) =>
  isInHouse() ? Number.POSITIVE_INFINITY : distanceToPlayerInScene(point);

/** Returns the distance in metres from `playerPosOnFarm` to a point on the farm. */
export function distanceToPlayerOnFarm({ x, z }: Pos): number {
  const position = playerPosOnFarm();
  return Math.hypot(x - position.x, z - position.z);
}

/** Saves the player's health. If it was saved as 0, after fainting, the player gets full health. */
export const healthSection = section({
  read: v.pipe(
    finiteNumber(0, 1000),
    v.transform((hp) => hp || 100),
  ),
  write: () => player.hp,
  load: (saved = 100) => {
    player.hp = Math.min(saved, player.maxHp);
  },
  own: true, // players keep it on other players' farms
});

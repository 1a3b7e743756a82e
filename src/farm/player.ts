import { Vector3 } from 'three';
import * as v from 'valibot';
import { finiteNumber } from '../engine/core/outside';
import type { Pos } from '../engine/core/points';
import { section } from '../engine/core/section';
import type { FarmerRig } from '../engine/models/rigs';
import type { Place } from './place';

/** One use of a tool. */
export interface Act {
  /** tool, or "semente" for planting and picking */
  kind: string;
  /** seconds since it began */
  t: number;
  /** duration in seconds */
  dur: number;
  /** true after the sword has hit */
  hit: boolean;
  /** called when the tool hits, and then removed */
  fn?: (() => void) | undefined;
  /** true after the tool's swish has been played */
  swung?: boolean;
}

/** The player of this device. */
export const player = {
  rig: null as FarmerRig | null,
  /** position on the ground */
  pos: new Vector3(),
  /** speed of a push, such as a knock-back, in m/s */
  kb: new Vector3(),
  /** position on the farm where the player left it */
  outPos: new Vector3(),
  /** current direction: atan2(dx, dz) */
  yaw: 0,
  /** direction that the player is turning to */
  targetYaw: 0,
  hp: 100,
  maxHp: 100,
  /** walking speed in m/s */
  speed: 5.5,
  /** seconds for which the player can't be hurt */
  invuln: 0,
  act: null as Act | null,
  /** phase of the walking animation */
  walk: 0,
  /** strength of the walking animation, 0 to 1 */
  moveAmt: 0,
  /** item in hand: a tool, "adubo", "sem_" and a crop, another item, or '' */
  tool: 'machado',
  running: false,
};

/** Damping of a push, per second. */
export const PUSH_DAMPING = 10;

/** The player's reach, in metres. */
export const REACH = 2.6;
/** Reach for clicks, in metres: seen from the camera, the player seems to touch things that are a step away. */
export const CLICK_REACH = REACH + 0.8;

/** Where the player is when not on the farm. */
export const inside = {
  /** null on the farm; only `moveTo` changes it */
  place: null as Place | null,
  /** true in the house and in areas beyond the farm */
  get indoors() {
    return this.place !== null;
  },
  /** true in any area beyond the farm, not only in the mine */
  get inMine() {
    return this.place?.where === 2;
  },
};

/** True if the player is in the house. */
export const isInHouse = () => inside.place?.where === 1;

/** Returns the player's position on the farm, or where the player left it. */
export const outdoorPos = (): Pos => (inside.indoors ? player.outPos : player.pos);

/** Returns the distance in metres from the player to a point in the same place. */
export const distanceInScene = ({ x, z }: Pos) => Math.hypot(x - player.pos.x, z - player.pos.z);

/**
 * Returns the distance in metres from the player to a point outside the house. It is infinite for a player in
 * the house, because the room has the same coordinates as a part of the farm.
 */
export const distanceToPlayer = (p: Pos) =>
  isInHouse() ? Number.POSITIVE_INFINITY : distanceInScene(p);

/** Returns the distance in metres from `outdoorPos` to a point on the farm. */
export function distanceToOutdoorPos({ x, z }: Pos): number {
  const at = outdoorPos();
  return Math.hypot(x - at.x, z - at.z);
}

/** Saves the player's health. A player who was saved without any, after fainting, gets all of it back. */
export const healthSection = section({
  read: v.pipe(
    finiteNumber(0, 1000),
    v.transform((hp) => hp || 100),
  ),
  write: () => player.hp,
  load: (saved = 100) => {
    player.hp = Math.min(saved, player.maxHp);
  },
  own: true,
});

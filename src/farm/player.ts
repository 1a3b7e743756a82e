import { Vector3 } from 'three';
import * as v from 'valibot';
import { real } from '../engine/core/outside';
import type { Pos } from '../engine/core/points';
import { section } from '../engine/core/section';
import type { FarmerRig } from '../engine/models/rigs';
import type { Place } from './place';

/** A timed use of a tool. */
export interface Act {
  /** the tool, or "semente" for planting and picking */
  kind: string;
  /** age and duration in seconds */
  t: number;
  dur: number;
  /** the sword has struck */
  hit: boolean;
  /** what happens when the tool lands, until it has happened */
  fn?: (() => void) | undefined;
  /** the sound of the fall was played */
  swung?: boolean;
}

/** The farmer of this device. */
export const player = {
  rig: null as FarmerRig | null,
  /** on the ground */
  pos: new Vector3(),
  /** knock-back in m/s */
  kb: new Vector3(),
  /** where he stood outdoors, while he is inside */
  outPos: new Vector3(),
  /** facing, and the facing he turns to: atan2(dx, dz) */
  yaw: 0,
  targetYaw: 0,
  hp: 100,
  maxHp: 100,
  /** m/s on foot */
  speed: 5.5,
  /** seconds in which nothing hurts him */
  invuln: 0,
  act: null as Act | null,
  /** phase of the walk, and how much he walks, 0 to 1 */
  walk: 0,
  moveAmt: 0,
  /** the item in hand: a tool, "adubo", "sem_" and a crop, another item, or nothing */
  tool: 'machado',
  running: false,
};

/** How fast a push dies away, per second. */
export const PUSH_DAMP = 10;

/** How far the farmer reaches, in metres. */
export const REACH = 2.6;
/** The same for what is pointed at: seen from behind and above, his hat touches what is a step further. */
export const PRESS_REACH = REACH + 0.8;

/** Where he is when he is not on the farm. */
export const inside = {
  /** changed only by `moveTo` */
  place: null as Place | null,
  /** in the house or in the inner world */
  get indoors() {
    return this.place !== null;
  },
  /** in the inner world */
  get inMine() {
    return this.place?.where === 2;
  },
};

/** He is in the room of his house. */
export const inHouse = () => inside.place?.where === 1;

/** Where he stands on the farm, or stood when he went in. */
export const outdoorPos = (): Pos => (inside.indoors ? player.outPos : player.pos);

/** Metres from him to what lies in the same place as he does. */
export const besidePlayer = ({ x, z }: Pos) => Math.hypot(x - player.pos.x, z - player.pos.z);

/** Metres from him to a point of the world. The house's room lies on the farm's own coordinates: from there all of it is out of reach. */
export const toPlayer = (p: Pos) => (inHouse() ? Number.POSITIVE_INFINITY : besidePlayer(p));

/** Metres to a point of the farm from where he stands on it, or went in. */
export function fromOutdoorPos({ x, z }: Pos): number {
  const at = outdoorPos();
  return Math.hypot(x - at.x, z - at.z);
}

/** Who was kept without health, as one who lies fainted, has all of it again; nobody has more than he can. */
export const healthSection = section({
  read: v.pipe(
    real(0, 1000),
    v.transform((hp) => hp || 100),
  ),
  write: () => player.hp,
  load: (saved = 100) => {
    player.hp = Math.min(saved, player.maxHp);
  },
  own: true,
});

import type { Pos } from '../../engine/core/points';
import { between, chance } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { buildDeer, type DeerRig } from '../../engine/models/deer';
import { isOwned } from '../../engine/world/land';
import { MARKET, WORLD_R } from '../../engine/world/landmarks';
import { inPond } from '../../engine/world/pond';
import { rockAt } from '../../engine/world/rocks';
import { treeAt } from '../../engine/world/trees';
import { toPlayer } from '../player';

/** A wild deer. Each device has a herd of its own. */
export interface Deer {
  rig: DeerRig;
  /** has antlers */
  buck: boolean;
  pos: Pos;
  /** facing: atan2(dx, dz) */
  yaw: number;
  hp: number;
  /** where it walks to */
  tgt: Pos;
  /** seconds that it still stands */
  wait: number;
  /** phase of its gait, and how much it moves, 0 to 1 */
  walk: number;
  moving: number;
  /** seconds that it still runs away */
  flee: number;
  /** has been hit, and is slower for it */
  hurt: boolean;
  /** seconds for which its fur shows a hit */
  flash: number;
  dead: boolean;
  /** cuts until nothing is left of it */
  carcass: number;
  /** how far it has fallen over, 0 to 1 */
  fall: number;
  /** seconds since the last look at its progress, and how far its goal was then */
  stuck: number;
  lastD: number;
}

export const DEER_MAX = 10;
const DEER_HP = 30;
/** Seconds until another takes the place of one that is gone. */
export const DEER_RESPAWN = 35;

export const deer: Deer[] = [];

/** Seconds to the next deer that comes. */
export const herd = { spawnT: DEER_RESPAWN };

/** A free place outside the farm, at least so far from the farmer. */
function wildSpot(fromPlayer = 0): Pos | null {
  for (let n = 0; n < 30; n++) {
    const way = between(0, 6.28);
    const far = between(16, WORLD_R - 4);
    const spot = { x: Math.sin(way) * far, z: Math.cos(way) * far };
    if (wild(spot) && toPlayer(spot) >= fromPlayer) return spot;
  }
  return null;
}

const wild = ({ x, z }: Pos) =>
  !isOwned(x, z) &&
  Math.hypot(x - MARKET.x, z - MARKET.z) >= 8 &&
  !treeAt(x, z, 1.5) &&
  !rockAt(x, z, 1.5) &&
  !inPond(x, z, 2);

export function spawnDeer(fromPlayer: number): void {
  const pos = wildSpot(fromPlayer);
  if (!pos) return;
  const buck = chance.next() < 0.4;
  const d: Deer = {
    rig: buildDeer(buck),
    buck,
    pos,
    yaw: between(0, 6.28),
    hp: DEER_HP,
    tgt: { ...pos },
    wait: between(0, 3),
    walk: 0,
    moving: 0,
    flee: 0,
    hurt: false,
    flash: 0,
    dead: false,
    carcass: 2,
    fall: 0,
    stuck: 0,
    lastD: 99,
  };
  d.rig.root.position.set(pos.x, 0, pos.z);
  scene.add(d.rig.root);
  deer.push(d);
}

/** A blow from a point drives it so many metres away, but never onto the farm, where no deer stays. */
export function pushDeer({ pos }: Deer, from: Pos, by: number): void {
  const far = Math.hypot(pos.x - from.x, pos.z - from.z);
  if (far < 0.001) return;
  const x = pos.x + ((pos.x - from.x) / far) * by;
  const z = pos.z + ((pos.z - from.z) / far) * by;
  if (!isOwned(x, z)) set(pos, { x, z });
}

/** It falls dead where it stands. */
export function killDeer(d: Deer): void {
  d.dead = true;
  d.fall = 0;
  for (const fur of d.rig.mats) fur.emissive.setHex(0);
}

export function removeDeer(d: Deer): void {
  d.rig.root.removeFromParent();
  const at = deer.indexOf(d);
  if (at >= 0) deer.splice(at, 1);
}

export function clearDeer(): void {
  for (const d of [...deer]) removeDeer(d);
}

/** A new herd, when a game begins. */
export function initDeer(): void {
  clearDeer();
  for (let n = 0; n < DEER_MAX; n++) spawnDeer(18);
  herd.spawnT = DEER_RESPAWN;
}

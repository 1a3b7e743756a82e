import type { Pos } from '../../engine/core/points';
import { randomBetween, randomSource } from '../../engine/core/random';
import { set } from '../../engine/core/set';
import { scene } from '../../engine/core/stage';
import { buildDeer, type DeerRig } from '../../engine/models/deer';
import { isOwned } from '../../engine/world/land';
import { MARKET, WORLD_R } from '../../engine/world/landmarks';
import { inPond } from '../../engine/world/pond';
import { rockAt } from '../../engine/world/rocks';
import { treeAt } from '../../engine/world/trees';
import { distanceToPlayer } from '../player';

/** A wild deer. Every device simulates its own deer. */
export interface Deer {
  rig: DeerRig;
  /** has antlers */
  buck: boolean;
  pos: Pos;
  /** direction that it faces, in radians: atan2(dx, dz) */
  yaw: number;
  hp: number;
  /** the point that it walks to */
  tgt: Pos;
  /** seconds until it walks on */
  wait: number;
  /** phase of the walking animation, in radians */
  walk: number;
  /** how fully the walking animation plays: 0 standing, 1 moving */
  moving: number;
  /** seconds for which it still runs away */
  flee: number;
  /** was hit, and runs more slowly */
  hurt: boolean;
  /** seconds for which its fur still flashes after a hit */
  flash: number;
  dead: boolean;
  /** cuts that are left until the carcass is used up */
  carcass: number;
  /** how far it has fallen to its side, 0 to 1 */
  fall: number;
  /** seconds since its progress was last checked */
  stuck: number;
  /** distance to `tgt` at that check, in metres */
  lastD: number;
}

/** Maximum number of living deer. */
export const DEER_MAX = 10;
/** Health of a deer. */
const DEER_HP = 30;
/** Seconds until a new deer replaces a dead one. */
export const DEER_RESPAWN = 35;

export const deer: Deer[] = [];

/** `spawnT`: seconds until the next deer appears. */
export const respawn = { spawnT: DEER_RESPAWN };

/**
 * Returns a random free point outside the farm, at least `fromPlayer` metres from the player; null if none was found.
 */
function wildSpot(fromPlayer = 0): Pos | null {
  for (let n = 0; n < 30; n++) {
    const angle = randomBetween(0, 6.28);
    const distance = randomBetween(16, WORLD_R - 4);
    const spot = { x: Math.sin(angle) * distance, z: Math.cos(angle) * distance };
    if (isFreeWildSpot(spot) && distanceToPlayer(spot) >= fromPlayer) return spot;
  }
  return null;
}

/** True if a point is outside the farm, and clear of market, trees, rocks and pond. */
const isFreeWildSpot = ({ x, z }: Pos) =>
  !isOwned(x, z) &&
  Math.hypot(x - MARKET.x, z - MARKET.z) >= 8 &&
  !treeAt(x, z, 1.5) &&
  !rockAt(x, z, 1.5) &&
  !inPond(x, z, 2);

/** Adds a deer at least `fromPlayer` metres from the player. */
export function spawnDeer(fromPlayer: number): void {
  const pos = wildSpot(fromPlayer);
  if (!pos) return;
  const buck = randomSource.next() < 0.4;
  const animal: Deer = {
    rig: buildDeer(buck),
    buck,
    pos,
    yaw: randomBetween(0, 6.28),
    hp: DEER_HP,
    tgt: { ...pos },
    wait: randomBetween(0, 3),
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
  animal.rig.root.position.set(pos.x, 0, pos.z);
  scene.add(animal.rig.root);
  deer.push(animal);
}

/** Pushes a deer `by` metres away from a point, but never onto the farm's land. */
export function pushDeer({ pos }: Deer, from: Pos, by: number): void {
  const distance = Math.hypot(pos.x - from.x, pos.z - from.z);
  if (distance < 0.001) return;
  const x = pos.x + ((pos.x - from.x) / distance) * by;
  const z = pos.z + ((pos.z - from.z) / distance) * by;
  if (!isOwned(x, z)) set(pos, { x, z });
}

/** Kills a deer. Its carcass stays where it is. */
export function killDeer(animal: Deer): void {
  animal.dead = true;
  animal.fall = 0;
  for (const fur of animal.rig.mats) fur.emissive.setHex(0);
}

export function removeDeer(animal: Deer): void {
  animal.rig.root.removeFromParent();
  const index = deer.indexOf(animal);
  if (index >= 0) deer.splice(index, 1);
}

export function clearDeer(): void {
  for (const animal of [...deer]) removeDeer(animal);
}

/** Replaces all deer with new ones when a game starts. */
export function initDeer(): void {
  clearDeer();
  for (let n = 0; n < DEER_MAX; n++) spawnDeer(18);
  respawn.spawnT = DEER_RESPAWN;
}

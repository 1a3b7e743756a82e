import { hook } from '../../engine/core/hook';
import { onFarmCleanup, onLeaveFarm } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import type { AnimalRig } from '../../engine/models/rigs';
import { isOwned } from '../../engine/world/land';
import { clampWorld } from '../../engine/world/sea';
import type { Animal } from '../animals/animals';
import type { Tile } from '../beds';
import { netMode } from '../deed';
import { clearHaunts, hauntPositions } from '../night';
import { type Detour, newDetour } from './detour';
import { hauntDef, type SlimeKindDef, slimeKind } from './kinds';
import { coopSpawnAround } from './people';

/** The plant or animal that a haunt is after, and its position. */
export type SlimeGoal = Pos & ({ kind: 'crop'; tl: Tile } | { kind: 'animal'; a: Animal });

/** A haunt: a creature that attacks the farm at night. Older names, and messages, call it a slime. */
export interface Slime {
  /** its id, the same on all devices in the room */
  nid: number;
  /** key of its kind in `SLIME_KINDS` */
  kind: string;
  /** the values of its kind, or a stronger copy of them */
  K: SlimeKindDef;
  pos: Pos;
  /** direction that it faces, in radians: atan2(dx, dz) */
  yaw: number;
  hp: number;
  maxHp: number;
  /** velocity of being pushed, or of its own lunge, in metres per second */
  kb: Pos;
  /** seconds until it may attack again */
  cd: number;
  /** seconds for which it still flashes after a hit */
  flash: number;
  /** seconds that it has been eating the plant, or since its last bite at the animal */
  eatT: number;
  /** seconds since its defeat; 0 while it is alive */
  dying: number;
  /** how far it has appeared, 0 to 1; until then it is smaller and slower */
  spawn: number;
  /** for the boss: seconds until it calls more haunts */
  callT: number;
  /** null if it is only after players */
  goal: SlimeGoal | null;
  /** seconds until it looks for a goal again */
  goalT: number;
  /** seconds for which it is still stunned */
  stun: number;
  /** seconds for which it still draws back before a blow */
  wind: number;
  /** seconds that are left of the blow */
  strikeT: number;
  /** how it gets around obstacles */
  round: Detour;
  /** follows a longer way around an obstacle, so it may move away from its goal */
  penWay: boolean;
  /** the goal that it gave up last */
  skip: Tile | Animal | null;
  /** length of the way to its goal, in metres */
  left: number;
  /** the shortest that this length has been */
  bestD: number;
  /** seconds since then; Infinity if no path leads to its goal */
  stuckT: number;
  /** the piece of fence that it is breaking */
  bite: object | null;
  /** progress of the current blow at that fence, 0 to 1 */
  hitPh: number;
  /** factor on its speed; below 1 while something slows it down */
  slow: number;
  /** moved in this frame */
  moving: boolean;
  /** was eating in this frame */
  eating: boolean;
  /** phase of the walking animation, in radians */
  walk: number;
  /** how fully the walking animation plays, 0 to 1 */
  gait: number;
  /** seconds until its next sound */
  voiceT: number;
  /** its model; null until it is first shown */
  rig: AnimalRig | null;
}

/** All haunts, in the order of arrival. Defeated ones stay in the list until they have faded. */
export const slimes: Slime[] = [];

export const isAlive = (haunt: Slime) => haunt.dying === 0;

/** Creates a haunt with full health. It keeps `pos` and changes it as it moves. */
export function createSlime(nid: number, kind: string, pos: Pos): Slime {
  const K = hauntDef(kind);
  return {
    nid,
    kind,
    K,
    pos,
    yaw: randomBetween(0, 6.28),
    hp: K.hp,
    maxHp: K.hp,
    kb: { x: 0, z: 0 },
    cd: 0,
    flash: 0,
    eatT: 0,
    dying: 0,
    spawn: 1,
    callT: 6,
    stun: 0,
    wind: 0,
    strikeT: 0,
    goal: null,
    goalT: 0,
    penWay: false,
    round: newDetour(),
    skip: null,
    left: 0,
    bestD: Infinity,
    stuckT: 0,
    bite: null,
    hitPh: 0,
    slow: 1,
    moving: false,
    eating: false,
    walk: 0,
    gait: 0,
    voiceT: randomBetween(0, 4),
    rig: null,
  };
}

/** `last`: the latest `nid` that was given to a haunt. */
const hauntIds = { last: 0 };

/** Maximum offset along each axis for a haunt that appears near a given point, in metres. */
const SPAWN_OFFSET = 0.7;

/** Returns a random point in the woods around a player, if possible at least 16 metres away from them. */
function woodsSpawnPoint(): Pos {
  const { x, z } = coopSpawnAround();
  const at = { x, z };
  for (let k = 0; k < 10; k++) {
    const angle = randomBetween(0, 2 * Math.PI);
    const distance = randomBetween(16, 24) + 3 * k;
    at.x = x + Math.sin(angle) * distance;
    at.z = z + Math.cos(angle) * distance;
    clampWorld(at);
    if (!isOwned(at.x, at.z)) break;
  }
  return at;
}

/** Adds a haunt in the woods, or near a given point. It becomes the last one in `slimes`. */
export const spawnSlime = hook((kind: string = slimeKind(), at?: Pos): void => {
  const pos = at
    ? {
        x: at.x + randomBetween(-SPAWN_OFFSET, SPAWN_OFFSET),
        z: at.z + randomBetween(-SPAWN_OFFSET, SPAWN_OFFSET),
      }
    : woodsSpawnPoint();
  const haunt = createSlime(++hauntIds.last, kind, pos);
  haunt.spawn = at ? 0.4 : 0;
  slimes.push(haunt);
});

/** Called on a guest's device when the host reports a haunt that is new there. */
export const hauntReported = hook((_s: Slime): void => {});

export function removeSlime(haunt: Slime): void {
  haunt.rig?.root.removeFromParent();
  const index = slimes.indexOf(haunt);
  if (index >= 0) slimes.splice(index, 1);
}

clearHaunts.answer(() => {
  for (const haunt of slimes) haunt.rig?.root.removeFromParent();
  slimes.length = 0;
});
onLeaveFarm(clearHaunts);
// a guest's haunts come from the host, and stay while the farm is rebuilt after a friend has changed it
onFarmCleanup(() => {
  if (netMode() !== 'guest') clearHaunts();
});

hauntPositions.answer(() => slimes.filter(isAlive).map((haunt) => haunt.pos));

/** Seconds that a defeated haunt takes to fade. */
export const FADE_TIME = 0.9;

/** Continues the fading of a defeated haunt. Returns true once it has faded. */
export function beastFlee(haunt: Slime, dt: number): boolean {
  haunt.dying += dt;
  return haunt.dying >= FADE_TIME;
}

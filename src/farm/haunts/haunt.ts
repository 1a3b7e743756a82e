import { hook } from '../../engine/core/hook';
import { whenLaid, whenLeaving } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import type { AnimalRig } from '../../engine/models/rigs';
import { isOwned } from '../../engine/world/land';
import { clampWorld } from '../../engine/world/sea';
import type { Animal } from '../animals/animals';
import type { Tile } from '../beds';
import { netMode } from '../deed';
import { clearHaunts, hauntsOut } from '../night';
import { type Detour, noDetour } from './detour';
import { hauntOf, type SlimeKindDef, slimeKind } from './kinds';
import { coopSpawnAround } from './people';

/** What a haunt is after, and where that is now. */
export type SlimeGoal = Pos & ({ kind: 'crop'; tl: Tile } | { kind: 'animal'; a: Animal });

/** A haunt. Other players know them as "slimes". */
export interface Slime {
  /** number by which other players know it */
  nid: number;
  kind: string;
  /** the row of its kind, or a stronger copy of it */
  K: SlimeKindDef;
  pos: Pos;
  /** facing: atan2(dx, dz) */
  yaw: number;
  hp: number;
  maxHp: number;
  /** knock-back in m/s */
  kb: Pos;
  /** seconds before it may draw back again */
  cd: number;
  /** seconds for which it is white from a hit */
  flash: number;
  /** seconds spent on the plant or the animal that it has reached */
  eatT: number;
  /** seconds since its defeat; 0 while it fights */
  dying: number;
  /** how much of it is here, 0 to 1; it begins slowly */
  spawn: number;
  /** seconds until the boss calls for help */
  callT: number;
  goal: SlimeGoal | null;
  /** seconds until it looks around again */
  goalT: number;
  /** seconds for which it can do nothing */
  stun: number;
  /** seconds left of drawing back, and of the blow that follows */
  wind: number;
  strikeT: number;
  round: Detour;
  /** it goes a long way round: to the entrance of a pen, or out of one */
  penWay: boolean;
  /** what it has given up on */
  skip: Tile | Animal | null;
  /** metres that it still has to go, how few they have been, and the seconds since */
  left: number;
  bestD: number;
  stuckT: number;
  /** the piece of fence that it is breaking, and how far that blow has got, 0 to 1 */
  bite: object | null;
  hitPh: number;
  /** how fast it goes, times the usual, while something holds it */
  slow: number;
  /** what it was seen doing in this frame */
  moving: boolean;
  eating: boolean;
  /** phase of its walk, and how much it walks, 0 to 1 */
  walk: number;
  gait: number;
  /** seconds until it says something */
  voiceT: number;
  /** its figure, once it has been seen */
  rig: AnimalRig | null;
}

/** Every haunt about, in the order of arrival. */
export const slimes: Slime[] = [];

export const alive = (s: Slime) => s.dying === 0;

/** A whole one that stands at a point; its own `pos` from now on. */
export function newSlime(nid: number, kind: string, pos: Pos): Slime {
  const K = hauntOf(kind);
  return {
    nid,
    kind,
    K,
    pos,
    yaw: between(0, 6.28),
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
    round: noDetour(),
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
    voiceT: between(0, 4),
    rig: null,
  };
}

const born = { last: 0 };

/** Metres by which one that comes at a point may miss it. */
const STRAY = 0.7;

/** A point in the woods, some way from a person. */
function outOfTheWoods(): Pos {
  const { x, z } = coopSpawnAround();
  const at = { x, z };
  for (let k = 0; k < 10; k++) {
    const way = between(0, 2 * Math.PI);
    const far = between(16, 24) + 3 * k;
    at.x = x + Math.sin(way) * far;
    at.z = z + Math.cos(way) * far;
    clampWorld(at);
    if (!isOwned(at.x, at.z)) break;
  }
  return at;
}

/** Lets one come out of the woods, or at a point. It is the last of `slimes` then. */
export const spawnSlime = hook((kind: string = slimeKind(), at?: Pos): void => {
  const pos = at
    ? { x: at.x + between(-STRAY, STRAY), z: at.z + between(-STRAY, STRAY) }
    : outOfTheWoods();
  const s = newSlime(++born.last, kind, pos);
  s.spawn = at ? 0.4 : 0;
  slimes.push(s);
});

/** The host has sent word of one that this device didn't know. */
export const hauntSeen = hook((_s: Slime): void => {});

export function removeSlime(s: Slime): void {
  s.rig?.root.removeFromParent();
  const at = slimes.indexOf(s);
  if (at >= 0) slimes.splice(at, 1);
}

clearHaunts.answer(() => {
  for (const s of slimes) s.rig?.root.removeFromParent();
  slimes.length = 0;
});
whenLeaving(clearHaunts);
// a guest's are told of by the host, and come on while a friend builds
whenLaid(() => {
  if (netMode() !== 'guest') clearHaunts();
});

hauntsOut.answer(() => slimes.filter(alive).map((s) => s.pos));

/** Seconds in which a defeated haunt fades. */
export const FADE = 0.9;

/** Lets a defeated haunt fade; true when nothing is left of it. */
export function beastFlee(s: Slime, dt: number): boolean {
  s.dying += dt;
  return s.dying >= FADE;
}

import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { onLeaveFarm } from '../../engine/core/later';
import type { Pos } from '../../engine/core/points';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';
import { turnPlayerTo } from '../../farm/actions';
import { type Animal, animals } from '../../farm/animals/animals';
import { useAnimal } from '../../farm/animals/collecting';
import { animalOf } from '../../farm/animals/kinds';
import { arrange } from '../../farm/building/arrange';
import { placement } from '../../farm/building/placing';
import { netMode } from '../../farm/deed';
import { distanceToPlayer, inside, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { useAxe, usePickaxe } from '../../farm/woodwork';
import { selectTool } from '../hotbar';
import { hasPendingAction, runWhenFree } from './in-turn';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** game time until which a guest doesn't ask the host for this animal again */
    _autoT?: number;
  }
}

/** Seconds between two automatic strokes. */
const AUTO_GAP = 0.12;
/** Seconds that a guest waits before asking the host for the next stroke. */
const GUEST_STROKE_INTERVAL = 0.55;
/** Maximum distance, in metres, to the edge of a trunk or rock that is struck automatically. */
export const AUTO_EDGE = 1.15;

/** Things of one kind that the player strikes automatically while holding their tool. */
export interface AutoKind<T extends Pos = Pos> {
  tool: string;
  list: readonly T[];
  wants(thing: T): boolean;
  radius(thing: T): number;
  /** strikes the thing with this index once */
  strike(n: number): void;
}

export const autoKind = <T extends Pos>(plan: AutoKind<T>): AutoKind => plan;

/**
 * By priority: the first kind in reach wins, even if another thing is nearer. Modules in upper layers append theirs.
 */
export const AUTO_WORK: AutoKind[] = [
  autoKind({
    tool: 'machado',
    list: trees,
    wants: (t) => t.stage === 'tree' && t.reach,
    radius: treeRadius,
    strike: (n) => void useAxe({ n }),
  }),
  autoKind({
    tool: 'picareta',
    list: rocks,
    wants: (k) => k.stage === 'rock',
    radius: rockRadius,
    strike: (n) => void usePickaxe({ n }),
  }),
];

/** True while the player does something that automatic work must not interrupt. */
export const isAutoWorkBlocked = hook(
  (): boolean => placement.now !== null || arrange.now !== null,
);

/** Whether the player has walked or chosen a tool since entering the game: before that, nothing is struck. */
const playerActed = { on: false };
onLeaveFarm(() => {
  playerActed.on = false;
});
selectTool.after(() => {
  playerActed.on = true;
});

/** True if the player stands still, or walks towards the point. */
function autoFacing({ x, z }: Pos): boolean {
  if (player.moveAmt < 0.15) return true;
  const dx = x - player.pos.x;
  const dz = z - player.pos.z;
  const ahead = dx * Math.sin(player.yaw) + dz * Math.cos(player.yaw);
  return ahead > 0.45 * Math.hypot(dx, dz);
}

/** Returns the index of the thing whose edge is nearest, or -1 if none is in reach. */
export function autoNearest({ list, wants, radius }: AutoKind): number {
  const { pos } = player;
  let least = AUTO_EDGE;
  let best = -1;
  for (let n = 0; n < list.length; n++) {
    const thing = list[n] as Pos;
    if (Math.abs(thing.x - pos.x) > 4 || Math.abs(thing.z - pos.z) > 4 || !wants(thing)) continue;
    const edge = distanceToPlayer(thing) - radius(thing);
    if (edge >= least || !autoFacing(thing)) continue;
    least = edge;
    best = n;
  }
  return best;
}

/** Seconds between two searches for animals in reach; too short for the player to run past one. */
const ANIMAL_SEARCH_INTERVAL = 0.1;
/** Seconds until the next automatic action, and until the next search for animals. */
const cooldown = { left: 0, look: 0 };

const canCollect = (a: Animal) =>
  a.ready && distanceToPlayer(a.pos) <= 0.6 * animalOf(a.type).r + 1.3;

/** Collects from the first animal in reach that has something to give. Returns true if there was one. */
function collectFromAnimal(guest: boolean): boolean {
  if (cooldown.look > 0) return false;
  cooldown.look = ANIMAL_SEARCH_INTERVAL;
  const n = animals.findIndex((a) => canCollect(a) && !(guest && (a._autoT ?? 0) > game.time));
  const a = animals[n];
  if (!a) return false;
  if (guest) a._autoT = game.time + 1.5;
  cooldown.left = guest ? 0.3 : 0.2;
  useAnimal({ n });
  return true;
}

/** Fells trees, breaks rocks and collects from animals in reach of the player. Runs every frame. */
export function autoWork(dt: number): void {
  cooldown.left -= dt;
  cooldown.look -= dt;
  if (game.state !== 'playing' || (inside.indoors && !inside.inMine)) return;
  playerActed.on ||= player.moveAmt > 0.15;
  if (player.act || cooldown.left > 0 || isAutoWorkBlocked()) return;
  const guest = netMode() === 'guest';
  if (collectFromAnimal(guest) || !playerActed.on || hasPendingAction()) return;
  for (const plan of AUTO_WORK) {
    if (plan.tool !== player.tool) continue;
    const n = autoNearest(plan);
    const thing = plan.list[n];
    if (!thing) continue;
    if (!guest && !toolReady(plan.tool)) {
      cooldown.left = 1;
      return;
    }
    turnPlayerTo(thing.x, thing.z);
    runWhenFree(() => plan.strike(n), thing);
    cooldown.left = guest ? GUEST_STROKE_INTERVAL : AUTO_GAP;
    return;
  }
}

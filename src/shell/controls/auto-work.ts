import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { onLeaveFarm } from '../../engine/core/timers';
import { rockRadius, rocks } from '../../engine/world/rocks';
import { treeRadius, trees } from '../../engine/world/trees';
import { turnPlayerTo } from '../../farm/actions';
import { type Animal, animals } from '../../farm/animals/animals';
import { collectAnimalAt } from '../../farm/animals/collecting';
import { animalOf } from '../../farm/animals/kinds';
import { isChoosingPlace } from '../../farm/building/arrange';
import { multiplayerRole } from '../../farm/deed';
import { distanceToPlayer, isInHouse, player } from '../../farm/player';
import { toolReady } from '../../farm/tools';
import { useAxe, usePickaxe } from '../../farm/trees-and-rocks';
import { selectTool } from '../hotbar';
import { hasPendingAction, runWhenPlayerIsFree } from './waiting-actions';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** game time from which a guest may ask the host again to collect from this animal */
    nextCollectRequestTime?: number;
  }
}

/** Seconds between two automatic strokes. */
const AUTO_GAP = 0.12;
/** Seconds that a guest waits before asking the host for the next stroke. */
const GUEST_STROKE_INTERVAL = 0.55;
/** Maximum distance, in metres, to the edge of a trunk or rock that is struck automatically. */
export const AUTO_EDGE = 1.15;

/** Things of one kind that the player strikes automatically while holding their tool. */
export interface AutoTargetKind<T extends Pos = Pos> {
  tool: string;
  things: readonly T[];
  canBeStruck(thing: T): boolean;
  radius(thing: T): number;
  /** strikes the thing with this index once */
  strike(index: number): void;
}

export const defineAutoTargetKind = <T extends Pos>(
  targetKind: AutoTargetKind<T>,
): AutoTargetKind => targetKind;

/**
 * All kinds, by priority: the first one in reach wins, even if a thing of another kind is nearer. Modules in upper
 * layers append theirs.
 */
export const AUTO_TARGET_KINDS: AutoTargetKind[] = [
  defineAutoTargetKind({
    tool: 'machado',
    things: trees,
    canBeStruck: (t) => t.stage === 'tree' && t.reach,
    radius: treeRadius,
    strike: (index) => void useAxe({ n: index }),
  }),
  defineAutoTargetKind({
    tool: 'picareta',
    things: rocks,
    canBeStruck: (r) => r.stage === 'rock',
    radius: rockRadius,
    strike: (index) => void usePickaxe({ n: index }),
  }),
];

/** True while the player does something that automatic work must not interrupt. */
export const isAutoWorkBlocked = hook(isChoosingPlace);

/**
 * Whether the player has walked or chosen a tool since entering the farm. Until then, automatic work strikes nothing:
 * a player who enters beside a tree may not want to fell it.
 */
const sinceEnteringFarm = { hasActed: false };
onLeaveFarm(() => {
  sinceEnteringFarm.hasActed = false;
});
selectTool.after(() => {
  sinceEnteringFarm.hasActed = true;
});

/** True if automatic work may strike a thing at this point: the player stands still, or walks towards it. */
function autoFacing({ x, z }: Pos): boolean {
  if (player.walkAnimationStrength < 0.15) return true;
  const dx = x - player.pos.x;
  const dz = z - player.pos.z;
  const ahead = dx * Math.sin(player.yaw) + dz * Math.cos(player.yaw);
  return ahead > 0.45 * Math.hypot(dx, dz);
}

/** Returns the index of the thing whose edge is nearest, or -1 if none is in reach. */
export function autoNearest({ things, canBeStruck, radius }: AutoTargetKind): number {
  const { pos } = player;
  let leastDistance = AUTO_EDGE;
  let nearestIndex = -1;
  for (let index = 0; index < things.length; index++) {
    const thing = things[index] as Pos;
    if (Math.abs(thing.x - pos.x) > 4 || Math.abs(thing.z - pos.z) > 4 || !canBeStruck(thing))
      continue;
    const distanceToEdge = distanceToPlayer(thing) - radius(thing);
    if (distanceToEdge >= leastDistance || !autoFacing(thing)) continue;
    leastDistance = distanceToEdge;
    nearestIndex = index;
  }
  return nearestIndex;
}

/** Seconds between two searches for animals in reach; too short for the player to run past one. */
const ANIMAL_SEARCH_INTERVAL = 0.1;
/** Seconds until the next automatic action, and until the next search for animals. */
const secondsLeft = { untilAction: 0, untilAnimalSearch: 0 };

const canCollectFrom = (animal: Animal) =>
  animal.ready && distanceToPlayer(animal.pos) <= 0.6 * animalOf(animal.type).radius + 1.3;

/** Collects from the first animal in reach that has something to give. Returns true if there was one. */
function collectFromAnimal(isGuest: boolean): boolean {
  if (secondsLeft.untilAnimalSearch > 0) return false;
  secondsLeft.untilAnimalSearch = ANIMAL_SEARCH_INTERVAL;
  const index = animals.findIndex(
    (animal) =>
      canCollectFrom(animal) && !(isGuest && (animal.nextCollectRequestTime ?? 0) > game.time),
  );
  const animal = animals[index];
  if (!animal) return false;
  if (isGuest) animal.nextCollectRequestTime = game.time + 1.5;
  secondsLeft.untilAction = isGuest ? 0.3 : 0.2;
  collectAnimalAt({ n: index });
  return true;
}

/** Fells trees, breaks rocks and collects from animals in reach of the player. Runs every frame. */
export function autoWork(dt: number): void {
  secondsLeft.untilAction -= dt;
  secondsLeft.untilAnimalSearch -= dt;
  if (game.state !== 'playing' || isInHouse()) return;
  sinceEnteringFarm.hasActed ||= player.walkAnimationStrength > 0.15;
  if (player.act || secondsLeft.untilAction > 0 || isAutoWorkBlocked()) return;
  const isGuest = multiplayerRole() === 'guest';
  if (collectFromAnimal(isGuest) || !sinceEnteringFarm.hasActed || hasPendingAction()) return;
  for (const targetKind of AUTO_TARGET_KINDS) {
    if (targetKind.tool !== player.tool) continue;
    const index = autoNearest(targetKind);
    const thing = targetKind.things[index];
    if (!thing) continue;
    if (!isGuest && !toolReady(targetKind.tool)) {
      secondsLeft.untilAction = 1;
      return;
    }
    turnPlayerTo(thing.x, thing.z);
    runWhenPlayerIsFree(() => targetKind.strike(index), thing);
    secondsLeft.untilAction = isGuest ? GUEST_STROKE_INTERVAL : AUTO_GAP;
    return;
  }
}

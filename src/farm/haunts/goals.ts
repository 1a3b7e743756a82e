import type { Pos } from '../../engine/core/points';
import { type Animal, animals } from '../animals/animals';
import { type Tile, tiles } from '../beds';
import { protectedByScarecrow } from '../building/fixtures';
import type { Slime, SlimeGoal } from './haunt';

/** Distance at which haunts notice plants and animals, in metres. */
const SIGHT_DISTANCE = 40;

/** True if a scarecrow keeps haunts away from the bed. */
export const cropSafe = ({ x, z }: Tile) => protectedByScarecrow(x, z);

/** Returns the beds with a plant that no scarecrow protects. */
export const exposedCrops = (): Tile[] =>
  [...tiles.values()].filter((tile) => tile.crop && !cropSafe(tile));

/** Returns the nearest thing in sight for which `isAvailable` returns true, if any. */
function findClosest<T>(
  from: Pos,
  things: Iterable<T>,
  positionOf: (thing: T) => Pos,
  isAvailable: (thing: T) => boolean,
): T | null {
  let found: T | null = null;
  let shortest = SIGHT_DISTANCE;
  for (const thing of things) {
    const { x, z } = positionOf(thing);
    const distance = Math.hypot(x - from.x, z - from.z);
    if (distance >= shortest || !isAvailable(thing)) continue;
    shortest = distance;
    found = thing;
  }
  return found;
}

const bedPosition = (tile: Tile): Pos => tile;
const animalPosition = (animal: Animal): Pos => animal.pos;

/** Returns the plant or animal in sight that the haunt wants most, if any. */
export function pickGoal({ pos, K, skip }: Slime): SlimeGoal | null {
  for (const prey of K.prey) {
    if (prey === 'crop') {
      const isAvailable = (tile: Tile) => tile.crop !== null && tile !== skip && !cropSafe(tile);
      const bed = findClosest(pos, tiles.values(), bedPosition, isAvailable);
      if (bed) return { kind: 'crop', tl: bed, x: bed.x, z: bed.z };
    }
    if (prey === 'animal') {
      const animal = findClosest(pos, animals, animalPosition, (one) => one !== skip);
      if (animal) return { kind: 'animal', a: animal, x: animal.pos.x, z: animal.pos.z };
    }
  }
  return null;
}

/** True if the goal can still be attacked. Also updates the goal's position, as animals move. */
export function goalOk(goal: SlimeGoal): boolean {
  if (goal.kind === 'crop') return goal.tl.crop !== null && !cropSafe(goal.tl);
  goal.x = goal.a.pos.x;
  goal.z = goal.a.pos.z;
  return animals.includes(goal.a);
}

export const goalTarget = (goal: SlimeGoal): Tile | Animal =>
  goal.kind === 'crop' ? goal.tl : goal.a;

import type { Pos } from '../../engine/core/points';
import { type Animal, animals } from '../animals/animals';
import { type Tile, tiles } from '../beds';
import { protectedByScarecrow } from '../building/fixtures';
import type { Slime, SlimeGoal } from './haunt';

/** Distance at which haunts (night creatures) notice plants and animals, in metres. */
const SIGHT_DISTANCE = 40;

/** True if a scarecrow keeps haunts away from the bed. */
export const cropSafe = ({ x, z }: Tile) => protectedByScarecrow(x, z);

/** Returns the beds with a plant that no scarecrow protects. */
export const exposedCrops = (): Tile[] =>
  [...tiles.values()].filter((tile) => tile.crop && !cropSafe(tile));

/** Returns the nearest candidate in sight for which `isAvailable` returns true; null if there is none. */
function findClosest<T>(
  from: Pos,
  candidates: Iterable<T>,
  positionOf: (candidate: T) => Pos,
  isAvailable: (candidate: T) => boolean,
): T | null {
  let closest: T | null = null;
  let shortestDistance = SIGHT_DISTANCE;
  for (const candidate of candidates) {
    const { x, z } = positionOf(candidate);
    const distance = Math.hypot(x - from.x, z - from.z);
    if (distance >= shortestDistance || !isAvailable(candidate)) continue;
    shortestDistance = distance;
    closest = candidate;
  }
  return closest;
}

/** Returns the position of a bed: the bed itself, which has `x` and `z`. */
const bedPosition = (tile: Tile): Pos => tile;
const animalPosition = (animal: Animal): Pos => animal.pos;

/** Returns the plant or animal in sight that the haunt prefers to attack; null if there is none. */
export function pickGoal({ pos, def, abandonedPrey }: Slime): SlimeGoal | null {
  for (const prey of def.prey) {
    if (prey === 'crop') {
      const isAvailable = (tile: Tile) =>
        tile.crop !== null && tile !== abandonedPrey && !cropSafe(tile);
      const bed = findClosest(pos, tiles.values(), bedPosition, isAvailable);
      if (bed) return { kind: 'crop', bed, x: bed.x, z: bed.z };
    }
    if (prey === 'animal') {
      const animal = findClosest(
        pos,
        animals,
        animalPosition,
        (candidate) => candidate !== abandonedPrey,
      );
      if (animal) return { kind: 'animal', animal, x: animal.pos.x, z: animal.pos.z };
    }
  }
  return null;
}

/** True if the haunt can still attack its goal. Also updates the goal's position, because animals move. */
export function goalOk(goal: SlimeGoal): boolean {
  if (goal.kind === 'crop') return goal.bed.crop !== null && !cropSafe(goal.bed);
  goal.x = goal.animal.pos.x;
  goal.z = goal.animal.pos.z;
  return animals.includes(goal.animal);
}

/** Returns the bed or the animal that a haunt with this goal wants to attack. */
export const preyOfGoal = (goal: SlimeGoal): Tile | Animal =>
  goal.kind === 'crop' ? goal.bed : goal.animal;

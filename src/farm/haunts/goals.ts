import type { Pos } from '../../engine/core/points';
import { type Animal, animals } from '../animals/animals';
import { type Tile, tiles } from '../beds';
import { protectedByScarecrow } from '../building/fixtures';
import type { Slime, SlimeGoal } from './haunt';

/** Distance at which haunts notice plants and animals, in metres. */
const SIGHT = 40;

/** True if a scarecrow keeps haunts away from the bed. */
export const cropSafe = ({ x, z }: Tile) => protectedByScarecrow(x, z);

/** Returns the beds with a plant that no scarecrow protects. */
export const exposedCrops = (): Tile[] =>
  [...tiles.values()].filter((tile) => tile.crop && !cropSafe(tile));

/** Returns the nearest thing in sight for which `isAvailable` returns true, if any. */
function closest<T>(
  from: Pos,
  things: Iterable<T>,
  where: (thing: T) => Pos,
  open: (thing: T) => boolean,
): T | null {
  let found: T | null = null;
  let best = SIGHT;
  for (const thing of things) {
    const { x, z } = where(thing);
    const d = Math.hypot(x - from.x, z - from.z);
    if (d >= best || !open(thing)) continue;
    best = d;
    found = thing;
  }
  return found;
}

const bedAt = (tile: Tile): Pos => tile;
const animalAt = (a: Animal): Pos => a.pos;

/** Returns the plant or animal in sight that the haunt wants most, if any. */
export function pickGoal({ pos, K, skip }: Slime): SlimeGoal | null {
  for (const prey of K.prey) {
    if (prey === 'crop') {
      const open = (tile: Tile) => tile.crop !== null && tile !== skip && !cropSafe(tile);
      const tl = closest(pos, tiles.values(), bedAt, open);
      if (tl) return { kind: 'crop', tl, x: tl.x, z: tl.z };
    }
    if (prey === 'animal') {
      const a = closest(pos, animals, animalAt, (one) => one !== skip);
      if (a) return { kind: 'animal', a, x: a.pos.x, z: a.pos.z };
    }
  }
  return null;
}

/** True if the goal can still be attacked. Also updates the goal's position, as animals move. */
export function goalOk(g: SlimeGoal): boolean {
  if (g.kind === 'crop') return g.tl.crop !== null && !cropSafe(g.tl);
  g.x = g.a.pos.x;
  g.z = g.a.pos.z;
  return animals.includes(g.a);
}

export const targetOf = (g: SlimeGoal): Tile | Animal => (g.kind === 'crop' ? g.tl : g.a);

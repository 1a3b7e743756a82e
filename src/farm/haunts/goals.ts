import type { Pos } from '../../engine/core/points';
import { type Animal, animals } from '../animals/animals';
import { type Tile, tiles } from '../beds';
import { protectedByScarecrow } from '../building/fixtures';
import type { Slime, SlimeGoal } from './haunt';

/** How far a haunt looks for plants and animals, in metres. */
const SIGHT = 40;

/** A scarecrow keeps haunts off the bed. */
export const cropSafe = ({ x, z }: Tile) => protectedByScarecrow(x, z);

/** Beds with a plant that nothing protects. */
export const exposedCrops = (): Tile[] =>
  [...tiles.values()].filter((tile) => tile.crop && !cropSafe(tile));

/** The nearest of what haunts may be after, the first of equals. */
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

/** What it wants most of all that is in sight. */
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

/** The goal is still there to be had. One that walks is followed. */
export function goalOk(g: SlimeGoal): boolean {
  if (g.kind === 'crop') return g.tl.crop !== null && !cropSafe(g.tl);
  g.x = g.a.pos.x;
  g.z = g.a.pos.z;
  return animals.includes(g.a);
}

export const targetOf = (g: SlimeGoal): Tile | Animal => (g.kind === 'crop' ? g.tl : g.a);

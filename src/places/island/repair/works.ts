import { mulberry32 } from '../../../engine/core/random';
import type { Ground } from '../../inner/areas';
import { fishingHut } from './fishing-hut';
import { fallenRoof, fallenWalls, newRoof, wallsAndDoor } from './hut';
import { brokenPier, newPier } from './pier';
import { stoveAndCistern } from './stove';

/** Builds the ruins and all that is repaired, and registers them in `obra`. */
export function ilhaBuildObra(ground: Ground, a: number): void {
  const works = { ground, a, r: mulberry32(9191) };
  for (const build of [
    fallenRoof,
    fallenWalls,
    newRoof,
    wallsAndDoor,
    brokenPier,
    newPier,
    stoveAndCistern,
    fishingHut,
  ]) {
    build(works);
  }
}

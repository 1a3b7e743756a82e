import { mulberry32 } from '../../../engine/core/random';
import type { AreaContents } from '../../inner/areas';
import { buildFishingHut } from './fishing-hut';
import { buildFallenRoof, buildFallenWalls, buildNewRoof, buildWallsAndDoor } from './hut';
import { buildBrokenPier, buildNewPier } from './pier';
import { buildStoveAndCistern } from './stove';

/** Builds the island's ruins and all that replaces them, and registers them in `obra`, which shows and hides them. */
export function ilhaBuildObra(areaContents: AreaContents, areaIndex: number): void {
  const site = { areaContents, areaIndex, random: mulberry32(9191) };
  for (const build of [
    buildFallenRoof,
    buildFallenWalls,
    buildNewRoof,
    buildWallsAndDoor,
    buildBrokenPier,
    buildNewPier,
    buildStoveAndCistern,
    buildFishingHut,
  ]) {
    build(site);
  }
}

import { mulberry32 } from '../../../engine/core/random';
import { ilhaBuildObra } from '../island';
import { fishingHut } from './fishing-hut';
import { fallenRoof, fallenWalls, newRoof, wallsAndDoor } from './hut';
import { brokenPier, newPier } from './pier';
import { stoveAndCistern } from './stove';

ilhaBuildObra.answer((ground, a) => {
  const works = { ground, a, r: mulberry32(9191) };
  for (const build of [
    ...[fallenRoof, fallenWalls, newRoof, wallsAndDoor],
    ...[brokenPier, newPier, stoveAndCistern, fishingHut],
  ]) {
    build(works);
  }
});

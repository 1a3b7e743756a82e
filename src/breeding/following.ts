import { clamp, nearest } from '../engine/core/maths';
import { between } from '../engine/core/random';
import { animals } from '../farm/animals/animals';
import { nextGoal } from '../farm/animals/walking';
import { criaAdulto, isMale } from './kinds';

/** Maximum distance between a young animal's goal and its mother's, in metres, along each axis. */
const BESIDE = 0.9;

// Young animals follow the nearest grown female of their house.
nextGoal.wrap((inner) => (a, pen) => {
  const { yard } = pen;
  if (criaAdulto(a) || !yard) return inner(a, pen);
  const mother = nearest(animals, (one) =>
    one.home === a.home && criaAdulto(one) && !isMale(one)
      ? Math.hypot(one.pos.x - a.pos.x, one.pos.z - a.pos.z)
      : Infinity,
  );
  if (!mother) return inner(a, pen);
  return {
    x: clamp(mother.tgt.x + between(-BESIDE, BESIDE), yard.x0, yard.x1),
    z: clamp(mother.tgt.z + between(-BESIDE, BESIDE), yard.z0, yard.z1),
  };
});

import { clamp, nearest } from '../engine/core/maths';
import { between } from '../engine/core/random';
import { animals } from '../farm/animals/animals';
import { nextGoal } from '../farm/animals/walking';
import { criaAdulto, isMale } from './kinds';

/** How far beside a mother her young stays, in metres. */
const BESIDE = 0.9;

// The young go where the nearest grown female goes.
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

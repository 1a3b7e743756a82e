import { clamp, nearest } from '../engine/core/maths';
import { randomBetween } from '../engine/core/random';
import { animals } from '../farm/animals/animals';
import { nextGoal } from '../farm/animals/walking';
import { criaAdulto, isMale } from './kinds';

/** Maximum distance between a young animal's goal and its mother's, in metres, along each axis. */
const FOLLOW_DISTANCE = 0.9;

// Young animals follow the nearest grown female of their house.
nextGoal.wrap((inner) => (animal, pen) => {
  const { yard } = pen;
  if (criaAdulto(animal) || !yard) return inner(animal, pen);
  const mother = nearest(animals, (one) =>
    one.home === animal.home && criaAdulto(one) && !isMale(one)
      ? Math.hypot(one.pos.x - animal.pos.x, one.pos.z - animal.pos.z)
      : Infinity,
  );
  if (!mother) return inner(animal, pen);
  return {
    x: clamp(mother.tgt.x + randomBetween(-FOLLOW_DISTANCE, FOLLOW_DISTANCE), yard.x0, yard.x1),
    z: clamp(mother.tgt.z + randomBetween(-FOLLOW_DISTANCE, FOLLOW_DISTANCE), yard.z0, yard.z1),
  };
});

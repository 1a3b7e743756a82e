import { clamp, nearest } from '../engine/core/maths';
import { randomBetween } from '../engine/core/random';
import { animals } from '../farm/animals/animals';
import { nextWalkGoal } from '../farm/animals/walking';
import { criaAdulto, isMale } from './kinds';

/** Maximum distance of a young animal's next goal from its mother's goal, in metres along each axis. */
const FOLLOW_DISTANCE = 0.9;

// Young animals follow the nearest grown female of their house.
nextWalkGoal.wrap((inner) => (animal, pen) => {
  const { yard } = pen;
  if (criaAdulto(animal) || !yard) return inner(animal, pen);
  const mother = nearest(animals, (other) =>
    other.home === animal.home && criaAdulto(other) && !isMale(other)
      ? Math.hypot(other.pos.x - animal.pos.x, other.pos.z - animal.pos.z)
      : Infinity,
  );
  if (!mother) return inner(animal, pen);
  return {
    x: clamp(mother.goal.x + randomBetween(-FOLLOW_DISTANCE, FOLLOW_DISTANCE), yard.x0, yard.x1),
    z: clamp(mother.goal.z + randomBetween(-FOLLOW_DISTANCE, FOLLOW_DISTANCE), yard.z0, yard.z1),
  };
});

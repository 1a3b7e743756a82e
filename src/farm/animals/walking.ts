import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { hook } from '../../engine/core/hook';
import { clamp, damp, lerp, lerpAngle } from '../../engine/core/maths';
import { isNear, type Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { setFields } from '../../engine/core/set';
import { setRotation } from '../../engine/models/rigs';
import { pushRect } from '../../engine/world/colliders';
import { isInSight } from '../../engine/world/culling';
import { buildingMoved } from '../building/building';
import { yardSpot } from '../building/pen';
import type { Building } from '../buildings';
import { type Animal, animals, homeOf } from './animals';
import { moveToYard } from './homes';
import { type AnimalDef, animalOf } from './kinds';

/** Distance in metres at which an animal has reached its goal. */
const ARRIVAL_DISTANCE = 0.2;
/** Seconds without progress after which an animal chooses another goal. */
const GIVE_UP_TIME = 0.8;

/** Moves all animals, and updates their models. */
export const updateAnimals = hook((dt: number): void => {
  for (const animal of animals) {
    const def = animalOf(animal.type);
    const pen = homeOf(animal);
    const isMoving = roam(animal, def, pen, dt);
    if (pen) pushApart(animal, def, pen, dt);
    animal.moving = lerp(animal.moving, isMoving ? 1 : 0, damp(8, dt));
    animal.walk += dt * (def.hasFourLegs ? 6 : 14) * animal.moving;
    poseAnimal(animal, def, pen);
    showProduct(animal, def, dt);
  }
});

/** Returns how far an animal's centre stays from the obstacles in its yard, in metres. */
const obstacleMargin = (hasFourLegs?: boolean) => (hasFourLegs ? 0.42 : 0.2);

/** Moves an animal one step towards its goal. Returns false if it stands still. */
function roam(animal: Animal, def: AnimalDef, pen: Building | undefined, dt: number): boolean {
  if (animal.wait > 0) {
    animal.wait -= dt;
    return false;
  }
  const { pos, goal } = animal;
  const dx = goal.x - pos.x;
  const dz = goal.z - pos.z;
  const distance = Math.hypot(dx, dz);
  if (distance < ARRIVAL_DISTANCE) {
    animal.wait = randomBetween(1, 4.5);
    if (pen) chooseGoal(animal, pen);
    return false;
  }
  const step = Math.min(distance, def.speed * dt);
  pos.x += (dx / distance) * step;
  pos.z += (dz / distance) * step;
  animal.yaw = lerpAngle(animal.yaw, Math.atan2(dx, dz), damp(5, dt));
  if (!pen) return true;
  keepInYard(pos, obstacleMargin(def.hasFourLegs), pen);
  // obstacles or other animals may push it back: measures how long it has hardly come nearer to its goal
  animal.stuckTime = animal.distanceLeft - distance < 0.3 * step ? animal.stuckTime + dt : 0;
  animal.distanceLeft = distance;
  if (animal.stuckTime > GIVE_UP_TIME) chooseGoal(animal, pen);
  return true;
}

/** Returns the point to which an animal walks next. */
export const nextWalkGoal = hook((_animal: Animal, pen: Building): Pos => yardSpot(pen));

function chooseGoal(animal: Animal, pen: Building) {
  setFields(animal.goal, nextWalkGoal(animal, pen));
  animal.distanceLeft = Infinity;
  animal.stuckTime = 0;
}

/** Gently pushes overlapping animals of the same building apart. */
function pushApart(animal: Animal, { radius, hasFourLegs }: AnimalDef, pen: Building, dt: number) {
  const minDistance = 1.3 * radius; // animals are longer than wide
  for (const other of animals) {
    if (other === animal) return; // later animals in the list handle their pairs with this one
    // without this tolerance of 1 cm, they would push each other forever
    if (
      other.home !== animal.home ||
      !isNear(animal.pos, other.pos.x, other.pos.z, minDistance - 0.01)
    )
      continue;
    const dx = animal.pos.x - other.pos.x;
    const dz = animal.pos.z - other.pos.z;
    const distance = Math.hypot(dx, dz) || 1;
    const step = ((minDistance - distance) / 2) * damp(5, dt);
    animal.pos.x += (dx / distance) * step;
    animal.pos.z += (dz / distance) * step;
    other.pos.x -= (dx / distance) * step;
    other.pos.z -= (dz / distance) * step;
    keepInYard(animal.pos, obstacleMargin(hasFourLegs), pen);
    keepInYard(other.pos, obstacleMargin(hasFourLegs), pen);
  }
}

/**
 * Metres by which `keepInYard` extends an obstacle at the yard's edge beyond that edge. Otherwise, an animal that
 * touches the obstacle could be pushed out of the yard instead of back into it.
 */
const OBSTACLE_EXTENSION = 9;
/** The obstacle that `keepInYard` checks, extended. One object is reused, so that frames allocate no memory. */
const extendedObstacle = { x0: 0, x1: 0, z0: 0, z1: 0 };

/** Keeps an animal inside its yard, and out of the trough and the hut. */
function keepInYard(pos: Pos, margin: number, { yard }: Building) {
  if (!yard) return;
  for (const obstacle of yard.obstacles) {
    extendedObstacle.x0 =
      obstacle.x0 - margin <= yard.x0 ? yard.x0 - OBSTACLE_EXTENSION : obstacle.x0;
    extendedObstacle.x1 =
      obstacle.x1 + margin >= yard.x1 ? yard.x1 + OBSTACLE_EXTENSION : obstacle.x1;
    extendedObstacle.z0 =
      obstacle.z0 - margin <= yard.z0 ? yard.z0 - OBSTACLE_EXTENSION : obstacle.z0;
    extendedObstacle.z1 =
      obstacle.z1 + margin >= yard.z1 ? yard.z1 + OBSTACLE_EXTENSION : obstacle.z1;
    pushRect(pos, margin, extendedObstacle);
  }
  pos.x = clamp(pos.x, yard.x0, yard.x1);
  pos.z = clamp(pos.z, yard.z0, yard.z1);
}

// animals move along with their building
buildingMoved.after((_, building) => {
  for (const animal of animals) if (animal.home === building.id) moveToYard(animal, building);
});

// --- models ---

/** Strength of the walking animation (the animal's `moving`) below which an animal counts as standing still. */
const MIN_WALK_STRENGTH = 0.005;

function poseAnimal(animal: Animal, def: AnimalDef, pen?: Building) {
  const { pos, yaw, walk: walkPhase, moving } = animal;
  const { root, body, head, legs } = animal.rig;
  const swing = Math.sin(walkPhase) * moving;
  const pond = def.canSwim ? pen?.pond : undefined;
  const isFloating = !!pond && isNear(pos, pond.x, pond.z, pond.radius - 0.25);
  root.position.set(
    pos.x,
    isFloating ? -0.2 + 0.02 * Math.sin(2.2 * game.time + walkPhase) : 0,
    pos.z,
  );
  setRotation(root, 'y', yaw);
  if (def.canSwim) for (const leg of legs) leg.visible = !isFloating;
  const wasInView = animal.isInView;
  animal.isInView = isInSight(pos, def.productHeight);
  if (!animal.isInView || (animal.isAsleep && wasInView && moving < MIN_WALK_STRENGTH)) return;
  if (def.hasFourLegs) {
    for (let i = 0; i < legs.length; i++) {
      // diagonally opposite legs swing together: front left and back right
      setRotation(legs[i] as Object3D, 'x', (i === 0 || i === 3 ? 0.4 : -0.4) * swing);
    }
    setRotation(head, 'x', 0.06 * Math.sin(0.8 * game.time + walkPhase) + 0.25 * (1 - moving));
    return;
  }
  body.position.y = 0.05 * Math.abs(swing);
  head.position.z = 0.24 + 0.04 * Math.sin(2 * walkPhase) * moving;
  const [leftLeg, rightLeg] = legs;
  if (!leftLeg || !rightLeg) return;
  setRotation(leftLeg, 'x', 0.6 * swing);
  setRotation(rightLeg, 'x', -0.6 * swing);
}

/** Shows the animal's product above its back, slowly turning, if there is one to collect. */
function showProduct(
  { floatingProduct, ready: hasProduct, pos, walk: walkPhase, isInView }: Animal,
  { productHeight }: AnimalDef,
  dt: number,
) {
  floatingProduct.visible = hasProduct;
  if (!hasProduct) return;
  floatingProduct.position.set(
    pos.x,
    productHeight + 0.1 * Math.sin(3 * game.time + walkPhase),
    pos.z,
  );
  if (isInView) floatingProduct.rotation.y += 2 * dt;
}

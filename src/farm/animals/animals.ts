import type { Object3D } from 'three';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { scene } from '../../engine/core/stage';
import { buildFloatingProduct } from '../../engine/models/animal-products';
import type { AnimalRig } from '../../engine/models/rigs';
import { type Building, buildings } from '../buildings';
import { animalOf } from './kinds';

/** An animal on the farm. */
export interface Animal {
  /** key of its kind in `ANIMALS` */
  type: string;
  rig: AnimalRig;
  /** `id` of the building where it lives */
  home: number;
  pos: Pos;
  /** the point that it walks to */
  goal: Pos;
  /** seconds until it walks on */
  wait: number;
  /** direction that it faces, in radians: atan2(dx, dz) */
  yaw: number;
  /** phase of the walking animation, in radians */
  walk: number;
  /** how fully the walking animation plays: 0 standing, 1 walking */
  moving: number;
  /** true if the animal is in the camera's view, or close to that; only then do its parts move */
  isInView: boolean;
  /** true while the animal sleeps; the module that puts it to sleep also poses it */
  isAsleep?: boolean;
  /** true if the animal's product can be collected; `floatingProduct` then floats above the animal */
  ready: boolean;
  floatingProduct: Object3D;
  /** days until it is grown; 0 for an adult */
  daysUntilGrown?: number;
  /** distance to `goal` in the last frame, in metres */
  distanceLeft: number;
  /** seconds without getting nearer to `goal` */
  stuckTime: number;
}

/** All animals of the farm. Guests refer to an animal by its index in this list. */
export const animals: Animal[] = [];

/** Adds an animal to the farm and to the scene. */
export const addAnimal = hook(
  (type: string, x: number, z: number, hasProduct = false, homeId = 0): Animal => {
    const def = animalOf(type);
    const animal: Animal = {
      type,
      home: homeId,
      ready: hasProduct,
      rig: def.build(),
      pos: { x, z },
      goal: { x, z },
      wait: randomBetween(0, 2),
      yaw: randomBetween(0, 6),
      walk: randomBetween(0, 5),
      moving: 0,
      isInView: true,
      distanceLeft: Infinity,
      stuckTime: 0,
      floatingProduct: buildFloatingProduct(def.product),
    };
    animal.floatingProduct.visible = hasProduct;
    scene.add(animal.rig.root, animal.floatingProduct);
    animals.push(animal);
    return animal;
  },
);

/** Returns the animal's name for texts. The breeding module has other names for males and young animals. */
export const animalName = hook((animal: Animal): string => animalOf(animal.type).name);

/** Removes an animal from the farm and from the scene. */
export function removeAnimal(animal: Animal): void {
  animal.rig.root.removeFromParent();
  animal.floatingProduct.removeFromParent();
  const index = animals.indexOf(animal);
  if (index >= 0) animals.splice(index, 1);
}

/** Returns the building where the animal lives; undefined if there is none. */
export function homeOf({ home: homeId }: Animal): Building | undefined {
  for (const building of buildings) if (building.id === homeId) return building;
  return undefined;
}

/** Returns how many animals live in a building. */
export function countAnimalsIn({ id }: Pick<Building, 'id'>): number {
  let count = 0;
  for (const animal of animals) if (animal.home === id) count++;
  return count;
}

/** True if the animal produces something once it is fed. The breeding module returns false for young animals. */
export const canProduce = hook((_animal: Animal): boolean => true);

/** Makes the animals of a building produce. Returns how many have a new product. */
export function makeAnimalsProduce({ id }: Pick<Building, 'id'>): number {
  let count = 0;
  for (const animal of animals) {
    if (animal.home !== id || animal.ready || !canProduce(animal)) continue;
    animal.ready = true;
    count++;
  }
  return count;
}

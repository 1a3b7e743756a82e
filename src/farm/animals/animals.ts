import type { Object3D } from 'three';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { scene } from '../../engine/core/stage';
import { productIcon } from '../../engine/models/animal-products';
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
  tgt: Pos;
  /** seconds until it walks on */
  wait: number;
  /** direction that it faces, in radians: atan2(dx, dz) */
  yaw: number;
  /** phase of the walking animation, in radians */
  walk: number;
  /** how fully the walking animation plays: 0 standing, 1 walking */
  moving: number;
  /** in the camera's view, or close to it; only then do its parts move */
  seen: boolean;
  /** sleeps; the module that puts it to sleep also poses it */
  asleep?: boolean;
  /** its product can be collected, and `icon` floats above it */
  ready: boolean;
  icon: Object3D;
  /** days until it is grown; 0 for an adult */
  bb?: number;
  /** distance to `tgt` in the last frame, in metres */
  left: number;
  /** seconds without getting nearer to `tgt` */
  stuckT: number;
}

/** All animals of the farm. Guests refer to an animal by its index in this list. */
export const animals: Animal[] = [];

/** Adds an animal to the farm and to the scene. */
export const addAnimal = hook(
  (type: string, x: number, z: number, ready = false, home = 0): Animal => {
    const row = animalOf(type);
    const animal: Animal = {
      type,
      home,
      ready,
      rig: row.build(),
      pos: { x, z },
      tgt: { x, z },
      wait: randomBetween(0, 2),
      yaw: randomBetween(0, 6),
      walk: randomBetween(0, 5),
      moving: 0,
      seen: true,
      left: Infinity,
      stuckT: 0,
      icon: productIcon(row.prod),
    };
    animal.icon.visible = ready;
    scene.add(animal.rig.root, animal.icon);
    animals.push(animal);
    return animal;
  },
);

/** Returns the animal's name for texts. Males and young animals have names of their own. */
export const animalName = hook((animal: Animal): string => animalOf(animal.type).name);

/** Removes an animal from the farm and from the scene. */
export function removeAnimal(animal: Animal): void {
  animal.rig.root.removeFromParent();
  animal.icon.removeFromParent();
  const index = animals.indexOf(animal);
  if (index >= 0) animals.splice(index, 1);
}

/** Returns the building where the animal lives, if that still stands. */
export function homeOf({ home }: Animal): Building | undefined {
  for (const building of buildings) if (building.id === home) return building;
  return undefined;
}

/** Returns how many animals live in a building. */
export function countAnimalsIn({ id }: Pick<Building, 'id'>): number {
  let n = 0;
  for (const animal of animals) if (animal.home === id) n++;
  return n;
}

/** True if the animal produces something once it is fed. Young animals, for example, don't. */
export const canProduce = hook((_a: Animal): boolean => true);

/** Makes the animals of a building produce. Returns how many have a new product. */
export function makeAnimalsProduce({ id }: Pick<Building, 'id'>): number {
  let n = 0;
  for (const animal of animals) {
    if (animal.home !== id || animal.ready || !canProduce(animal)) continue;
    animal.ready = true;
    n++;
  }
  return n;
}

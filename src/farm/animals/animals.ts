import type { Object3D } from 'three';
import { hook } from '../../engine/core/hook';
import type { Pos } from '../../engine/core/points';
import { between } from '../../engine/core/random';
import { scene } from '../../engine/core/stage';
import { productIcon } from '../../engine/models/animal-products';
import type { AnimalRig } from '../../engine/models/rigs';
import { type Building, buildings } from '../buildings';
import { animalOf } from './kinds';

/** An animal of the farm. */
export interface Animal {
  /** its kind, a row of `ANIMALS` */
  type: string;
  rig: AnimalRig;
  /** number of its house */
  home: number;
  pos: Pos;
  /** where it walks to */
  tgt: Pos;
  /** seconds that it still stands */
  wait: number;
  /** facing: atan2(dx, dz) */
  yaw: number;
  /** phase of its walk, and how much it walks, 0 to 1 */
  walk: number;
  moving: number;
  /** in the picture, or nearly: only then its parts move */
  seen: boolean;
  /** lies and sleeps: whoever lets it do so has posed it */
  asleep?: boolean;
  /** has something to give, which floats over it as a small model */
  ready: boolean;
  icon: Object3D;
  /** days until it is grown; 0 for an adult */
  bb?: number;
  /** metres to where it goes, as they last were, and the seconds in which they didn't get fewer */
  left: number;
  stuckT: number;
}

/** All animals of the farm; guests name one by its place in this list. */
export const animals: Animal[] = [];

/** Brings an animal into the world. */
export const addAnimal = hook(
  (type: string, x: number, z: number, ready = false, home = 0): Animal => {
    const row = animalOf(type);
    const a: Animal = {
      type,
      home,
      ready,
      rig: row.build(),
      pos: { x, z },
      tgt: { x, z },
      wait: between(0, 2),
      yaw: between(0, 6),
      walk: between(0, 5),
      moving: 0,
      seen: true,
      left: Infinity,
      stuckT: 0,
      icon: productIcon(row.prod),
    };
    a.icon.visible = ready;
    scene.add(a.rig.root, a.icon);
    animals.push(a);
    return a;
  },
);

/** What one calls an animal: not every one of a kind bears its name. */
export const animalName = hook((a: Animal): string => animalOf(a.type).name);

/** Takes an animal off the farm. */
export function removeAnimal(a: Animal): void {
  a.rig.root.removeFromParent();
  a.icon.removeFromParent();
  const at = animals.indexOf(a);
  if (at >= 0) animals.splice(at, 1);
}

/** The house of an animal, unless it has none now. */
export function homeOf({ home }: Animal): Building | undefined {
  for (const b of buildings) if (b.id === home) return b;
  return undefined;
}

/** How many animals live in a house. */
export function livingIn({ id }: Pick<Building, 'id'>): number {
  let n = 0;
  for (const a of animals) if (a.home === id) n++;
  return n;
}

/** Whether a fed animal gives something: not every one does. */
export const gives = hook((_a: Animal): boolean => true);

/** The animals of a house have something to give; how many hadn't before. */
export function animalsProduce({ id }: Pick<Building, 'id'>): number {
  let n = 0;
  for (const a of animals) {
    if (a.home !== id || a.ready || !gives(a)) continue;
    a.ready = true;
    n++;
  }
  return n;
}

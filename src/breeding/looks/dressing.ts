import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { camera, scene } from '../../engine/core/stage';
import { STEPS } from '../../engine/core/steps';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { criaGordo, isMale } from '../kinds';
import { criaCoracao, criaCoracaoQuebrado } from './hearts';
import { criaModel } from './model';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** the model that it has now: 0 for a grown female, 1 for a male, 2 more for the young */
    look?: number;
    /** width factor with which it was last drawn */
    wide?: number;
    /** the heart over a pregnant animal */
    heart?: Object3D | undefined;
    /** the broken heart over one that lost her young */
    broken?: Object3D | undefined;
  }
}

/** Width and height of a heart, in metres. */
const HEART_SIZE = 0.62;

/** The `look` of a grown female, with which every animal is created. */
const FEMALE_LOOK = 0;

/** Updates an animal's model and width. The model is only replaced when sex or age have changed. */
export function criaVeste(animal: Animal): void {
  const look = (isMale(animal) ? 1 : 0) + (animal.bb ? 2 : 0);
  if (look !== (animal.look ?? FEMALE_LOOK)) replaceModel(animal);
  animal.look = look;
  const wide = animal.bb ? 1 : Math.round(100 * (0.92 + 0.22 * criaGordo(animal))) / 100;
  const { scale } = animal.rig.root;
  if (wide !== animal.wide) {
    animal.wide = wide;
    // computed from the height, which never changes, so that the factors don't multiply
    scale.set(scale.y * wide, scale.y, scale.y * (1 + 0.4 * (wide - 1)));
  }
  updateHearts(animal);
}

function replaceModel(animal: Animal) {
  animal.rig.root.removeFromParent();
  animal.rig = criaModel(animal.type, animal.sx, !!animal.bb);
  scene.add(animal.rig.root);
  animal.wide = animal.heart = animal.broken = undefined;
}

function updateHearts(animal: Animal) {
  const { preg, perdeu, walk, rig } = animal;
  if (!preg && !perdeu && !animal.heart && !animal.broken) return;
  animal.heart = toggleHeart(animal, animal.heart, !!preg, criaCoracao);
  animal.broken = toggleHeart(animal, animal.broken, !!perdeu && !preg, criaCoracaoQuebrado);
  const { x, y } = rig.root.scale;
  const { hy } = animalOf(animal.type);
  if (animal.heart) {
    animal.heart.position.y = (hy + 0.2) / y + 0.05 * Math.sin(3 * game.time + walk);
    animal.heart.scale.set(HEART_SIZE / x, HEART_SIZE / y, 1);
    animal.heart.quaternion.copy(rig.root.quaternion).invert().multiply(camera.quaternion);
  }
  if (animal.broken) {
    animal.broken.position.y = (hy - 0.15) / y + 0.03 * Math.sin(1.5 * game.time + walk);
    animal.broken.scale.set(HEART_SIZE / x, HEART_SIZE / y, 1);
  }
}

function toggleHeart(
  animal: Animal,
  heart: Object3D | undefined,
  isVisible: boolean,
  make: () => Object3D,
) {
  if (isVisible === !!heart) return heart;
  heart?.removeFromParent();
  if (!isVisible) return undefined;
  const newHeart = make();
  animal.rig.root.add(newHeart);
  return newHeart;
}

STEPS.cria = () => {
  for (const animal of animals) criaVeste(animal);
};

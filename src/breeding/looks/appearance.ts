import type { Object3D } from 'three';
import { game } from '../../engine/core/game';
import { camera, scene } from '../../engine/core/stage';
import { FRAME_STEPS } from '../../engine/core/steps';
import { type Animal, animals } from '../../farm/animals/animals';
import { animalOf } from '../../farm/animals/kinds';
import { criaGordo, isMale } from '../kinds';
import { criaCoracao, criaCoracaoQuebrado } from './hearts';
import { criaModel } from './model';

declare module '../../farm/animals/animals' {
  interface Animal {
    /** which model the animal has now: 0 for a female, 1 for a male, plus 2 if it is young */
    modelVariant?: number;
    /** width factor with which the animal was last drawn */
    widthFactor?: number;
    /** the heart over a pregnant animal */
    pregnancyHeart?: Object3D | undefined;
    /** the broken heart over an animal that lost her young */
    brokenHeart?: Object3D | undefined;
  }
}

/** Width and height of a heart, in metres. */
const HEART_SIZE = 0.62;
/** Metres by which a heart hangs higher while the animal has a product, which it would cover otherwise. */
const PRODUCT_CLEARANCE = 0.75;

/** `modelVariant` of a grown female. Every new animal has her model until `criaVeste` replaces it. */
const FEMALE_VARIANT = 0;

/** Updates an animal's model and width. The model is only replaced when sex or age have changed. */
export function criaVeste(animal: Animal): void {
  const modelVariant = (isMale(animal) ? 1 : 0) + (animal.daysUntilGrown ? 2 : 0);
  if (modelVariant !== (animal.modelVariant ?? FEMALE_VARIANT)) replaceModel(animal);
  animal.modelVariant = modelVariant;
  const widthFactor = animal.daysUntilGrown
    ? 1
    : Math.round(100 * (0.92 + 0.22 * criaGordo(animal))) / 100;
  const { scale } = animal.rig.root;
  if (widthFactor !== animal.widthFactor) {
    animal.widthFactor = widthFactor;
    // computed from the height, because the current width already contains the previous factor
    scale.set(scale.y * widthFactor, scale.y, scale.y * (1 + 0.4 * (widthFactor - 1)));
  }
  updateHearts(animal);
}

function replaceModel(animal: Animal) {
  animal.rig.root.removeFromParent();
  animal.rig = criaModel(animal.type, animal.sex, !!animal.daysUntilGrown);
  scene.add(animal.rig.root);
  animal.widthFactor = animal.pregnancyHeart = animal.brokenHeart = undefined;
}

function updateHearts(animal: Animal) {
  const { daysUntilBirth, hasLostYoung, walk: walkPhase, rig } = animal;
  if (!daysUntilBirth && !hasLostYoung && !animal.pregnancyHeart && !animal.brokenHeart) return;
  animal.pregnancyHeart = toggleHeart(animal, animal.pregnancyHeart, !!daysUntilBirth, criaCoracao);
  animal.brokenHeart = toggleHeart(
    animal,
    animal.brokenHeart,
    !!hasLostYoung && !daysUntilBirth,
    criaCoracaoQuebrado,
  );
  const { x: scaleX, y: scaleY } = rig.root.scale;
  const height = animalOf(animal.type).productHeight + (animal.ready ? PRODUCT_CLEARANCE : 0);
  if (animal.pregnancyHeart) {
    animal.pregnancyHeart.position.y =
      (height + 0.2) / scaleY + 0.05 * Math.sin(3 * game.time + walkPhase);
    animal.pregnancyHeart.scale.set(HEART_SIZE / scaleX, HEART_SIZE / scaleY, 1);
    animal.pregnancyHeart.quaternion.copy(rig.root.quaternion).invert().multiply(camera.quaternion);
  }
  if (animal.brokenHeart) {
    animal.brokenHeart.position.y =
      (height - 0.15) / scaleY + 0.03 * Math.sin(1.5 * game.time + walkPhase);
    animal.brokenHeart.scale.set(HEART_SIZE / scaleX, HEART_SIZE / scaleY, 1);
  }
}

function toggleHeart(
  animal: Animal,
  heart: Object3D | undefined,
  isVisible: boolean,
  createHeart: () => Object3D,
) {
  if (isVisible === !!heart) return heart;
  heart?.removeFromParent();
  if (!isVisible) return undefined;
  const newHeart = createHeart();
  animal.rig.root.add(newHeart);
  return newHeart;
}

FRAME_STEPS.cria = () => {
  for (const animal of animals) criaVeste(animal);
};

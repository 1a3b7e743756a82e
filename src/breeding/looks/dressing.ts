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
const SIGN = 0.62;

/** The `look` of a grown female, with which every animal is created. */
const SHE = 0;

/** Updates an animal's model and width. The model is only replaced when sex or age have changed. */
export function criaVeste(a: Animal): void {
  const look = (isMale(a) ? 1 : 0) + (a.bb ? 2 : 0);
  if (look !== (a.look ?? SHE)) changeModel(a);
  a.look = look;
  const wide = a.bb ? 1 : Math.round(100 * (0.92 + 0.22 * criaGordo(a))) / 100;
  const { scale } = a.rig.root;
  if (wide !== a.wide) {
    a.wide = wide;
    // computed from the height, which never changes, so that the factors don't multiply
    scale.set(scale.y * wide, scale.y, scale.y * (1 + 0.4 * (wide - 1)));
  }
  hearts(a);
}

function changeModel(a: Animal) {
  a.rig.root.removeFromParent();
  a.rig = criaModel(a.type, a.sx, !!a.bb);
  scene.add(a.rig.root);
  a.wide = a.heart = a.broken = undefined;
}

function hearts(a: Animal) {
  const { preg, perdeu, walk, rig } = a;
  if (!preg && !perdeu && !a.heart && !a.broken) return;
  a.heart = shown(a, a.heart, !!preg, criaCoracao);
  a.broken = shown(a, a.broken, !!perdeu && !preg, criaCoracaoQuebrado);
  const { x, y } = rig.root.scale;
  const { hy } = animalOf(a.type);
  if (a.heart) {
    a.heart.position.y = (hy + 0.2) / y + 0.05 * Math.sin(3 * game.time + walk);
    a.heart.scale.set(SIGN / x, SIGN / y, 1);
    a.heart.quaternion.copy(rig.root.quaternion).invert().multiply(camera.quaternion);
  }
  if (a.broken) {
    a.broken.position.y = (hy - 0.15) / y + 0.03 * Math.sin(1.5 * game.time + walk);
    a.broken.scale.set(SIGN / x, SIGN / y, 1);
  }
}

function shown(a: Animal, sign: Object3D | undefined, on: boolean, make: () => Object3D) {
  if (on === !!sign) return sign;
  sign?.removeFromParent();
  if (!on) return undefined;
  const made = make();
  a.rig.root.add(made);
  return made;
}

STEPS.cria = () => {
  for (const a of animals) criaVeste(a);
};

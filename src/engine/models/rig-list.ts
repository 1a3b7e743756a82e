import { type Object3D, Scene } from 'three';
import { onFarmCleanup } from '../core/timers';
import type { FarmerRig } from './rigs';

/** True if an object is in a scene. */
const isInScene = ({ parent }: Object3D): boolean =>
  !!parent && (parent instanceof Scene || isInScene(parent));

/** Creates a list of models. Whenever a farm is loaded, models that are no longer in a scene are removed from it. */
export function createModelList<T>(nodeOf: (model: T) => Object3D): T[] {
  const models: T[] = [];
  onFarmCleanup(() => {
    const remaining = models.filter((model) => isInScene(nodeOf(model)));
    models.length = 0;
    models.push(...remaining);
  });
  return models;
}

/** All people that are in a scene, each with the parts of the model that can move. */
export const BON = { rigs: createModelList<FarmerRig>(({ root }) => root) };

/** Adds a person's model to `BON`, unless it is there already. Returns the same model. */
export function bonRegistra<R extends FarmerRig | null | undefined>(rig: R): R {
  if (!rig?.head || rig.registrationMark) return rig;
  rig.registrationMark = {};
  BON.rigs.push(rig);
  return rig;
}

import { type Object3D, Scene } from 'three';
import { onFarmCleanup } from '../core/timers';
import type { FarmerRig } from './rigs';

/** True if an object is in a scene. */
const isInScene = ({ parent }: Object3D): boolean =>
  !!parent && (parent instanceof Scene || isInScene(parent));

/** Creates a list of models. Whenever a farm is loaded, models that are no longer in a scene are removed from it. */
export function createModelList<T>(nodeOf: (model: T) => Object3D): T[] {
  const list: T[] = [];
  onFarmCleanup(() => {
    const remaining = list.filter((model) => isInScene(nodeOf(model)));
    list.length = 0;
    list.push(...remaining);
  });
  return list;
}

/** All people that are in a scene, each with the parts of the model that can move. */
export const BON = { rigs: createModelList<FarmerRig>(({ root }) => root) };

/** Adds a person to `BON`, once, and returns its argument. */
export function bonRegistra<R extends FarmerRig | null | undefined>(rig: R): R {
  if (!rig?.head || rig.listedInBon) return rig;
  rig.listedInBon = {};
  BON.rigs.push(rig);
  return rig;
}

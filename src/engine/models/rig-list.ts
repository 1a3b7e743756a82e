import { type Object3D, Scene } from 'three';
import { whenLaid } from '../core/later';
import type { FarmerRig } from './rigs';

/** True if an object is in a scene. */
const stands = ({ parent }: Object3D): boolean =>
  !!parent && (parent instanceof Scene || stands(parent));

/** Creates a list of models. Whenever a farm is loaded, models that are no longer in a scene are removed from it. */
export function listed<T>(nodeOf: (one: T) => Object3D): T[] {
  const list: T[] = [];
  whenLaid(() => {
    const left = list.filter((one) => stands(nodeOf(one)));
    list.length = 0;
    list.push(...left);
  });
  return list;
}

/** All people in a scene. The renderer reads here which parts of a person can move. */
export const BON = { rigs: listed<FarmerRig>(({ root }) => root) };

/** Adds a person to `BON`, once, and returns its argument. */
export function bonRegistra<R extends FarmerRig | null | undefined>(rig: R): R {
  if (!rig?.head || rig.v) return rig;
  rig.v = {};
  BON.rigs.push(rig);
  return rig;
}

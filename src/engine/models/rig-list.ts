import { type Object3D, Scene } from 'three';
import { whenLaid } from '../core/later';
import type { FarmerRig } from './rigs';

const stands = ({ parent }: Object3D): boolean =>
  !!parent && (parent instanceof Scene || stands(parent));

/** A list of models. Those that stand nowhere any more leave it when a farm is laid on the world. */
export function listed<T>(nodeOf: (one: T) => Object3D): T[] {
  const list: T[] = [];
  whenLaid(() => {
    const left = list.filter((one) => stands(nodeOf(one)));
    list.length = 0;
    list.push(...left);
  });
  return list;
}

/** Every person on show. Drawing reads from it which parts of a person move. */
export const BON = { rigs: listed<FarmerRig>(({ root }) => root) };

/** Lists a person once, and hands back whatever it was given. */
export function bonRegistra<R extends FarmerRig | null | undefined>(rig: R): R {
  if (!rig?.head || rig.v) return rig;
  rig.v = {};
  BON.rigs.push(rig);
  return rig;
}

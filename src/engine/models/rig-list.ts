import type { FarmerRig } from './rigs';

/** Every person ever built. Drawing reads from it which parts of a person move. */
export const BON = { rigs: [] as FarmerRig[] };

/** Lists a person once, and hands back whatever it was given. */
export function bonRegistra<R extends FarmerRig | null | undefined>(rig: R): R {
  if (!rig?.head || rig.v) return rig;
  rig.v = {};
  BON.rigs.push(rig);
  return rig;
}

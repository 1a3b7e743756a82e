import type { Group } from 'three';
import { crabModel } from './catch-models';

/** Adds a crab that walks to and fro, sideways. Returns the function that animates it. */
export function addWalkingCrab(placeGroup: Group, x: number, z: number): (time: number) => void {
  const crab = crabModel();
  placeGroup.add(crab);
  return (time) => {
    crab.position.set(x + 2.6 * Math.sin(0.35 * time), 0.02 * Math.abs(Math.sin(9 * time)), z);
    crab.rotation.z = 0.08 * Math.sin(9 * time);
  };
}

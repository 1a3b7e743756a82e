import type { Group } from 'three';
import { buildCrabModel } from './catch-models';

/** Adds a crab that walks to and fro, sideways. Returns the function that animates it. */
export function addWalkingCrab(islandGroup: Group, x: number, z: number): (time: number) => void {
  const crab = buildCrabModel();
  islandGroup.add(crab);
  return (time) => {
    crab.position.set(x + 2.6 * Math.sin(0.35 * time), 0.02 * Math.abs(Math.sin(9 * time)), z);
    crab.rotation.z = 0.08 * Math.sin(9 * time);
  };
}

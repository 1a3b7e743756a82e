import { Group } from 'three';
import { add, stdMat } from '../../core/meshes';
import { gBox, gCyl } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { mergeModel } from '../merge';

/** Builds the chest that all players of a shared farm use; its lock faces +z. */
export function buildChest(): Group {
  const group = new Group();
  const wood = stdMat(0x9a5f2e);
  const lightWood = stdMat(0xb8763c);
  const iron = stdMat(0x4a3a2a, { metalness: 0.4, roughness: 0.5 });
  const gold = stdMat(0xe2b13c, { metalness: 0.5, roughness: 0.4 });
  add(group, gBox(1.2, 0.5, 0.75), wood, 0, 0.3, 0);
  for (const y of [0.2, 0.38]) add(group, gBox(1.21, 0.02, 0.76), iron, 0, y, 0, false);
  const lid = add(group, gCyl(0.375, 0.375, 1.24, 20), lightWood, 0, 0.55, 0);
  lid.rotation.z = Math.PI / 2;
  lid.scale.x = 0.7; // flattens the lid: the cylinder lies on its side, so x is its height
  for (const x of [-0.42, 0.42]) {
    add(group, gBox(0.08, 0.52, 0.8), iron, x, 0.3, 0, false);
    const band = add(group, gCyl(0.39, 0.39, 0.08, 20), iron, x, 0.55, 0, false);
    band.rotation.z = Math.PI / 2;
    band.scale.x = 0.7;
  }
  for (const x of [-0.5, 0.5]) add(group, gBox(0.14, 0.08, 0.7), wood, x, 0.04, 0);
  add(group, roundedBox(0.2, 0.22, 0.07, 0.03), gold, 0, 0.5, 0.4, false);
  add(group, gBox(0.04, 0.08, 0.02), iron, 0, 0.48, 0.44, false);
  return mergeModel(group);
}

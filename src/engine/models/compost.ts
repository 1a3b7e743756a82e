/*
 * Builds a slatted bin around a heap, with sprouts and a full sack as separate groups. They are
 * returned beside the whole model, so that a caller can change each one without touching the bin.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gBox, gCone } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';
import { addSack } from './props';

/** Builds the compost bin. The returned `compostHeap` is 1 m high, and the caller scales it. */
export function buildCompostModel() {
  const group = new Group();
  const { wood, darkWood, plank, leaf, brown } = mats();
  for (const x of [-0.62, 0.62]) {
    for (const z of [-0.62, 0.62]) add(group, gBox(0.14, 0.95, 0.14), darkWood, x, 0.475, z);
  }
  for (const [row, y] of [0.22, 0.5, 0.78].entries()) {
    const slatMaterial = row % 2 ? plank : wood;
    for (const side of [-1, 1]) {
      add(group, gBox(1.32, 0.16, 0.05), slatMaterial, 0, y, 0.66 * side);
      add(group, gBox(0.05, 0.16, 1.32), slatMaterial, 0.66 * side, y, 0);
    }
  }
  const compostHeap = addGroup(group, [0, 0.04, 0]);
  // The box's middle is at 0.5, which puts its underside on the group's origin. Scaling y
  // therefore moves only the top: a factor of 0.5 puts it at 0.04 + 0.5 = 0.54.
  add(compostHeap, gBox(1.16, 1, 1.16), smooth(0x4a3222, { roughness: 1 }), 0, 0.5, 0);

  // The sprouts aren't children of the heap, so its scale doesn't flatten them, but their height
  // doesn't follow it either.
  const sprouts = addGroup(group);
  for (const [index, x, z] of [
    [0, -0.3, 0.16],
    [1, 0.24, -0.2],
    [2, 0.14, 0.32],
  ] as const) {
    const sprout = addGroup(sprouts, [x, 0, z], [0, index * 2, 0]);
    for (const side of [-1, 1]) {
      const blade = add(sprout, ball(0.1, 8, 6), leaf, 0.07 * side, 0.1, 0);
      blade.scale.set(1, 0.35, 0.55);
      // The sign raises the outer end of both blades, which makes a V.
      blade.rotation.z = 0.6 * side;
    }
    add(sprout, gCone(0.018, 0.14, 5), brown, 0, 0.05, 0);
  }

  const fullSack = addGroup(group, [0.95, 0, 0.55]);
  addSack(fullSack, smooth(0xd9bd8a), brown, 0, 0, 0.26);
  add(fullSack, ball(0.09, 8, 6), leaf, 0, 0.74, 0).scale.set(1.3, 0.5, 0.8);
  return mergeModel({ group, compostHeap, sprouts, sack: fullSack });
}

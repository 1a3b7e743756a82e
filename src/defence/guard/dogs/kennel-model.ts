import { Group } from 'three';
import { add, addGroup } from '../../../engine/core/meshes';
import { ball, gBox, gCyl } from '../../../engine/core/shapes';
import { roundedBox } from '../../../engine/models/animal-parts';
import { blRig } from '../../../engine/models/merge';
import { mats, smooth } from '../../../engine/models/palette';

/** Builds the kennel. `food`, the food in the bowl, is a separate part, hidden at first. */
export const casinhaModelo = () =>
  blRig('casinha do cachorro', () => {
    const materials = mats();
    const wallMaterial = smooth(0x9a6a3a);
    const roofMaterial = smooth(0xb8432f);
    const doorwayBlack = smooth(0x1e1712);
    const cream = smooth(0xf2e6c8);
    const blue = smooth(0x3f6fa8, { roughness: 0.45 });
    const group = new Group();

    add(group, gBox(1.2, 0.1, 1.1), materials.darkWood, 0, 0.05, 0);
    add(group, gBox(1.15, 0.8, 1.05), wallMaterial, 0, 0.48, 0);
    // grooves between the planks
    for (const y of [0.28, 0.48, 0.68]) {
      add(group, gBox(1.165, 0.018, 1.065), materials.darkWood, 0, y, 0, false);
    }
    for (const x of [-0.56, 0.56]) {
      for (const z of [-0.51, 0.51])
        add(group, gBox(0.08, 0.84, 0.08), materials.darkWood, x, 0.47, z);
    }
    // gables, in steps
    for (const [width, y] of [
      [0.98, 0.94],
      [0.7, 1.05],
      [0.4, 1.16],
    ] as const) {
      add(group, gBox(width, 0.12, 1.02), wallMaterial, 0, y, 0);
    }
    for (const side of [1, -1]) {
      const panel = addGroup(group, [0.33 * side, 1.08, 0], [0, 0, -0.62 * side]);
      add(panel, gBox(0.9, 0.07, 1.3), roofMaterial);
      for (const x of [-0.2, 0.1]) {
        add(panel, gBox(0.035, 0.02, 1.3), materials.band, x * side, 0.04, 0, false);
      }
      add(panel, gBox(0.9, 0.09, 0.06), cream, 0, -0.005, 0.65, false);
    }
    add(group, gBox(0.13, 0.07, 1.33), materials.band, 0, 1.345, 0);

    // round doorway with its frame
    add(group, gBox(0.5, 0.42, 0.03), doorwayBlack, 0, 0.32, 0.525, false);
    const arch = add(group, gCyl(0.25, 0.25, 0.03, 20), doorwayBlack, 0, 0.53, 0.525, false);
    arch.rotation.x = Math.PI / 2;
    for (const x of [-0.28, 0.28])
      add(group, gBox(0.06, 0.46, 0.06), materials.wood, x, 0.33, 0.54);
    add(group, gBox(0.62, 0.07, 0.08), materials.wood, 0, 0.8, 0.545);
    add(group, roundedBox(0.42, 0.15, 0.04, 0.02), cream, 0, 0.94, 0.55, false);
    // bone on the name plate
    add(group, gBox(0.16, 0.03, 0.02), materials.wood, 0, 0.94, 0.572, false);
    for (const x of [-0.085, 0.085]) {
      for (const y of [0.925, 0.955])
        add(group, ball(0.022, 8, 6), materials.wood, x, y, 0.572, false);
    }

    const bowl = addGroup(group, [0.42, 0, 0.78]);
    add(bowl, gCyl(0.15, 0.18, 0.1, 18), blue, 0, 0.05, 0);
    add(bowl, gCyl(0.125, 0.125, 0.012, 18), smooth(0x2d517c), 0, 0.1, 0, false);
    const food = add(bowl, ball(0.118, 14, 8), smooth(0x9a5a33), 0, 0.1, 0, false);
    food.scale.y = 0.42;
    food.visible = false;
    return { group, food };
  });

import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { gBox, gCyl, gIco } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { PLANT_MATERIAL_SETTINGS, sharedMaterials, smooth } from '../../engine/models/palette';

const mountainMaterials = sharedMaterials({
  midGrey: [0x8d877c],
  darkGrey: [0x7a756c],
  lightGrey: [0x9c968a],
  snow: [0xe8e6de],
  moss: [0x5f9a3e, PLANT_MATERIAL_SETTINGS],
  bush: [0x3f8a3a, PLANT_MATERIAL_SETTINGS],
  wood: [0x7a5230],
  dark: [0x15110e],
});

/** Width, x, z and height of each rock, in metres from the tunnel's entrance; z points towards the farm. */
const ROCKS = [
  [6.4, -6.2, -1.6, 5.2],
  [6.2, 6.4, -1.8, 5.6],
  [7, -10.5, -6, 6.6],
  [7.2, 10.6, -6.4, 7.2],
  [7.5, -4.2, -7, 9.4],
  [7.5, 4.6, -7.4, 9],
  [7.5, -6.5, -13.5, 11.4],
  [7.5, 1, -15, 13.2],
  [7, 8.2, -13.8, 10.6],
] as const;

/** Builds the mountain beyond the mine. The tunnel's entrance is at the model's origin and faces +z. */
export function valeMontanha() {
  const group = new Group();
  const random = mulberry32(46);
  const materials = mountainMaterials();
  const rockMaterials = [materials.midGrey, materials.darkGrey, materials.lightGrey];
  ROCKS.forEach(([width, x, z, height], i) => {
    const rockMaterial = rockMaterials[i % 3] ?? materials.midGrey;
    const rock = add(group, gIco(1, 1), rockMaterial, x, 0.22 * height, z);
    rock.scale.set(0.62 * width, 0.86 * height, 0.6 * width);
    rock.rotation.set(0.12 * (random() - 0.5), 6 * random(), 0.12 * (random() - 0.5));
    const ledge = add(
      group,
      gIco(1, 0),
      rockMaterials[(i + 1) % 3] ?? materials.darkGrey,
      x + random() - 0.5,
      0.2,
      z + 1.6,
    );
    ledge.scale.set(0.5 * width, 0.34 * height, 0.42 * width);
    ledge.rotation.y = 6 * random();
    if (height > 9) {
      const snowCap = add(group, gIco(1, 1), materials.snow, x, 0.95 * height, z);
      snowCap.scale.set(0.2 * width, 0.12 * height, 0.2 * width);
    } else {
      const moss = add(group, gIco(1, 1), materials.moss, x, 1.0 * height, z + 0.2);
      moss.scale.set(0.26 * width, 0.06 * height, 0.26 * width);
    }
  });
  // rocks around the entrance
  const topRock = add(group, gIco(1, 1), materials.darkGrey, 0, 4.9, -2.4);
  topRock.scale.set(4.6, 1.7, 2.6);
  for (const side of [-1, 1]) {
    const sideRock = add(group, gIco(1, 0), materials.lightGrey, 3.1 * side, 1.5, -0.9);
    sideRock.scale.set(1.6, 2.5, 1.5);
    sideRock.rotation.y = side;
  }
  add(group, gBox(3.2, 3.4, 0.2), materials.dark, 0, 1.7, -1.7, false);
  for (const x of [-1.75, 1.75]) add(group, gBox(0.34, 3.6, 0.34), materials.wood, x, 1.8, 0.1);
  add(group, gBox(4.3, 0.36, 0.4), materials.wood, 0, 3.7, 0.1);
  for (const side of [-1, 1]) {
    add(group, gBox(0.18, 0.9, 0.18), materials.wood, 1.45 * side, 3.25, 0.1).rotation.z =
      0.75 * side;
  }
  for (const [x, z, size] of [
    [-5.4, 1.9, 0.9],
    [5.2, 2, 0.8],
    [-8.8, 0.2, 1.1],
    [9, -0.6, 1],
  ] as const) {
    const bush = add(group, gIco(1, 1), materials.bush, x, 0.4 * size, z);
    bush.scale.set(size, 0.75 * size, size);
  }
  const lamp = addGroup(group, [1.75, 2.7, 0.38]);
  const glass = smooth(0xffe2a0, { emissive: 0xffb24a, emissiveIntensity: 1 });
  add(lamp, gCyl(0.15, 0.15, 0.05, 8), materials.dark, 0, 0.2, 0, false);
  add(lamp, gCyl(0.11, 0.13, 0.28, 8), glass, 0, 0, 0, false);
  const sign = addGroup(group, [-3, 0, 2.2], [0, 0.25, 0]);
  add(sign, gCyl(0.06, 0.08, 1.3, 7), materials.wood, 0, 0.65, 0);
  add(sign, gBox(1.1, 0.5, 0.08), materials.wood, 0, 1.25, 0.05);

  // the stones that close the tunnel until the builders remove them
  const closingStones = addGroup(group);
  for (const [x, y, z, size] of [
    [-1, 0.55, 0, 0.85],
    [0.1, 0.6, 0.15, 0.95],
    [1.1, 0.5, 0, 0.8],
    [-0.7, 1.45, -0.15, 0.75],
    [0.55, 1.5, -0.1, 0.8],
    [1.25, 1.2, -0.2, 0.5],
    [-0.15, 2.15, -0.25, 0.6],
    [-1.3, 1.3, -0.25, 0.45],
  ] as const) {
    const rock = add(
      closingStones,
      gIco(1, 0),
      rockMaterials[Math.floor(3 * random())] ?? materials.midGrey,
      x,
      y,
      z - 0.4,
    );
    rock.scale.set(size, 0.8 * size, 0.8 * size);
    rock.rotation.set(random(), 6 * random(), random());
  }
  return mergeModel({ group, closingStones });
}

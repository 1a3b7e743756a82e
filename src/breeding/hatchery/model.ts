import { Group, type Mesh, type MeshStandardMaterial } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { ball, gBox, gCyl, gIco } from '../../engine/core/shapes';
import { roundedBox } from '../../engine/models/animal-parts';
import { blRig } from '../../engine/models/merge';
import { sharedMaterials, smooth } from '../../engine/models/palette';
import type { Building } from '../../farm/buildings';

declare module '../../farm/buildings' {
  interface Building {
    /** models of the eggs, if this is a hatchery */
    eggMeshes?: Mesh[];
    /** material of the lamp, if this is a hatchery */
    lampMaterial?: MeshStandardMaterial;
  }
}

const materials = sharedMaterials({
  wood: [0xb07a48, { roughness: 0.9 }],
  darkWood: [0x7a5232, { roughness: 0.9 }],
  straw: [0xe0c066, { roughness: 0.95 }],
  eggshell: [0xfbf3df, { flatShading: false }],
});

/** Builds the hatchery: a nest behind glass on four legs, with a lamp under its lid. */
export const chocModel = () =>
  blRig('chocadeira', () => {
    const { wood, darkWood, straw, eggshell } = materials();
    const group = new Group();
    for (const x of [-0.5, 0.5]) {
      for (const z of [-0.4, 0.4]) add(group, gBox(0.1, 0.34, 0.1), darkWood, x, 0.17, z);
    }
    add(group, roundedBox(1.25, 0.34, 1, 0.05), wood, 0, 0.5);
    add(group, gBox(1.08, 0.05, 0.84), straw, 0, 0.69, 0, false);
    const eggMeshes = Array.from({ length: 6 }, (_, i) => {
      const x = 0.34 * ((i % 3) - 1);
      const z = i < 3 ? -0.17 : 0.17;
      const eggMesh = add(group, gIco(0.1, 2), eggshell, x, 0.78, z, false);
      eggMesh.scale.y = 1.3;
      eggMesh.visible = false;
      return eggMesh;
    });
    const glass = smooth(0xcfe8f0, { transparent: true, opacity: 0.32, roughness: 0.1 });
    for (const side of [-1, 1]) {
      add(group, gBox(1.12, 0.3, 0.02), glass, 0, 0.82, 0.44 * side, false);
      add(group, gBox(0.02, 0.3, 0.88), glass, 0.56 * side, 0.82, 0, false);
    }
    for (const x of [-0.57, 0.57]) {
      for (const z of [-0.45, 0.45]) add(group, gBox(0.05, 0.34, 0.05), darkWood, x, 0.82, z);
    }
    // the front of the lid is glass, so that the eggs are visible from above
    add(group, gBox(1.3, 0.06, 0.42), darkWood, 0, 1, -0.32);
    add(group, gBox(1.3, 0.06, 0.07), darkWood, 0, 1, 0.495);
    for (const x of [-0.615, 0.615]) add(group, gBox(0.07, 0.06, 0.6), darkWood, x, 1, 0.17);
    add(group, gBox(1.16, 0.015, 0.58), glass, 0, 1, 0.17, false);
    add(group, gCyl(0.015, 0.015, 0.08, 8), darkWood, 0, 0.95, -0.25, false);
    const lampMaterial = smooth(0xffd98a, { emissive: 0xffa82a, emissiveIntensity: 0.3 });
    add(addGroup(group), ball(0.08, 12, 8), lampMaterial, 0, 0.9, -0.25, false);
    return { group, eggMeshes, lampMaterial };
  });

/** Size of other birds' eggs, compared with a hen's. */
const EGG_SIZES: Record<string, number> = { ovo_codorna: 0.6, ovo_peru: 1.2 };

/** Updates a hatchery's model to show the eggs that are in it. */
export function chocVisual({ eggMeshes = [], lampMaterial, choc = [] }: Building): void {
  eggMeshes.forEach((egg, i) => {
    const slot = choc[i];
    const size = EGG_SIZES[slot?.item ?? ''] ?? 1;
    egg.visible = !!slot;
    egg.scale.set(size, 1.3 * size, size);
  });
  if (lampMaterial) lampMaterial.emissiveIntensity = choc.length ? 1.6 : 0.3;
}

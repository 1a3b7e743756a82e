import type { Group } from 'three';
import { add } from '../../engine/core/meshes';
import { gBox, gCyl, gIco } from '../../engine/core/shapes';
import { roundedBox } from '../../engine/models/animal-parts';
import { sharedMaterials } from '../../engine/models/palette';

const materials = sharedMaterials({
  wood: [0x7a5232],
  lightStone: [0x9c968a, { roughness: 0.95 }],
  darkStone: [0x8a847a, { roughness: 0.95 }],
});

/** Adds a perch for the turkeys. */
export function addPerch(group: Group, x: number, z: number): void {
  const { wood } = materials();
  for (const legOffset of [-0.6, 0.6]) add(group, gBox(0.1, 0.6, 0.1), wood, x + legOffset, 0.3, z);
  add(group, gCyl(0.045, 0.045, 1.4, 8), wood, x, 0.6, z).rotation.z = Math.PI / 2;
}

/** Adds stones for the goats to climb. */
export function addClimbingStones(group: Group, x: number, z: number): void {
  const { lightStone, darkStone } = materials();
  add(group, roundedBox(1.5, 0.4, 1.1, 0.09), lightStone, x, 0.2, z);
  const topStone = add(
    group,
    roundedBox(0.9, 0.34, 0.8, 0.08),
    darkStone,
    x - 0.12,
    0.55,
    z - 0.05,
  );
  topStone.rotation.y = 0.18;
  add(group, gIco(0.26, 0), darkStone, x - 1.05, 0.12, z + 0.3).scale.y = 0.75;
}

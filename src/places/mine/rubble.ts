/*
 * Decorates the walls of a mine level. It walks round the edge of each room of kind 'h' in random
 * steps and, at spots clear of veins and passages, puts a small group that one of three helpers
 * fills. Mushrooms also add an entry to the caller's list of lights. The level's veins must
 * already be in `ores`, or rubble may land on them.
 */
import { type Group, type MeshStandardMaterial, Vector3 } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco } from '../../engine/core/shapes';
import { sharedMaterials } from '../../engine/models/palette';
import { containsPoint } from '../../engine/world/land';
import { type AreaDef, areaToWorld } from '../inner/areas';
import type { LightSource } from './light-effects';
import { ores, perim } from './veins';

const rubbleMaterials = sharedMaterials({
  stem: [0xd9cdb8],
  teal: [0x3fd0b0, { emissive: 0x2fb89a, emissiveIntensity: 0.55 }],
  violet: [0xb07af0, { emissive: 0x8a5ad8, emissiveIntensity: 0.55 }],
});

/** Minimum distance between rubble and veins, in metres. */
const MIN_VEIN_DISTANCE = 1.5;
/** Minimum distance between rubble and passages, in metres. */
const MIN_PASSAGE_DISTANCE = 1.1;

/** Puts stalagmites, broken rock and glowing mushrooms along the walls. Adds the mushrooms to `lightSources`. */
export function furnishWalls(
  group: Group,
  def: AreaDef,
  areaIndex: number,
  random: () => number,
  lightSources: LightSource[],
) {
  const veins = ores.filter((vein) => vein.areaIndex === areaIndex);
  const rockMaterials = (def.walls ?? [0x5f5a52]).map((c) => stdMat(c, { roughness: 0.95 }));
  for (const hall of def.rooms.filter(({ kind }) => kind === 'h')) {
    const perimeter = 2 * (hall.x1 - hall.x0 + hall.z1 - hall.z0);
    // With draws from 0 to 1, steps are 1.9 to 3.6 metres. `perimeter` ignores the inset of 0.12,
    // so `distance` can run up to 0.96 past the inset edge; `perim` wraps it, still short of the
    // first spot at 1.2.
    for (let distance = 1.2; distance < perimeter; distance += 1.9 + 1.7 * random()) {
      const { x, z } = perim(hall, 0.12, distance);
      // Veins are stored in world coordinates and rooms in those of the level, so the vein test
      // needs `pos` and the passage test `x` and `z`.
      const pos = areaToWorld(areaIndex, x, z);
      if (veins.some((vein) => Math.hypot(vein.x - pos.x, vein.z - pos.z) < MIN_VEIN_DISTANCE))
        continue;
      if (
        def.rooms.some(
          (other) => other !== hall && containsPoint(other, { x, z }, MIN_PASSAGE_DISTANCE),
        )
      )
        continue;
      const heap = addGroup(group, [x, 0, z], [0, 6 * random(), 0]);
      const material = pick(rockMaterials, random);
      const choice = random();
      if (choice < 0.4) addStalagmites(heap, material, random);
      else if (choice < 0.75) addStones(heap, material, random);
      else {
        const isViolet = random() < 0.4;
        addMushrooms(heap, isViolet ? rubbleMaterials().violet : rubbleMaterials().teal, random);
        // Repeats the emissive colour of the chosen cap material, so both must change together.
        const colour = isViolet ? 0x8a5ad8 : 0x2fb89a;
        lightSources.push({
          position: new Vector3(x, 0.3, z),
          colour,
          lightPoolRadius: 1.5,
        });
      }
    }
  }
}

function addStalagmites(heap: Group, material: MeshStandardMaterial, random: () => number) {
  for (const [x, z, width] of [
    [0, 0, 0.26],
    [0.3, 0.12, 0.17],
    [-0.2, 0.24, 0.14],
  ] as const) {
    // A width of 0.26 gives a height of 1.04 to 1.69 metres. Lowering the centre by 0.03 sinks the
    // base into the floor.
    const height = width * (4 + 2.5 * random());
    add(heap, gCone(1, 1, 6), material, x, height / 2 - 0.03, z, false).scale.set(
      width,
      height,
      width,
    );
  }
}

function addStones(heap: Group, material: MeshStandardMaterial, random: () => number) {
  for (let i = 0; i < 5; i++) {
    const size = 0.1 + 0.16 * random();
    const x = 0.9 * (random() - 0.5);
    const stone = add(heap, gIco(1, 0), material, x, 0.5 * size, 0.7 * (random() - 0.5), false);
    stone.scale.set(size, 0.75 * size, size);
    stone.rotation.y = 6 * random();
  }
}

function addMushrooms(heap: Group, capMaterial: MeshStandardMaterial, random: () => number) {
  for (let i = 0; i < 4; i++) {
    const size = 0.6 + 0.7 * random();
    const x = 0.2 * (i - 1.5);
    const z = 0.3 * (random() - 0.5);
    // The stem ends at 0.28 * size and the cap's centre is at 0.29 * size, so they stay joined at
    // any size.
    add(heap, gCyl(0.03, 0.045, 1, 6), rubbleMaterials().stem, x, 0.14 * size, z, false).scale.y =
      0.28 * size;
    add(heap, gIco(0.12, 1), capMaterial, x, 0.29 * size, z, false).scale.set(
      size,
      0.55 * size,
      size,
    );
  }
}

import { type Group, type MeshStandardMaterial, Vector3 } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco } from '../../engine/core/shapes';
import { palette } from '../../engine/models/palette';
import { type AreaDef, inRect, toInnerWorld } from '../inner/areas';
import type { LightSource } from './shine';
import { ores, perim } from './veins';

const materials = palette({
  stalk: [0xd9cdb8],
  teal: [0x3fd0b0, { emissive: 0x2fb89a, emissiveIntensity: 0.55 }],
  violet: [0xb07af0, { emissive: 0x8a5ad8, emissiveIntensity: 0.55 }],
});

/** Minimum distance between rubble and veins, in metres. */
const VEIN_DISTANCE = 1.5;
/** Minimum distance between rubble and passages, in metres. */
const PASSAGE_DISTANCE = 1.1;

/** Puts stalagmites, broken rock and glowing mushrooms along the walls. Adds the mushrooms' light to `shines`. */
export function addRubble(
  group: Group,
  def: AreaDef,
  a: number,
  r: () => number,
  shines: LightSource[],
) {
  const veins = ores.filter((o) => o.a === a);
  const tones = (def.walls ?? [0x5f5a52]).map((c) => stdMat(c, { roughness: 0.95 }));
  for (const hall of def.rooms.filter(({ t }) => t === 'h')) {
    const perimeter = 2 * (hall.x1 - hall.x0 + hall.z1 - hall.z0);
    for (let distance = 1.2; distance < perimeter; distance += 1.9 + 1.7 * r()) {
      const { x, z } = perim(hall, 0.12, distance);
      const at = toInnerWorld(a, x, z);
      if (veins.some((o) => Math.hypot(o.x - at.x, o.z - at.z) < VEIN_DISTANCE)) continue;
      if (def.rooms.some((other) => other !== hall && inRect(x, z, other, PASSAGE_DISTANCE)))
        continue;
      const heap = addGroup(group, [x, 0, z], [0, 6 * r(), 0]);
      const tone = pick(tones, r);
      const kind = r();
      if (kind < 0.4) addStalagmites(heap, tone, r);
      else if (kind < 0.75) addStones(heap, tone, r);
      else {
        const violet = r() < 0.4;
        addMushrooms(heap, violet ? materials().violet : materials().teal, r);
        const color = violet ? 0x8a5ad8 : 0x2fb89a;
        shines.push({ at: new Vector3(x, 0.3, z), color, size: 1.5 });
      }
    }
  }
}

function addStalagmites(heap: Group, tone: MeshStandardMaterial, r: () => number) {
  for (const [x, z, width] of [
    [0, 0, 0.26],
    [0.3, 0.12, 0.17],
    [-0.2, 0.24, 0.14],
  ] as const) {
    const height = width * (4 + 2.5 * r());
    add(heap, gCone(1, 1, 6), tone, x, height / 2 - 0.03, z, false).scale.set(width, height, width);
  }
}

function addStones(heap: Group, tone: MeshStandardMaterial, r: () => number) {
  for (let k = 0; k < 5; k++) {
    const s = 0.1 + 0.16 * r();
    const x = 0.9 * (r() - 0.5);
    const stone = add(heap, gIco(1, 0), tone, x, 0.5 * s, 0.7 * (r() - 0.5), false);
    stone.scale.set(s, 0.75 * s, s);
    stone.rotation.y = 6 * r();
  }
}

function addMushrooms(heap: Group, cap: MeshStandardMaterial, r: () => number) {
  for (let k = 0; k < 4; k++) {
    const s = 0.6 + 0.7 * r();
    const x = 0.2 * (k - 1.5);
    const z = 0.3 * (r() - 0.5);
    add(heap, gCyl(0.03, 0.045, 1, 6), materials().stalk, x, 0.14 * s, z, false).scale.y = 0.28 * s;
    add(heap, gIco(0.12, 1), cap, x, 0.29 * s, z, false).scale.set(s, 0.55 * s, s);
  }
}

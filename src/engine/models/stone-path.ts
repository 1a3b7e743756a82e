import { Group, type Material } from 'three';
import { add, stdMat } from '../core/meshes';
import { mulberry32 } from '../core/random';
import { gBox } from '../core/shapes';

let stones: Material[] | undefined;

/** Four slabs that cover a square of the crop grid, laid a little crooked as the seed has it. */
export function buildPathTile(seed: number): Group {
  stones ??= [0xa9a397, 0x958f84, 0xb8b2a5].map((c) => stdMat(c, { roughness: 0.95 }));
  const tile = new Group();
  const next = mulberry32(seed + 7);
  for (let k = 0; k < 4; k++) {
    const x = (k % 2 ? 0.38 : -0.38) + (next() - 0.5) * 0.06;
    const z = (k < 2 ? -0.38 : 0.38) + (next() - 0.5) * 0.06;
    const stone = stones[(seed + k) % 3] as Material;
    const slab = add(tile, gBox(0.7, 0.08, 0.7), stone, x, 0.05, z, false);
    slab.rotation.y = (next() - 0.5) * 0.2;
    slab.receiveShadow = true;
  }
  return tile;
}

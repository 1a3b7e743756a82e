import { Group, Mesh } from 'three';
import { stdMat } from '../core/meshes';
import { once } from '../core/once';
import { mulberry32 } from '../core/random';
import { latheGeometry, sharedGeometry } from '../core/shapes';
import { blRig } from './merge';

const stoneMaterials = once(() =>
  [0xa9a397, 0x958f84, 0xb8b2a5].map((c) => stdMat(c, { roughness: 0.95 })),
);

/** Returns a square slab, 0.7 m wide, with worn upper edges. */
const slabGeometry = () =>
  sharedGeometry('slab', () => {
    const halfDiagonal = 0.35 * Math.SQRT2;
    const outline = [
      [halfDiagonal, -0.04],
      [halfDiagonal, 0.015],
      [halfDiagonal - 0.045, 0.04],
      [0, 0.04],
    ] as const;
    return latheGeometry(outline, 4).rotateY(Math.PI / 4);
  });

const createSlab = (stone: number) =>
  blRig(`laje ${stone}`, () => {
    const mesh = new Mesh(slabGeometry(), stoneMaterials()[stone]);
    mesh.receiveShadow = true;
    return mesh;
  });

/** Builds four slabs that cover a square of the crop grid; the seed decides how crooked they lie. */
export function buildPathTile(seed: number): Group {
  const tile = new Group();
  const random = mulberry32(seed + 7);
  for (let i = 0; i < 4; i++) {
    const x = (i % 2 ? 0.38 : -0.38) + (random() - 0.5) * 0.06;
    const z = (i < 2 ? -0.38 : 0.38) + (random() - 0.5) * 0.06;
    const stone = createSlab((seed + i) % 3);
    // neighbouring slabs have different heights, so that they don't flicker where their corners overlap
    stone.position.set(x, 0.05 + 0.004 * (i % 2), z);
    stone.rotation.y = (random() - 0.5) * 0.2;
    tile.add(stone);
  }
  return tile;
}

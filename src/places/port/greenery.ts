import { Color, type Mesh } from 'three';
import { mulberry32 } from '../../engine/core/random';
import { gCyl, gIco } from '../../engine/core/shapes';
import { ilhaMat, ilhaMesh, ilhaPut, type ScenePiece } from '../scenery/pieces';
import { ilhaPalm, ilhaPine, ilhaTree } from '../scenery/plants';

/** Palms in pots around the compass rose: x, z, height and direction in which they lean. */
export const PALMS = [
  [-5.6, -5.9, 4.6, -0.9],
  [5.6, -5.9, 4.2, 0.8],
  [-5.6, -11.6, 4.3, -2],
  [5.6, -11.6, 4.8, 2.2],
  [-5, -20.8, 4.5, -1.6],
  [5, -20.8, 4.3, 1.4],
] as const;

const SUNNY_GREEN = new Color(0xb4d65a);
const mixedColour = new Color();

/** Builds the trees behind and beside the village, and the palms. A fixed seed makes them the same for everybody. */
export function buildGreenery(): Mesh[] {
  const random = mulberry32(2024);
  const treePieces: ScenePiece[] = [];
  const addTree = (x: number, z: number, size: number) => {
    const trunkIndex = treePieces.length;
    const buildTree = random() < 0.3 ? ilhaPine : ilhaTree;
    buildTree(treePieces, x, z, size, random);
    // makes the leaves lighter than in a forest
    const yellowShare = 0.12 + 0.2 * random();
    for (const piece of treePieces.slice(trunkIndex + 1)) {
      piece.colour = mixedColour.setHex(piece.colour).lerp(SUNNY_GREEN, yellowShare).getHex();
    }
  };
  for (let i = 0; i < 40; i++) {
    addTree(-30 + 1.55 * i + 0.6 * random(), -34 - 4 * random(), 1.1 + 0.8 * random());
  }
  for (let i = 0; i < 12; i++) {
    for (const side of [-1, 1]) {
      addTree(side * (29 + 3 * random()), -30 + 3.4 * i + 1.2 * random(), 1 + 0.7 * random());
    }
  }

  const pots: ScenePiece[] = [];
  const fronds: ScenePiece[] = [];
  for (const [x, z, height, leanDirection] of PALMS) {
    ilhaPut(pots, gCyl(0.74, 0.66, 0.44, 16), 0xb9ad96, ilhaMat(x, 0.22, z));
    ilhaPut(pots, gCyl(0.82, 0.82, 0.1, 16), 0xd6cbb2, ilhaMat(x, 0.44, z));
    ilhaPut(pots, gCyl(0.68, 0.68, 0.04, 16), 0x6b4a30, ilhaMat(x, 0.48, z));
    for (let i = 0; i < 9; i++) {
      const angle = 0.7 * i;
      const distance = 0.52;
      const transform = ilhaMat(
        x + distance * Math.cos(angle),
        0.55,
        z + distance * Math.sin(angle),
      );
      const colour = i % 3 ? 0x5c9a3a : ([0xf06a8a, 0xf5d04a, 0xffffff][i / 3] ?? 0xffffff);
      ilhaPut(pots, gIco(i % 3 ? 0.16 : 0.13, 1), colour, transform);
    }
    ilhaPalm(pots, fronds, x, z, height, 0.09, leanDirection, random);
  }
  const meshes = [ilhaMesh(treePieces), ilhaMesh(pots), ilhaMesh(fronds, 'leaf')];
  for (const mesh of meshes) mesh.castShadow = mesh.receiveShadow = true;
  return meshes;
}

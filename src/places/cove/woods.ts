import { MeshBasicMaterial } from 'three';
import { gCone, gIco } from '../../engine/core/shapes';
import { ilhaMesh, ilhaTint, type ScenePiece } from '../scenery/pieces';
import { addBush, ilhaPine, ilhaRock, ilhaTree } from '../scenery/plants';
import type { Site } from '../scenery/site';

/** Adds a tree of a random size within `sizeRange`. `pineShare` is the probability that it is a pine. */
function addTree(
  { pieces, random, randomBetween }: Site,
  x: number,
  z: number,
  sizeRange: readonly [number, number],
  pineShare: number,
  isDetailed = false,
) {
  const treeSize = randomBetween(...sizeRange);
  if (random() < pineShare) ilhaPine(pieces, x, z, treeSize, random);
  else ilhaTree(pieces, x, z, treeSize, random, isDetailed);
}

/** Plants the woods around the cove. */
export function plantWoods(site: Site): void {
  const { pieces, random, randomBetween, addCollider } = site;
  // Trees behind the door, with a gap for the trail. The camera stands among them, and they would block its view: so
  // only their shadows are drawn.
  const hiddenTrees: ScenePiece[] = [];
  const siteForHiddenTrees = { ...site, pieces: hiddenTrees };
  for (const [z, halfGap] of [
    [9.4, 4.6],
    [13.4, 5.1],
  ] as const) {
    for (let x = -22; x <= 22; x += 2.3) {
      const treeX = x + randomBetween(-0.6, 0.6);
      if (Math.abs(treeX) > halfGap)
        addTree(siteForHiddenTrees, treeX, z + randomBetween(0, 2.5), [1.05, 1.65], 0.3);
    }
  }
  const shadowMesh = ilhaMesh(hiddenTrees);
  shadowMesh.name = '';
  shadowMesh.material = new MeshBasicMaterial({ colorWrite: false, depthWrite: false });
  shadowMesh.castShadow = true;
  site.addObjects(shadowMesh);
  for (const side of [-1, 1]) {
    for (let z = -6; z <= 10; z += 2.4) {
      addTree(site, side * randomBetween(14.5, 20.5), z, [1, 1.6], 0.35, true);
    }
    for (let z = -12; z >= -52; z -= 2.8) {
      addTree(site, side * randomBetween(19, 25), z, [1.1, 1.8], 0.4);
    }
    for (let z = -14; z >= -50; z -= 3.2) {
      ilhaRock(
        pieces,
        side * randomBetween(15.8, 17.3),
        z,
        randomBetween(1.4, 2.8),
        random,
        random() < 0.6,
      );
    }
    for (const [x, z, rockSize] of [
      [12.8, -9.4, 1.6],
      [14.2, -11.2, 2.1],
      [12.4, -5.8, 1.1],
      [randomBetween(5.5, 7.5), -47, randomBetween(2.4, 3.4)],
      [9, -49, 2.8],
    ] as const) {
      ilhaRock(pieces, side * x, z, rockSize, random, true);
    }
    addCollider(12.6 * side, -9, 1.6);
    addCollider(12.2 * side, -5.8, 1.1);
  }
  // the far shore, with a gap where the bay meets the sea
  for (let x = -40; x <= 40; x += 2.6) {
    if (x < -5 || x > 7) addTree(site, x, randomBetween(-61, -55), [1.2, 1.9], 0.4);
  }
  for (const [x, z, rockSize] of [
    [-9.5, 2, 0.7],
    [9.8, 4.4, 0.6],
    [-6.6, 6.2, 0.5],
    [8.4, -3.4, 0.55],
  ] as const) {
    ilhaRock(pieces, x, z, rockSize, random, true);
    addCollider(x, z, rockSize + 0.2);
  }
  plantUndergrowth(site);
  plantClumps(site);
}

const FLOWER_COLOURS = [0xff9bd4, 0xffffff, 0xffe27a, 0x9bc8ff];

/** Positions of ferns with flowers, as [x, z]: around the rocks and the log, and where the grass meets the sand. */
const FERN_POSITIONS = [
  [-9.2, 3.2],
  [-10.2, -2.2],
  [-6.2, 5.2],
  [9.4, 3.2],
  [8.2, -2.6],
  [5.2, -3.4],
  [-4.4, -3.6],
  [-3.6, 2.2],
  [3.9, 1.5],
  [10.4, 0.4],
] as const;

function plantClumps({ addPiece, random, randomBetween }: Site) {
  FERN_POSITIONS.forEach(([x, z], clump) => {
    for (let leaf = 0; leaf < 9; leaf++) {
      const angle = 0.7 * leaf;
      const length = randomBetween(0.5, 0.8);
      const position = [x + 0.28 * Math.sin(angle), 0.24, z + 0.28 * Math.cos(angle)] as const;
      addPiece(
        gCone(0.1, 1, 4),
        ilhaTint(0x4f9a3f, random),
        ...position,
        1,
        length,
        0.3,
        0.95,
        angle,
      );
    }
    for (let flower = 0; flower < 8; flower++) {
      const flowerX = x + randomBetween(-0.9, 0.9);
      const flowerZ = z + randomBetween(-0.7, 0.7);
      const height = randomBetween(0.25, 0.5);
      addPiece(gCone(0.03, 1, 3), 0x4f9a3f, flowerX, height / 2, flowerZ, 1, height, 1);
      addPiece(
        gIco(0.1, 0),
        FLOWER_COLOURS[clump % 4] as number,
        flowerX,
        height,
        flowerZ,
        1,
        0.7,
        1,
        0,
        flower,
      );
    }
  });
}

function plantUndergrowth({ pieces, addPiece, random, randomBetween }: Site) {
  for (let i = 0; i < 70; i++) {
    const x = randomBetween(-11, 11);
    const z = randomBetween(-4, 7);
    if (Math.abs(x) < 1.8 && z > 3) continue;
    const height = randomBetween(0.25, 0.45);
    const blade = gCone(0.06, 1, 4);
    for (const [dx, angle] of [
      [0, 0.1],
      [0.1, 0.35],
      [-0.09, -0.3],
    ] as const) {
      addPiece(
        blade,
        ilhaTint(0x3f8a3a, random),
        x + dx,
        height / 2,
        z,
        1,
        height,
        1,
        0,
        0,
        -angle,
      );
    }
    if (random() < 0.4)
      addPiece(gIco(0.08, 0), FLOWER_COLOURS[i % 4] as number, x, height + 0.04, z);
  }
  for (let i = 0; i < 9; i++) {
    const x = (i % 2 ? 1 : -1) * randomBetween(3.2, 4.8);
    const z = randomBetween(7, 9);
    addBush(pieces, x, z, randomBetween(0.45, 0.75), random);
  }
}

import { BufferGeometry, Float32BufferAttribute, Group, type Material } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { gBox, gCyl, gIco, sharedGeometry } from '../../engine/core/shapes';
import { houseGlow } from '../../engine/models/glow';
import { mergeModel } from '../../engine/models/merge';
import { darker, lighter, mats } from '../../engine/models/palette';
import { layTiles, roofTileMaterials, TILE_TINTS, tintIndex } from '../../engine/models/roofs';
import {
  addWallLantern,
  addWindowWithShutters,
  workerHouseMaterials,
} from '../../engine/models/worker-house-parts';
import { foliageGeometry } from '../../engine/world/wild-shapes';
import { mixColours } from '../../places/scenery/site';

/** Width of the cottage from wall to wall, in metres. */
const COTTAGE_WIDTH = 4.6;
/** Height of the cottage's walls, in metres. */
const WALL_HEIGHT = 2.6;
/** Depth of the cottage from wall to wall, in metres. */
const COTTAGE_DEPTH = 4;
const FRONT_Z = COTTAGE_DEPTH / 2;

/**
 * Points along the curved lower edge of a roof tile. The first number is the distance from the tile's middle, in tile
 * widths. The second is the height above the row's lower edge, in row heights.
 */
const TILE_EDGE = [
  [-0.5, 0.38],
  [-0.29, 0.03],
  [0.29, 0.03],
  [0.5, 0.38],
] as const;

/**
 * Geometry of a roof with rows of round tiles. Its four sides curve outwards at the eaves. It is about one metre wide,
 * deep and high, so that each mesh can scale it to its house. Vertex colours make each tile darker at its top, as if
 * the row above threw a shadow on it.
 */
const hipRoofGeometry = () =>
  sharedGeometry('hip-roof', () => {
    const rowCount = 11;
    const halfWidthAt = (heightShare: number) =>
      0.5 * (1 - heightShare) ** 1.25 + 0.035 * (1 - heightShare);
    const positions: number[] = [];
    const colours: number[] = [];
    const cornerAt = (row: number, x: number, rowShare: number) => {
      const heightShare = Math.min(1, (row + rowShare) / rowCount);
      const halfWidth = halfWidthAt(heightShare) + 0.013 * Math.max(0, 1 - rowShare);
      return [x * halfWidth, heightShare, halfWidth, rowShare < 0.5 ? 1 : 0.62] as const;
    };
    for (let row = 0; row < rowCount; row++) {
      const tilesInRow = Math.max(1, Math.round(24 * halfWidthAt(row / rowCount)));
      const rowOffset = row % 2 ? 0.5 : 0;
      for (let column = 0; column < tilesInRow + 2 * rowOffset; column++) {
        const cornerX = (offset: number) =>
          Math.min(1, Math.max(-1, (2 * (column - rowOffset + 0.5 + offset)) / tilesInRow - 1));
        const tileCorners = [
          ...TILE_EDGE.map(([offset, rowShare]) => cornerAt(row, cornerX(offset), rowShare)),
          cornerAt(row, cornerX(0.5), 1.3),
          cornerAt(row, cornerX(-0.5), 1.3),
        ];
        for (let roofSide = 0; roofSide < 4; roofSide++) {
          const cos = Math.round(Math.cos((roofSide * Math.PI) / 2));
          const sin = Math.round(Math.sin((roofSide * Math.PI) / 2));
          const tint = TILE_TINTS[tintIndex(row, column + 3 * roofSide)] ?? 1;
          for (let cornerIndex = 2; cornerIndex < tileCorners.length; cornerIndex++) {
            for (const i of [0, cornerIndex - 1, cornerIndex]) {
              const [cornerPosX, y, cornerPosZ, brightness] = tileCorners[
                i
              ] as (typeof tileCorners)[0];
              positions.push(
                cornerPosX * cos + cornerPosZ * sin,
                y,
                cornerPosZ * cos - cornerPosX * sin,
              );
              colours.push(tint * brightness, tint * brightness, tint * brightness);
            }
          }
        }
      }
    }
    const roof = new BufferGeometry();
    roof.setAttribute('position', new Float32BufferAttribute(positions, 3));
    roof.setAttribute('color', new Float32BufferAttribute(colours, 3));
    roof.computeVertexNormals();
    return roof;
  });

/**
 * Lays tiles on both slopes of a small roof whose ridge runs along z.
 * - `y`, `z`, `distanceFromRidge`: position of each slope's middle
 * - `slope`: angle of the slopes, in radians
 * - `length`: length of the slopes along the ridge
 * - `width`: width of each slope, from the ridge to the eaves
 */
export function tileSmallRoof(
  parent: Group,
  [y, z, distanceFromRidge]: readonly [y: number, z: number, distanceFromRidge: number],
  slope: number,
  [length, width]: readonly [number, number],
  tileMaterials: readonly Material[],
): void {
  for (const side of [-1, 1]) {
    const slopeGroup = addGroup(parent, [0, 0, z], [0, (side * Math.PI) / 2, 0]);
    layTiles(
      addGroup(slopeGroup, [0, y, distanceFromRidge], [slope, 0, 0]),
      length,
      width,
      tileMaterials,
    );
  }
}

/** Returns a weathered version of a roof's colour. */
export const weatheredColour = (colour: number) => mixColours(colour, 0x9c7a62, 0.3).getHex();

/** Top of the chimney, where the smoke comes out. */
export const CHIMNEY_TOP = [1.3, WALL_HEIGHT + 2.5, -0.7] as const;

const PETAL_COLOURS = [0xf06a8a, 0xf5d04a, 0xffffff, 0xb07ae0, 0xf08a3a];

/** Builds a cottage that faces +z, with a garden: timber and plaster under a roof of the given colour. */
export function buildCottage(roofColour: number, plasterColour: number, houseIndex: number): Group {
  const group = new Group();
  const weatheredRoofColour = weatheredColour(roofColour);
  const materials = {
    ...workerHouseMaterials(1),
    roof: stdMat(weatheredRoofColour),
    paintedWood: stdMat(darker(weatheredRoofColour, 0.86)),
    ridge: stdMat(darker(weatheredRoofColour, 0.7)),
    tiles: roofTileMaterials(weatheredRoofColour),
  };
  const wallMaterial = stdMat(plasterColour, { emissive: plasterColour, emissiveIntensity: 0.16 });
  const { leaf: leafMaterial, plank: plankMaterial, darkWood } = mats();

  add(
    group,
    gBox(COTTAGE_WIDTH, WALL_HEIGHT, COTTAGE_DEPTH),
    wallMaterial,
    0,
    WALL_HEIGHT / 2,
    0,
  ).receiveShadow = true;
  add(
    group,
    gBox(COTTAGE_WIDTH + 0.2, 0.42, COTTAGE_DEPTH + 0.2),
    materials.stone,
    0,
    0.21,
    0,
  ).receiveShadow = true;
  for (let i = 0; i < 9; i++) {
    const x = -2.1 + 0.525 * i;
    if (Math.abs(x) > 0.6)
      add(
        group,
        gBox(0.42, 0.2, 0.06),
        i % 2 ? materials.darkStone : materials.stone,
        x,
        0.14 + 0.14 * (i % 2),
        FRONT_Z + 0.12,
        false,
      );
  }
  for (const x of [-COTTAGE_WIDTH / 2, COTTAGE_WIDTH / 2]) {
    for (const z of [-FRONT_Z, FRONT_Z])
      add(group, gBox(0.2, WALL_HEIGHT, 0.2), materials.beam, x, WALL_HEIGHT / 2, z);
    add(group, gBox(0.07, 0.14, COTTAGE_DEPTH), materials.beam, x, WALL_HEIGHT / 2 + 0.1, 0);
    for (const side of [-1, 1]) {
      add(group, gBox(0.06, 1.5, 0.12), materials.beam, x, 1.9, 0.9 * side, false).rotation.x =
        0.7 * side;
    }
  }
  for (const z of [-FRONT_Z, FRONT_Z]) {
    add(group, gBox(COTTAGE_WIDTH, 0.16, 0.08), materials.beam, 0, WALL_HEIGHT - 0.12, z);
    for (const side of [-1, 1]) {
      add(
        group,
        gBox(0.12, WALL_HEIGHT, 0.07),
        materials.beam,
        0.78 * side,
        WALL_HEIGHT / 2,
        z,
        false,
      );
    }
  }

  // the roof with its dormer window
  const roof = add(
    group,
    hipRoofGeometry(),
    stdMat(weatheredRoofColour, { vertexColors: true }),
    0,
    WALL_HEIGHT - 0.16,
    0,
  );
  roof.scale.set(COTTAGE_WIDTH + 1, 2.5, COTTAGE_DEPTH + 1.05);
  const eaves = add(
    group,
    gBox(COTTAGE_WIDTH + 0.85, 0.1, COTTAGE_DEPTH + 0.9),
    materials.ridge,
    0,
    WALL_HEIGHT - 0.16,
    0,
  );
  eaves.receiveShadow = true;
  add(group, gIco(0.16, 1), materials.ridge, 0, WALL_HEIGHT + 2.34, 0, false);
  const dormer = addGroup(group, [0, WALL_HEIGHT + 0.62, 1.32]);
  add(dormer, gBox(1, 0.86, 1.1), wallMaterial, 0, 0, 0);
  add(dormer, gBox(0.6, 0.6, 1.08), wallMaterial, 0, 0.34, 0).rotation.z = Math.PI / 4;
  add(dormer, gBox(0.62, 0.5, 0.1), materials.beam, 0, 0.02, 0.54, false);
  add(dormer, gBox(0.48, 0.36, 0.13), houseGlow, 0, 0.02, 0.54, false);
  add(dormer, gBox(0.04, 0.36, 0.15), materials.beam, 0, 0.02, 0.54, false);
  for (const side of [-1, 1]) {
    add(dormer, gBox(0.86, 0.09, 1.45), materials.roof, 0.33 * side, 0.6, 0.08).rotation.z =
      -0.72 * side;
  }
  tileSmallRoof(dormer, [0.64, 0.08, 0.36], 0.72, [1.5, 0.9], materials.tiles);

  // the chimney
  add(group, gBox(0.62, 2.3, 0.62), materials.stone, 1.3, WALL_HEIGHT + 1, -0.7);
  add(group, gBox(0.78, 0.16, 0.78), materials.darkStone, 1.3, WALL_HEIGHT + 2.15, -0.7);
  for (const dx of [-0.14, 0.14])
    add(group, gCyl(0.1, 0.12, 0.26, 8), materials.roof, 1.3 + dx, WALL_HEIGHT + 2.34, -0.7);

  // the door under its own small roof
  add(group, gBox(1.14, 2.06, 0.1), materials.beam, 0, 1.1, FRONT_Z + 0.03);
  add(group, gBox(0.92, 1.9, 0.14), materials.paintedWood, 0, 1.05, FRONT_Z + 0.04, false);
  for (const x of [-0.23, 0, 0.23])
    add(group, gBox(0.02, 1.86, 0.155), materials.ridge, x, 1.05, FRONT_Z + 0.04, false);
  add(group, gBox(0.34, 0.34, 0.17), houseGlow, 0, 1.62, FRONT_Z + 0.04, false);
  add(group, gIco(0.055, 1), materials.light, 0.34, 1.02, FRONT_Z + 0.14, false);
  add(group, gBox(1.7, 0.14, 0.8), materials.stone, 0, 0.07, FRONT_Z + 0.5).receiveShadow = true;
  for (const side of [-1, 1]) {
    add(group, gBox(0.11, 2.2, 0.11), materials.beam, 0.8 * side, 1.15, FRONT_Z + 0.8);
    add(group, gBox(1.2, 0.08, 1.2), materials.roof, 0.46 * side, 2.42, FRONT_Z + 0.45).rotation.z =
      -0.5 * side;
  }
  tileSmallRoof(group, [2.46, FRONT_Z + 0.45, 0.48], 0.5, [1.24, 1.2], materials.tiles);
  add(group, gBox(0.14, 0.1, 1.28), materials.ridge, 0, 2.75, FRONT_Z + 0.45, false);

  for (const side of [-1, 1]) {
    const x = 1.55 * side;
    addWindowWithShutters(group, materials, x, 1.5, FRONT_Z + 0.02, true);
    add(group, gBox(0.5, 0.4, 0.115), houseGlow, x, 1.5, FRONT_Z + 0.02, false);
    const sideWall = addGroup(
      group,
      [(side * COTTAGE_WIDTH) / 2, 0, 0],
      [0, (side * Math.PI) / 2, 0],
    );
    addWindowWithShutters(sideWall, materials, 0, 1.5, 0.02, true);
    add(sideWall, gBox(0.5, 0.4, 0.115), houseGlow, 0, 1.5, 0.02, false);
  }
  addWallLantern(group, materials, 0.98, 1.75, FRONT_Z + 0.04);

  addGarden(group, houseIndex, leafMaterial, plankMaterial);
  // a climbing rose at one corner
  const roseSide = houseIndex % 2 ? 1 : -1;
  const roseMaterial = stdMat(PETAL_COLOURS[houseIndex % 5] as number);
  for (let i = 0; i < 9; i++) {
    const x = roseSide * (2.32 - 0.1 * (i % 3));
    const y = 0.4 + 0.22 * i;
    const size = 0.34 - 0.012 * i;
    add(
      group,
      foliageGeometry(),
      i % 2 ? leafMaterial : stdMat(0x6fae3e),
      x,
      y,
      FRONT_Z + 0.08,
      false,
    ).scale.setScalar(size);
    add(group, gIco(0.085, 0), roseMaterial, x - 0.12 * roseSide, y + 0.1, FRONT_Z + 0.36, false);
  }
  add(group, gBox(0.5, 0.5, 0.5), darkWood, -roseSide * 2.7, 0.25, -0.6);
  return mergeModel(group);
}

/** Adds two bushes by the door, and flower beds along the front. */
function addGarden(
  group: Group,
  houseIndex: number,
  leafMaterial: ReturnType<typeof stdMat>,
  plankMaterial: typeof leafMaterial,
) {
  const paleLeafMaterial = stdMat(lighter(0x5aa03c, 0.12));
  for (const side of [-1, 1]) {
    const bed = addGroup(group, [1.75 * side, 0, FRONT_Z + 0.55]);
    add(bed, gBox(1.5, 0.16, 0.62), plankMaterial, 0, 0.08, 0);
    add(bed, gBox(1.38, 0.18, 0.5), stdMat(0x5f4228), 0, 0.08, 0, false);
    for (let i = 0; i < 8; i++) {
      const x = -0.6 + 0.17 * i;
      const z = i % 2 ? 0.12 : -0.1;
      const flowerHeight = 0.3 + 0.09 * ((i * 5) % 3);
      add(
        bed,
        gIco(0.13, 0),
        i % 2 ? leafMaterial : paleLeafMaterial,
        x,
        flowerHeight - 0.08,
        z,
        false,
      );
      const petalMaterial = stdMat(
        PETAL_COLOURS[(i + houseIndex + (side > 0 ? 2 : 0)) % 5] as number,
      );
      add(bed, gIco(0.085, 0), petalMaterial, x, flowerHeight + 0.05, z + 0.03, false);
    }
    const shrub = add(group, foliageGeometry(), leafMaterial, 1.05 * side, 0.36, FRONT_Z + 1.15);
    shrub.scale.set(0.42, 0.5, 0.42);
  }
}

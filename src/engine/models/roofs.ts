import {
  BufferGeometry,
  CylinderGeometry,
  Float32BufferAttribute,
  type Material,
  type Object3D,
} from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { sharedGeometry } from '../core/shapes';
import { darker } from './palette';

/** Adds a gable roof with its ridge along x. `y` is a third of the way up from the base of the roof to its ridge. */
export function prismRoof(
  parent: Object3D,
  span: number,
  length: number,
  height: number,
  mat: Material,
  y: number,
) {
  const geometry = sharedGeometry(`roof${span},${length},${height}`, () => {
    const radius = span / 1.732;
    const prism = new CylinderGeometry(radius, radius, length, 3)
      .rotateX(-Math.PI / 2)
      .rotateY(Math.PI / 2);
    prism.scale(1, height / (1.5 * radius), 1);
    // faces with corners of their own keep the edges sharp, even with a smooth material
    const sharpPrism = prism.toNonIndexed();
    sharpPrism.computeVertexNormals();
    return sharpPrism;
  });
  return add(parent, geometry, mat, 0, y);
}

/** Brightness of a roof's tiles, from pale to dark, as factors of the roof's colour. */
export const TILE_TINTS = [1.14, 1, 0.92, 0.82];
export const roofTileMaterials = (colour: number) =>
  TILE_TINTS.map((factor) => stdMat(darker(colour, factor), { roughness: 0.8 }));

/** Returns the index of a tile's tint; the tints form no visible pattern. */
export const tintIndex = (row: number, column: number) =>
  (column * column + 3 * column * row + 2 * row) % TILE_TINTS.length;

/** Approximate size of a tile in metres: its width along the row, and its depth down the slope. */
const TILE_SIZE = { width: 0.56, depth: 0.42 };

/** Returns one tile. It has only the faces that can be seen: the upper side and the lower edge. */
const tileGeometry = (width: number, depth: number) =>
  sharedGeometry(`tile${width},${depth}`, () => {
    const x = width / 2;
    const z = depth / 2;
    const thickness = 0.045;
    const upperFace = [
      -x,
      0,
      -z,
      -x,
      thickness,
      z,
      x,
      thickness,
      z,
      -x,
      0,
      -z,
      x,
      thickness,
      z,
      x,
      0,
      -z,
    ];
    const lowerEdge = [
      -x,
      thickness,
      z,
      -x,
      0,
      z,
      x,
      0,
      z,
      -x,
      thickness,
      z,
      x,
      0,
      z,
      x,
      thickness,
      z,
    ];
    const tile = new BufferGeometry();
    tile.setAttribute('position', new Float32BufferAttribute([...upperFace, ...lowerEdge], 3));
    tile.computeVertexNormals();
    return tile;
  });

/**
 * Covers a slope with tiles: `width` metres along x and `depth` metres down toward +z, centred on the slope's origin.
 * Every other row is shifted by half a tile. Each tile gets one of the materials.
 */
export function layTiles(
  slope: Object3D,
  width: number,
  depth: number,
  tileMaterials: readonly Material[],
): void {
  const rows = Math.max(2, Math.round(depth / TILE_SIZE.depth));
  const tilesAcross = Math.max(2, Math.round(width / TILE_SIZE.width));
  const tileWidth = width / tilesAcross;
  const tileDepth = depth / rows;
  for (let row = 0; row < rows; row++) {
    const rowShift = row % 2 ? 0.5 : 0;
    for (let column = 0; column < tilesAcross + 2 * rowShift; column++) {
      const left = Math.max(0, column - rowShift);
      const right = Math.min(tilesAcross, column - rowShift + 1);
      const tileMaterial = tileMaterials[tintIndex(row, column)] as Material;
      const x = ((left + right) / 2) * tileWidth - width / 2;
      const tile = tileGeometry((right - left) * tileWidth, tileDepth);
      const z = (row + 0.5) * tileDepth - depth / 2;
      add(slope, tile, tileMaterial, x, 0.01, z, false).receiveShadow = true;
    }
  }
}

/** Covers both slopes of a gable roof with tiles. Takes the same size as `prismRoof`; the roof's base is at y = 0. */
export function tileGable(
  roof: Object3D,
  span: number,
  length: number,
  height: number,
  tileMaterials: readonly Material[],
): void {
  const slopeAngle = Math.atan2(height, span / 2);
  for (const angle of [0, Math.PI]) {
    const halfRoof = addGroup(roof, [0, 0, 0], [0, angle, 0]);
    const slope = addGroup(halfRoof, [0, height / 2, span / 4], [slopeAngle, 0, 0]);
    layTiles(slope, length + 0.02, Math.hypot(span / 2, height), tileMaterials);
  }
}

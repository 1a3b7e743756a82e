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

/** Adds a gable roof with its ridge along x: its base is at y - h/3, its ridge at y + 2h/3. */
export function prismRoof(
  parent: Object3D,
  w: number,
  len: number,
  h: number,
  mat: Material,
  y: number,
) {
  const shape = sharedGeometry(`roof${w},${len},${h}`, () => {
    const r = w / 1.732;
    const prism = new CylinderGeometry(r, r, len, 3).rotateX(-Math.PI / 2).rotateY(Math.PI / 2);
    prism.scale(1, h / (1.5 * r), 1);
    // faces with corners of their own keep the edges sharp, even with a smooth material
    const sharp = prism.toNonIndexed();
    sharp.computeVertexNormals();
    return sharp;
  });
  return add(parent, shape, mat, 0, y);
}

/** Brightness of a roof's tiles, from pale to dark, as factors of the roof's colour. */
export const TILE_TINTS = [1.14, 1, 0.92, 0.82];
export const tileMats = (colour: number) =>
  TILE_TINTS.map((k) => stdMat(darker(colour, k), { roughness: 0.8 }));

/** Returns the index of a tile's tint; the tints form no visible pattern. */
export const tintIndex = (row: number, n: number) =>
  (n * n + 3 * n * row + 2 * row) % TILE_TINTS.length;

/** Size of a tile in metres: w along the row, d down the slope. */
const TILE_SIZE = { w: 0.56, d: 0.42 };

/** Returns one tile, with only its visible faces: the upper side, which rests on the next row, and the lower edge. */
const tileShape = (w: number, d: number) =>
  sharedGeometry(`tile${w},${d}`, () => {
    const x = w / 2;
    const z = d / 2;
    const thickness = 0.045;
    const top = [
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
    const edge = [-x, thickness, z, -x, 0, z, x, 0, z, -x, thickness, z, x, 0, z, x, thickness, z];
    const tile = new BufferGeometry();
    tile.setAttribute('position', new Float32BufferAttribute([...top, ...edge], 3));
    tile.computeVertexNormals();
    return tile;
  });

/**
 * Covers a slope with tiles, w metres along x and d metres down toward +z, centred on its origin. Every other row is
 * shifted by half a tile; `tints` are the tiles' materials.
 */
export function layTiles(slope: Object3D, w: number, d: number, tints: readonly Material[]): void {
  const rows = Math.max(2, Math.round(d / TILE_SIZE.d));
  const across = Math.max(2, Math.round(w / TILE_SIZE.w));
  const width = w / across;
  const depth = d / rows;
  for (let row = 0; row < rows; row++) {
    const shift = row % 2 ? 0.5 : 0;
    for (let n = 0; n < across + 2 * shift; n++) {
      const from = Math.max(0, n - shift);
      const to = Math.min(across, n - shift + 1);
      const tint = tints[tintIndex(row, n)] as Material;
      const x = ((from + to) / 2) * width - w / 2;
      const tile = tileShape((to - from) * width, depth);
      const z = (row + 0.5) * depth - d / 2;
      add(slope, tile, tint, x, 0.01, z, false).receiveShadow = true;
    }
  }
}

/** Covers both slopes of a gable roof with tiles. `prismRoof` got the same measures; the roof's base is at y = 0. */
export function tileGable(
  roof: Object3D,
  span: number,
  len: number,
  h: number,
  tints: readonly Material[],
): void {
  const steep = Math.atan2(h, span / 2);
  for (const turn of [0, Math.PI]) {
    const half = addGroup(roof, [0, 0, 0], [0, turn, 0]);
    const slope = addGroup(half, [0, h / 2, span / 4], [steep, 0, 0]);
    layTiles(slope, len + 0.02, Math.hypot(span / 2, h), tints);
  }
}

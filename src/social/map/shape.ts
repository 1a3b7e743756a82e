import { Box3, type BufferAttribute, type BufferGeometry, type Group, Mesh, Vector3 } from 'three';
import { blJunta, type MergeItem } from '../../engine/models/merge-geometry';

/** The model of a farm on the map. */
export interface FarmModel {
  geometry: BufferGeometry;
  /** the point above which the name plate is shown, in metres from the middle of the lot */
  namePlateY: number;
  namePlateX: number;
  namePlateZ: number;
}

/** Pieces whose longest side is shorter than this, in metres, are left out: they are too small to be seen. */
const MIN_PIECE_SIZE = 0.07;
/** In the far view, pieces whose longest side is shorter than this, in metres, are left out. */
const MIN_PIECE_SIZE_IN_FAR_VIEW = 0.3;

const scratchBox = new Box3();
const scratchVector = new Vector3();

function isTooSmall({ geometry, matrixWorld }: Mesh, minSize: number): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  scratchBox.copy(geometry.boundingBox as Box3).applyMatrix4(matrixWorld);
  const [smallestSize = 0, largestSize = 0] = scratchBox
    .getSize(scratchVector)
    .toArray()
    .sort((a, b) => a - b);
  // long and thin pieces are left out, too: they are boards inside the walls, of which only the edges would be visible
  return largestSize < minSize || (smallestSize < MIN_PIECE_SIZE && largestSize > 1.9);
}

/** Simpler geometries for the far view. The key is the detailed one. */
const farViewGeometries = new WeakMap<BufferGeometry, BufferGeometry>();
export const farViewGeometry = (geometry: BufferGeometry) =>
  farViewGeometries.get(geometry) ?? geometry;

/** Merges the pieces of a model into one geometry with its daytime colours, without those too small to be seen. */
export function mergeGeometry(model: Group, farModel?: Group): BufferGeometry {
  const geometry = mergePieces(model, MIN_PIECE_SIZE);
  farViewGeometries.set(geometry, mergePieces(farModel ?? model, MIN_PIECE_SIZE_IN_FAR_VIEW));
  return geometry;
}

function mergePieces(model: Group, minSize: number): BufferGeometry {
  model.updateMatrixWorld(true);
  const items: MergeItem[] = [];
  model.traverseVisible((piece) => {
    if (!(piece instanceof Mesh) || isTooSmall(piece, minSize)) return;
    items.push({
      geometry: piece.geometry,
      material: piece.material,
      transform: piece.matrixWorld,
    });
  });
  const geometry = blJunta(items);
  const { color, blEmi } = geometry.attributes as Record<string, BufferAttribute>;
  // nothing glows on the map, so parts with a glowing material get a lighter colour instead
  color?.array.forEach((channel, i) => {
    (color.array as Float32Array)[i] = channel + 0.5 * (blEmi?.array[i] ?? 0);
  });
  for (const attribute of ['blEmi', 'blMat', 'uv']) geometry.deleteAttribute(attribute);
  return geometry;
}

/** The outermost directions from a house to the camera. A face that is turned away from all of them is never seen. */
const VIEW_DIRECTIONS = [-1.3, 1.3].flatMap((x) => [0.6, 2.4].map((y) => new Vector3(x, y, 1)));

/**
 * Prepares a house for the map. Removes the faces that can never be seen, because houses there don't turn, and makes
 * the fronts lighter: under such a high sun they would look grey.
 */
export function prepareForMap(house: BufferGeometry): BufferGeometry {
  for (const geometry of [house, farViewGeometry(house)]) {
    const { color, normal } = geometry.attributes as Record<string, BufferAttribute>;
    const index = geometry.index?.array;
    if (!color || !normal || !index) continue;
    const isSeen = (corner: number) =>
      VIEW_DIRECTIONS.some(
        (view) => scratchVector.fromBufferAttribute(normal, corner).dot(view) > 0,
      );
    const faces = Array.from({ length: index.length / 3 }, (_, faceIndex) => [
      ...index.slice(3 * faceIndex, 3 * faceIndex + 3),
    ]);
    geometry.setIndex(faces.filter((corners) => corners.some(isSeen)).flat());
    for (let i = 0; i < color.count; i++) {
      const brightness = 1 + 0.35 * Math.max(0, normal.getZ(i)) ** 2;
      color.setXYZ(
        i,
        color.getX(i) * brightness,
        color.getY(i) * brightness,
        color.getZ(i) * brightness,
      );
    }
  }
  return house;
}

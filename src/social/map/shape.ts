import { Box3, type BufferAttribute, type BufferGeometry, type Group, Mesh, Vector3 } from 'three';
import { blJunta, type MergeItem } from '../../engine/models/join';

/** Metres: what is thinner, as trims and handles are, nobody sees from so high up. */
const FINE = 0.07;

const box = new Box3();
const size = new Vector3();

function isFine({ geometry, matrixWorld }: Mesh): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  const { x, y, z } = box
    .copy(geometry.boundingBox as Box3)
    .applyMatrix4(matrixWorld)
    .getSize(size);
  return x + y + z - Math.max(x, y, z) - Math.min(x, y, z) < FINE;
}

/** All pieces of a model as one shape in its colours by day, and without what can't be seen from above. */
export function shapeOf(model: Group): BufferGeometry {
  model.updateMatrixWorld(true);
  const items: MergeItem[] = [];
  model.traverseVisible((piece) => {
    if (!(piece instanceof Mesh) || isFine(piece)) return;
    items.push({ shape: piece.geometry, material: piece.material, place: piece.matrixWorld });
  });
  const shape = blJunta(items);
  const { color, blEmi } = shape.attributes as Record<string, BufferAttribute>;
  // paint that has a little light of its own is simply lighter here
  color?.array.forEach((c, i) => {
    (color.array as Float32Array)[i] = Math.min(1, c + 0.5 * (blEmi?.array[i] ?? 0));
  });
  for (const part of ['blEmi', 'blMat', 'uv']) shape.deleteAttribute(part);
  return shape;
}

import { Box3, type BufferAttribute, type BufferGeometry, type Group, Mesh, Vector3 } from 'three';
import { blJunta, type MergeItem } from '../../engine/models/join';

/** Metres: what is thinner, as trims and handles are, nobody sees from so high up, or from afar. */
const [FINE, COARSE] = [0.07, 0.17];

const box = new Box3();
const size = new Vector3();

function isThin({ geometry, matrixWorld }: Mesh, limit: number): boolean {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  const { x, y, z } = box
    .copy(geometry.boundingBox as Box3)
    .applyMatrix4(matrixWorld)
    .getSize(size);
  return x + y + z - Math.max(x, y, z) - Math.min(x, y, z) < limit;
}

/** The shape that stands for it in the far view. */
const ofFar = new WeakMap<BufferGeometry, BufferGeometry>();
export const farShape = (shape: BufferGeometry) => ofFar.get(shape) ?? shape;

/** All pieces of a model as one shape in its colours by day, without what can't be seen from above. */
export function shapeOf(model: Group): BufferGeometry {
  const shape = joined(model, FINE);
  ofFar.set(shape, joined(model, COARSE));
  return shape;
}

function joined(model: Group, limit: number): BufferGeometry {
  model.updateMatrixWorld(true);
  const items: MergeItem[] = [];
  model.traverseVisible((piece) => {
    if (!(piece instanceof Mesh) || isThin(piece, limit)) return;
    items.push({ shape: piece.geometry, material: piece.material, place: piece.matrixWorld });
  });
  const shape = blJunta(items);
  const { color, blEmi } = shape.attributes as Record<string, BufferAttribute>;
  // paint that has a little light of its own is simply lighter here
  color?.array.forEach((c, i) => {
    (color.array as Float32Array)[i] = c + 0.5 * (blEmi?.array[i] ?? 0);
  });
  for (const part of ['blEmi', 'blMat', 'uv']) shape.deleteAttribute(part);
  return shape;
}

/** The sun stands so high that house fronts, which all look at the viewer, would be grey. */
export function lightFronts(house: BufferGeometry): BufferGeometry {
  for (const shape of new Set([house, farShape(house)])) {
    const { color, normal } = shape.attributes as Record<string, BufferAttribute>;
    for (let i = 0; color && normal && i < color.count; i++) {
      const k = 1 + 0.35 * Math.max(0, normal.getZ(i)) ** 2;
      color.setXYZ(i, color.getX(i) * k, color.getY(i) * k, color.getZ(i) * k);
    }
  }
  return house;
}

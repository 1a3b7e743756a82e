import { CylinderGeometry, type Material, type Object3D } from 'three';
import { add } from '../core/meshes';
import { shared } from '../core/shapes';

/** A gable roof, its ridge along x: base at y - h/3, ridge at y + 2h/3. */
export function prismRoof(
  parent: Object3D,
  w: number,
  len: number,
  h: number,
  mat: Material,
  y: number,
) {
  const shape = shared(`roof${w},${len},${h}`, () => {
    const r = w / 1.732;
    const prism = new CylinderGeometry(r, r, len, 3).rotateX(-Math.PI / 2).rotateY(Math.PI / 2);
    prism.scale(1, h / (1.5 * r), 1);
    // edges stay sharp under a smooth material, too
    const sharp = prism.toNonIndexed();
    sharp.computeVertexNormals();
    return sharp;
  });
  return add(parent, shape, mat, 0, y);
}

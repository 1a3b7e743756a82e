import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  type Material,
} from 'three';
import { add } from '../core/meshes';
import { sharedGeometry } from '../core/shapes';

/** Number of segments along a leaf. */
const LEAF_SEGMENTS = 4;

/** Double-sided copies of the leaf materials, by their originals. */
const doubleSidedMats = new WeakMap<Material, Material>();
function doubleSided(mat: Material): Material {
  let made = doubleSidedMats.get(mat);
  if (!made) {
    made = mat.clone();
    made.side = DoubleSide;
    doubleSidedMats.set(mat, made);
  }
  return made;
}

/**
 * Returns a leaf that grows from the origin toward +z, `len` long and `width` wide. It bends from the angle `from` to
 * the angle `to`, both in radians from upright. A fold along its middle lets the two halves catch the light
 * differently.
 */
const leafShape = (len: number, width: number, from: number, to: number) =>
  sharedGeometry(`leaf${len},${width},${from},${to}`, () => {
    // middle and right edge at each step along the leaf; the left edge mirrors the right one
    const steps: [y: number, z: number, x: number, lift: number][] = [];
    let y = 0;
    let z = 0;
    for (let i = 0; i <= LEAF_SEGMENTS; i++) {
      const t = i / LEAF_SEGMENTS;
      const half = (width / 2) * Math.sin(Math.PI * t ** 0.75);
      const angle = from + (to - from) * t;
      steps.push([y, z, half, half * 0.5]);
      y += (Math.cos(angle) * len) / LEAF_SEGMENTS;
      z += (Math.sin(angle) * len) / LEAF_SEGMENTS;
    }
    const points: number[] = [];
    const face = (...corners: number[][]) => points.push(...corners.flat());
    for (let i = 0; i < LEAF_SEGMENTS; i++) {
      const [y0, z0, x0, up0] = steps[i] as (typeof steps)[0];
      const [y1, z1, x1, up1] = steps[i + 1] as (typeof steps)[0];
      for (const side of [1, -1]) {
        const edge0 = [x0 * side, y0 + up0, z0];
        const edge1 = [x1 * side, y1 + up1, z1];
        if (i > 0) face([0, y0, z0], edge0, edge1);
        if (i < LEAF_SEGMENTS - 1) face([0, y0, z0], edge1, [0, y1, z1]);
      }
    }
    const leaf = new BufferGeometry();
    leaf.setAttribute('position', new Float32BufferAttribute(points, 3));
    leaf.setAttribute(
      'uv',
      new Float32BufferAttribute(new Float32Array((points.length / 3) * 2), 2),
    );
    leaf.computeVertexNormals();
    return leaf;
  });

/**
 * Adds a ring of n leaves around the plant's middle. Each is h long, about 2r wide and tilted outward by `tilt`
 * radians. They start at height y and `out` metres from the middle; the first one points toward the angle `turn`.
 */
export function leafRing(
  plant: Group,
  n: number,
  h: number,
  r: number,
  tilt: number,
  mat: Material,
  { y = 0, turn = 0, out = 0.02 } = {},
): void {
  const shape = leafShape(h, 2.4 * r, tilt * 0.45, tilt * 1.7);
  const green = doubleSided(mat);
  for (let k = 0; k < n; k++) {
    const angle = turn + (k / n) * Math.PI * 2;
    const leaf = add(plant, shape, green, Math.sin(angle) * out, y, Math.cos(angle) * out, false);
    leaf.rotation.y = angle;
  }
}

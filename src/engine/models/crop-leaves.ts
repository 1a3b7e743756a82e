import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type Group,
  type Material,
} from 'three';
import { add } from '../core/meshes';
import { shared } from '../core/shapes';

/** Number of segments along a leaf. */
const PIECES = 4;

/** Double-sided copies of the leaf materials, by their originals. */
const leafy = new WeakMap<Material, Material>();
function bothSides(mat: Material): Material {
  let made = leafy.get(mat);
  if (!made) {
    made = mat.clone();
    made.side = DoubleSide;
    leafy.set(mat, made);
  }
  return made;
}

/**
 * Returns a leaf that grows from the origin toward +z, `len` long and `width` wide. It bends from the angle `from` to
 * the angle `to`, both in radians from upright. A fold along its middle lets the two halves catch the light
 * differently.
 */
const gLeaf = (len: number, wide: number, from: number, to: number) =>
  shared(`leaf${len},${wide},${from},${to}`, () => {
    // middle and right edge at each step along the leaf; the left edge mirrors the right one
    const steps: [y: number, z: number, x: number, lift: number][] = [];
    let y = 0;
    let z = 0;
    for (let i = 0; i <= PIECES; i++) {
      const t = i / PIECES;
      const half = (wide / 2) * Math.sin(Math.PI * t ** 0.75);
      const a = from + (to - from) * t;
      steps.push([y, z, half, half * 0.5]);
      y += (Math.cos(a) * len) / PIECES;
      z += (Math.sin(a) * len) / PIECES;
    }
    const points: number[] = [];
    const face = (...corners: number[][]) => points.push(...corners.flat());
    for (let i = 0; i < PIECES; i++) {
      const [y0, z0, x0, up0] = steps[i] as (typeof steps)[0];
      const [y1, z1, x1, up1] = steps[i + 1] as (typeof steps)[0];
      for (const side of [1, -1]) {
        const edge0 = [x0 * side, y0 + up0, z0];
        const edge1 = [x1 * side, y1 + up1, z1];
        if (i > 0) face([0, y0, z0], edge0, edge1);
        if (i < PIECES - 1) face([0, y0, z0], edge1, [0, y1, z1]);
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
  const shape = gLeaf(h, 2.4 * r, tilt * 0.45, tilt * 1.7);
  const green = bothSides(mat);
  for (let k = 0; k < n; k++) {
    const a = turn + (k / n) * Math.PI * 2;
    const leaf = add(plant, shape, green, Math.sin(a) * out, y, Math.cos(a) * out, false);
    leaf.rotation.y = a;
  }
}

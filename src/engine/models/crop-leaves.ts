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

/**
 * Copies of leaf materials that are drawn on both sides, by the original material. Leaves have no thickness, so they
 * would be invisible from behind.
 */
const doubleSidedMaterials = new WeakMap<Material, Material>();
function doubleSidedCopy(material: Material): Material {
  let copy = doubleSidedMaterials.get(material);
  if (!copy) {
    copy = material.clone();
    copy.side = DoubleSide;
    doubleSidedMaterials.set(material, copy);
  }
  return copy;
}

/**
 * Returns a leaf that grows from the origin toward +z. It bends from `startAngle` to `endAngle`, both in radians from
 * upright. A fold along its middle lets the two halves catch the light differently.
 */
const leafGeometry = (leafLength: number, width: number, startAngle: number, endAngle: number) =>
  sharedGeometry(`leaf${leafLength},${width},${startAngle},${endAngle}`, () => {
    // for each step along the leaf: y and z of its middle, half its width, and how far its edges are above the middle
    const leafSteps: [y: number, z: number, halfWidth: number, lift: number][] = [];
    let y = 0;
    let z = 0;
    for (let i = 0; i <= LEAF_SEGMENTS; i++) {
      const progress = i / LEAF_SEGMENTS;
      const halfWidth = (width / 2) * Math.sin(Math.PI * progress ** 0.75);
      const angle = startAngle + (endAngle - startAngle) * progress;
      leafSteps.push([y, z, halfWidth, halfWidth * 0.5]);
      y += (Math.cos(angle) * leafLength) / LEAF_SEGMENTS;
      z += (Math.sin(angle) * leafLength) / LEAF_SEGMENTS;
    }
    const points: number[] = [];
    const addFace = (...corners: number[][]) => points.push(...corners.flat());
    for (let i = 0; i < LEAF_SEGMENTS; i++) {
      const [y0, z0, x0, lift0] = leafSteps[i] as (typeof leafSteps)[0];
      const [y1, z1, x1, lift1] = leafSteps[i + 1] as (typeof leafSteps)[0];
      for (const side of [1, -1]) {
        const edge0 = [x0 * side, y0 + lift0, z0];
        const edge1 = [x1 * side, y1 + lift1, z1];
        if (i > 0) addFace([0, y0, z0], edge0, edge1);
        if (i < LEAF_SEGMENTS - 1) addFace([0, y0, z0], edge1, [0, y1, z1]);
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
 * Adds `count` leaves in a ring around the plant's middle. They start at height `y`, `distance` metres from the middle,
 * and lean outward by about `tilt` radians. The first one points toward `firstLeafAngle`. Each leaf is 2.4 ×
 * `widthFactor` metres wide.
 */
export function leafRing(
  plant: Group,
  count: number,
  leafLength: number,
  widthFactor: number,
  tilt: number,
  material: Material,
  { y = 0, firstLeafAngle = 0, distance = 0.02 } = {},
): void {
  const geometry = leafGeometry(leafLength, 2.4 * widthFactor, tilt * 0.45, tilt * 1.7);
  const leafMaterial = doubleSidedCopy(material);
  for (let i = 0; i < count; i++) {
    const angle = firstLeafAngle + (i / count) * Math.PI * 2;
    const leaf = add(
      plant,
      geometry,
      leafMaterial,
      Math.sin(angle) * distance,
      y,
      Math.cos(angle) * distance,
      false,
    );
    leaf.rotation.y = angle;
  }
}

import { BoxGeometry, type Group, type Object3D, Vector3 } from 'three';
import { hook } from '../core/hook';
import { add, addGroup, type Trio } from '../core/meshes';
import { ball } from '../core/shapes';
import { palette, smooth } from './palette';

/** The materials that all animals share. */
export const animalMats = palette(
  {
    eye: [0x1e1610, { roughness: 0.3 }],
    shine: [0xffffff, { emissive: 0xffffff, emissiveIntensity: 0.5 }],
    white: [0xfbf7ee],
    black: [0x2b2724],
    pink: [0xf2a7a0],
    red: [0xd8463a],
    orange: [0xf0a030],
    horn: [0xeee3c8],
    hoof: [0x3a2c22],
    cream: [0xf3e6cc],
  },
  smooth,
);

/** A cartoon eye of radius r; its shine lies on the side `dir`. */
export function cuteEye(parent: Object3D, x: number, y: number, z: number, r: number, dir = 1) {
  const M = animalMats();
  add(parent, ball(r, 12, 10), M.eye, x, y, z, false);
  const shine = ball(0.36 * r, 8, 6);
  add(parent, shine, M.shine, x + dir * 0.3 * r, y + 0.35 * r, z + 0.55 * r, false);
}

const inner = new Vector3();
const out = new Vector3();

/** A new box whose edges and corners are rounded to radius r. Drawing swaps it for a lighter one. */
export const roundedBox = hook((w: number, h: number, d: number, r: number, seg = 8) => {
  const box = new BoxGeometry(w, h, d, seg, seg, seg);
  const points = box.getAttribute('position');
  const normals = box.getAttribute('normal');
  const core = new Vector3(w / 2 - r, h / 2 - r, d / 2 - r);
  const low = core.clone().negate();
  for (let i = 0; i < points.count; i++) {
    out.fromBufferAttribute(points, i);
    inner.copy(out).clamp(low, core);
    out.sub(inner).normalize();
    normals.setXYZ(i, out.x, out.y, out.z);
    inner.addScaledVector(out, r);
    points.setXYZ(i, inner.x, inner.y, inner.z);
  }
  return box;
});

/** Four hips at the corners of a body, the front pair first; `fill` puts a leg into each. */
export const fourLegs = (body: Object3D, [x, y, z]: Trio, fill: (hip: Group) => void) =>
  [
    [x, z],
    [-x, z],
    [x, -z],
    [-x, -z],
  ].map(([side = 0, along = 0]) => {
    const hip = addGroup(body, [side, y, along]);
    fill(hip);
    return hip;
  });

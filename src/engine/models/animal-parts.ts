import { BoxGeometry, type MeshStandardMaterial, type Object3D, Vector3 } from 'three';
import { hook } from '../core/hook';
import { add } from '../core/meshes';
import { gBall } from '../core/shapes';
import { smooth } from './palette';

const make = () => ({
  eye: smooth(0x1e1610, { roughness: 0.3 }),
  shine: smooth(0xffffff, { emissive: 0xffffff, emissiveIntensity: 0.5 }),
  white: smooth(0xfbf7ee),
  black: smooth(0x2b2724),
  pink: smooth(0xf2a7a0),
  red: smooth(0xd8463a),
  orange: smooth(0xf0a030),
  horn: smooth(0xeee3c8),
  hoof: smooth(0x3a2c22),
  cream: smooth(0xf3e6cc),
});
type AnimalMats = Record<keyof ReturnType<typeof make>, MeshStandardMaterial>;
let ANIMAL_MATS: AnimalMats | undefined;

/** The materials that all animals share; nobody tints them. */
export function animalMats(): AnimalMats {
  ANIMAL_MATS ??= make();
  return ANIMAL_MATS;
}

/** A cartoon eye of radius r; its shine lies on the side `dir`. */
export function cuteEye(parent: Object3D, x: number, y: number, z: number, r: number, dir = 1) {
  const M = animalMats();
  add(parent, gBall(r, 12, 10), M.eye, x, y, z, false);
  const shine = gBall(0.36 * r, 8, 6);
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

import { BufferGeometry, Float32BufferAttribute, type Group, type Object3D, Vector3 } from 'three';
import { clamp } from '../core/maths';
import { add, addGroup, type Vec3 } from '../core/meshes';
import { ball, sharedGeometry } from '../core/shapes';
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

/** Adds a cartoon eye of radius r; its highlight lies toward `dir` (1 is +x, -1 is -x). */
export function cuteEye(parent: Object3D, x: number, y: number, z: number, r: number, dir = 1) {
  const M = animalMats();
  add(parent, ball(r, 12, 10), M.eye, x, y, z, false);
  const shine = ball(0.36 * r, 8, 6);
  add(parent, shine, M.shine, x + dir * 0.3 * r, y + 0.35 * r, z + 0.55 * r, false);
}

/** Returns the key of an animal's cached model: females, males and young ones have separate models. */
export const lookKey = (kind: string, male: boolean, young = false) =>
  `${kind}${male ? ' macho' : ''}${young ? ' filhote' : ''}`;

const ZERO = new Vector3();
const innerPoint = new Vector3();
const p = new Vector3();

/**
 * Returns a box whose edges and corners are rounded to radius r. It has vertices only where it bends; each flat side is
 * two triangles.
 */
export const roundedBox = (w: number, h: number, d: number, r: number): BufferGeometry =>
  sharedGeometry(`rounded${w},${h},${d},${r}`, () => {
    const half = [w / 2, h / 2, d / 2];
    // a larger radius needs a second row of vertices to look round
    const steps = r > 0.12 ? [Math.tan(Math.PI / 8) * r, r] : [r];
    const lines = half.map((side) => {
      const flat = Math.max(0, side - r);
      const out = [flat, ...steps.map((step) => flat + step)].filter((at) => at <= side + 1e-9);
      return [...out.toReversed().map((at) => -at), ...out];
    });
    const points: number[] = [];
    const normals: number[] = [];
    const faces: number[] = [];
    for (const axis of [0, 1, 2]) {
      const u = (axis + 1) % 3;
      const v = (axis + 2) % 3;
      const us = lines[u] ?? [];
      const vs = lines[v] ?? [];
      for (const side of [1, -1]) {
        const first = points.length / 3;
        for (const [j, at] of vs.entries()) {
          for (const [i, along] of us.entries()) {
            p.setComponent(axis, side * (half[axis] ?? 0));
            p.setComponent(u, along).setComponent(v, at);
            innerPoint.set(w / 2 - r, h / 2 - r, d / 2 - r).max(ZERO);
            innerPoint.set(
              clamp(p.x, -innerPoint.x, innerPoint.x),
              clamp(p.y, -innerPoint.y, innerPoint.y),
              clamp(p.z, -innerPoint.z, innerPoint.z),
            );
            p.sub(innerPoint).normalize();
            normals.push(p.x, p.y, p.z);
            innerPoint.addScaledVector(p, r);
            points.push(innerPoint.x, innerPoint.y, innerPoint.z);
            if (!i || !j) continue;
            const k = first + j * us.length + i;
            const a = k - us.length - 1;
            const b = k - us.length;
            const c = k - 1;
            faces.push(...(side > 0 ? [a, b, k, a, k, c] : [a, k, b, a, c, k]));
          }
        }
      }
    }
    const box = new BufferGeometry().setIndex(faces);
    box.setAttribute('position', new Float32BufferAttribute(points, 3));
    box.setAttribute('normal', new Float32BufferAttribute(normals, 3));
    return box;
  });

/** Adds four hip joints at the corners of a body, the front pair first; `fill` builds the leg at each. */
export const fourLegs = (body: Object3D, [x, y, z]: Vec3, fill: (hip: Group) => void) =>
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

import { BufferGeometry, Float32BufferAttribute, type Group, type Object3D, Vector3 } from 'three';
import { clamp } from '../core/maths';
import { add, addGroup, type Vec3 } from '../core/meshes';
import { ball, sharedGeometry } from '../core/shapes';
import { sharedMaterials, smooth } from './palette';

/** The materials that all animals share. */
export const animalMats = sharedMaterials(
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

/** Adds a cartoon eye; its highlight is shifted toward `side` (1 is +x, -1 is -x). */
export function cuteEye(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  radius: number,
  side = 1,
) {
  const materials = animalMats();
  add(parent, ball(radius, 12, 10), materials.eye, x, y, z, false);
  const highlight = ball(0.36 * radius, 8, 6);
  add(
    parent,
    highlight,
    materials.shine,
    x + side * 0.3 * radius,
    y + 0.35 * radius,
    z + 0.55 * radius,
    false,
  );
}

/** Returns the key of an animal's cached model: females, males and young ones have separate models. */
export const animalModelKey = (kind: string, isMale: boolean, isYoung = false) =>
  `${kind}${isMale ? ' macho' : ''}${isYoung ? ' filhote' : ''}`;

const ORIGIN = new Vector3();
const innerPoint = new Vector3();
const surfacePoint = new Vector3();

/**
 * Returns a box whose edges and corners are rounded to `radius`. It has vertices only where it bends; each flat side is
 * two triangles.
 */
export const roundedBox = (
  width: number,
  height: number,
  depth: number,
  radius: number,
): BufferGeometry =>
  sharedGeometry(`rounded${width},${height},${depth},${radius}`, () => {
    const halfSizes = [width / 2, height / 2, depth / 2];
    // edges with a large radius need a second row of vertices, otherwise they look angular
    const edgeSteps = radius > 0.12 ? [Math.tan(Math.PI / 8) * radius, radius] : [radius];
    const positionsByAxis = halfSizes.map((halfSize) => {
      const flatHalfSize = Math.max(0, halfSize - radius);
      const positions = [flatHalfSize, ...edgeSteps.map((step) => flatHalfSize + step)].filter(
        (position) => position <= halfSize + 1e-9,
      );
      return [...positions.toReversed().map((position) => -position), ...positions];
    });
    const points: number[] = [];
    const normals: number[] = [];
    const faces: number[] = [];
    for (const axis of [0, 1, 2]) {
      const axisU = (axis + 1) % 3;
      const axisV = (axis + 2) % 3;
      const positionsU = positionsByAxis[axisU] ?? [];
      const positionsV = positionsByAxis[axisV] ?? [];
      for (const side of [1, -1]) {
        const firstVertex = points.length / 3;
        for (const [j, positionV] of positionsV.entries()) {
          for (const [i, positionU] of positionsU.entries()) {
            surfacePoint.setComponent(axis, side * (halfSizes[axis] ?? 0));
            surfacePoint.setComponent(axisU, positionU).setComponent(axisV, positionV);
            innerPoint.set(width / 2 - radius, height / 2 - radius, depth / 2 - radius).max(ORIGIN);
            innerPoint.set(
              clamp(surfacePoint.x, -innerPoint.x, innerPoint.x),
              clamp(surfacePoint.y, -innerPoint.y, innerPoint.y),
              clamp(surfacePoint.z, -innerPoint.z, innerPoint.z),
            );
            surfacePoint.sub(innerPoint).normalize();
            normals.push(surfacePoint.x, surfacePoint.y, surfacePoint.z);
            innerPoint.addScaledVector(surfacePoint, radius);
            points.push(innerPoint.x, innerPoint.y, innerPoint.z);
            if (!i || !j) continue;
            const current = firstVertex + j * positionsU.length + i;
            const diagonal = current - positionsU.length - 1;
            const below = current - positionsU.length;
            const previous = current - 1;
            faces.push(
              ...(side > 0
                ? [diagonal, below, current, diagonal, current, previous]
                : [diagonal, current, below, diagonal, previous, current]),
            );
          }
        }
      }
    }
    const box = new BufferGeometry().setIndex(faces);
    box.setAttribute('position', new Float32BufferAttribute(points, 3));
    box.setAttribute('normal', new Float32BufferAttribute(normals, 3));
    return box;
  });

/** Adds four hip joints at the corners of a body, the front pair first; `addLeg` adds the leg to each joint. */
export const addFourLegs = (body: Object3D, [x, y, z]: Vec3, addLeg: (hip: Group) => void) =>
  [
    [x, z],
    [-x, z],
    [x, -z],
    [-x, -z],
  ].map(([legX = 0, legZ = 0]) => {
    const hip = addGroup(body, [legX, y, legZ]);
    addLeg(hip);
    return hip;
  });

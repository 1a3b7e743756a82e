import {
  BufferGeometry,
  CatmullRomCurve3,
  Color,
  Float32BufferAttribute,
  Group,
  Mesh,
  Vector3,
} from 'three';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { add, stdMat } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { mulberry32 } from '../../engine/core/random';
import { gIco } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import { setGrassHidden } from '../../engine/world/greenery';

// Builds the trodden path from a neighbour's door through the gate and some way towards the farm.

/** Distance in metres between two cross-sections of the path. */
const CROSS_SECTION_DISTANCE = 0.4;

/** Points of a cross-section: position as a share of half the width, and colour. */
const CROSS_SECTION = [
  [-1, 0x6f6636],
  [-0.86, 0x9a7c48],
  [-0.4, 0xc09c62],
  [0, 0xcdab70],
  [0.4, 0xc09c62],
  [0.86, 0x9a7c48],
  [1, 0x6f6636],
] as const;

/** Returns the path's points in the homestead's coordinates. Its gate faces +z; `farmDirection` points to the farm. */
export function trailTowards(farmDirection: Pos): Pos[] {
  const side = Math.sign(farmDirection.x) || 1;
  const bend = { x: 6.8 * side, z: 8.2 };
  const pointBeyondBend = (distance: number) => ({
    x: bend.x + distance * farmDirection.x,
    z: bend.z + distance * farmDirection.z,
  });
  return [
    { x: 0, z: -1.1 },
    { x: 0, z: 2 },
    { x: 0.1 * side, z: 5.4 },
    { x: 2.2 * side, z: 7.4 },
    bend,
    pointBeyondBend(5),
    pointBeyondBend(11),
  ];
}

/** Returns half the path's width in metres; `progress` is 0 at the door and 1 at the path's pointed end. */
function halfWidthAt(progress: number): number {
  const usualHalfWidth = lerp(1.25, 0.68, smoothstep(clamp(progress / 0.22, 0, 1)));
  const narrowing = smoothstep(clamp((progress - 0.6) / 0.4, 0, 1));
  const tipProgress = clamp((progress - 0.94) / 0.06, 0, 1);
  return usualHalfWidth * (1 - 0.3 * narrowing) * Math.sqrt(1 - tipProgress ** 2);
}

const curveThrough = (course: readonly Pos[]) =>
  new CatmullRomCurve3(
    course.map(({ x, z }) => new Vector3(x, 0, z)),
    false,
    'centripetal',
  );

function pathGeometry(course: readonly Pos[]): BufferGeometry {
  const curve = curveThrough(course);
  const sectionCount = Math.ceil(curve.getLength() / CROSS_SECTION_DISTANCE);
  const random = mulberry32(31);
  const positions: number[] = [];
  const colours: number[] = [];
  const indices: number[] = [];
  const vertexColour = new Color();
  for (let i = 0; i <= sectionCount; i++) {
    const progress = i / sectionCount;
    const centre = curve.getPointAt(progress);
    const direction = curve.getTangentAt(progress);
    const halfWidths = [1, 1].map(() => halfWidthAt(progress) * (0.86 + 0.28 * random()));
    CROSS_SECTION.forEach(([offset, colour], j) => {
      const distance = offset * (halfWidths[offset < 0 ? 0 : 1] ?? 1);
      positions.push(
        centre.x - distance * direction.z,
        0.03 - 0.012 * Math.abs(offset),
        centre.z + distance * direction.x,
      );
      vertexColour.setHex(colour).multiplyScalar(0.94 + 0.12 * random());
      colours.push(vertexColour.r, vertexColour.g, vertexColour.b);
      if (!i || !j) return;
      const vertex = i * CROSS_SECTION.length + j;
      const previousVertex = vertex - CROSS_SECTION.length;
      indices.push(
        previousVertex - 1,
        previousVertex,
        vertex - 1,
        vertex - 1,
        previousVertex,
        vertex,
      );
    });
  }
  const geometry = new BufferGeometry().setIndex(indices);
  geometry.setAttribute('position', new Float32BufferAttribute(positions, 3));
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 3));
  geometry.computeVertexNormals();
  return geometry;
}

/** Builds the path's mesh and removes the meadow's plants under it. */
export function buildTrail(course: readonly Pos[], toWorld: (x: number, z: number) => Pos): Group {
  const trail = new Group();
  const pathMesh = new Mesh(
    pathGeometry(course),
    smooth(0xffffff, { vertexColors: true, roughness: 1 }),
  );
  pathMesh.receiveShadow = true;
  trail.add(pathMesh);
  const curve = curveThrough(course);
  for (let i = 0; i < 18; i++) {
    const progress = 0.06 + 0.05 * i;
    const centre = curve.getPointAt(progress);
    const direction = curve.getTangentAt(progress);
    const distance = (i % 2 ? 1 : -1) * (halfWidthAt(progress) + 0.1 * (i % 3) - 0.06);
    const size = 0.09 + 0.035 * ((i * 7) % 4);
    const stone = add(
      trail,
      gIco(1),
      stdMat(0x9a958a),
      centre.x - distance * direction.z,
      0,
      centre.z + distance * direction.x,
      false,
    );
    stone.scale.set(size, 0.6 * size, size);
    stone.rotation.y = i;
    stone.receiveShadow = true;
  }
  for (const point of course) {
    const { x, z } = toWorld(point.x, point.z);
    setGrassHidden({ x0: x - 1, x1: x + 1, z0: z - 1, z1: z + 1 }, true);
  }
  return mergeModel(trail);
}

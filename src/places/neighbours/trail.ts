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
import { clearMeadow } from '../../engine/world/greenery';

// Builds the trodden path from a neighbour's door through the gate and some way towards the farm.

/** Distance in metres between two cross-sections of the path. */
const SECTION_LENGTH = 0.4;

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

/** Points of the path in the homestead's coordinates, where the gate is at +z; `farm` is the direction to the farm. */
export function trailCourse(farm: Pos): Pos[] {
  const side = Math.sign(farm.x) || 1;
  const bend = { x: 6.8 * side, z: 8.2 };
  const far = (d: number) => ({ x: bend.x + d * farm.x, z: bend.z + d * farm.z });
  return [
    { x: 0, z: -1.1 },
    { x: 0, z: 2 },
    { x: 0.1 * side, z: 5.4 },
    { x: 2.2 * side, z: 7.4 },
    bend,
    far(5),
    far(11),
  ];
}

/** Half the path's width in metres at `t`, from 0 at the door to 1 at its end, where it narrows to nothing. */
function halfWidthAt(t: number): number {
  const near = lerp(1.25, 0.68, smoothstep(clamp(t / 0.22, 0, 1)));
  const narrow = smoothstep(clamp((t - 0.6) / 0.4, 0, 1));
  const tip = clamp((t - 0.94) / 0.06, 0, 1);
  return near * (1 - 0.3 * narrow) * Math.sqrt(1 - tip ** 2);
}

const curveThrough = (course: readonly Pos[]) =>
  new CatmullRomCurve3(
    course.map(({ x, z }) => new Vector3(x, 0, z)),
    false,
    'centripetal',
  );

function pathGeometry(course: readonly Pos[]): BufferGeometry {
  const line = curveThrough(course);
  const steps = Math.ceil(line.getLength() / SECTION_LENGTH);
  const random = mulberry32(31);
  const points: number[] = [];
  const colours: number[] = [];
  const faces: number[] = [];
  const tone = new Color();
  for (let i = 0; i <= steps; i++) {
    const t = i / steps;
    const at = line.getPointAt(t);
    const way = line.getTangentAt(t);
    const rims = [1, 1].map(() => halfWidthAt(t) * (0.86 + 0.28 * random()));
    CROSS_SECTION.forEach(([k, colour], n) => {
      const out = k * (rims[k < 0 ? 0 : 1] ?? 1);
      points.push(at.x - out * way.z, 0.03 - 0.012 * Math.abs(k), at.z + out * way.x);
      tone.setHex(colour).multiplyScalar(0.94 + 0.12 * random());
      colours.push(tone.r, tone.g, tone.b);
      if (!i || !n) return;
      const here = i * CROSS_SECTION.length + n;
      const before = here - CROSS_SECTION.length;
      faces.push(before - 1, before, here - 1, here - 1, before, here);
    });
  }
  const shape = new BufferGeometry().setIndex(faces);
  shape.setAttribute('position', new Float32BufferAttribute(points, 3));
  shape.setAttribute('color', new Float32BufferAttribute(colours, 3));
  shape.computeVertexNormals();
  return shape;
}

/** Builds the path's mesh and removes the meadow's plants under it. */
export function buildTrail(course: readonly Pos[], toWorld: (x: number, z: number) => Pos): Group {
  const trail = new Group();
  const earth = new Mesh(
    pathGeometry(course),
    smooth(0xffffff, { vertexColors: true, roughness: 1 }),
  );
  earth.receiveShadow = true;
  trail.add(earth);
  const line = curveThrough(course);
  for (let k = 0; k < 18; k++) {
    const t = 0.06 + 0.05 * k;
    const at = line.getPointAt(t);
    const way = line.getTangentAt(t);
    const out = (k % 2 ? 1 : -1) * (halfWidthAt(t) + 0.1 * (k % 3) - 0.06);
    const size = 0.09 + 0.035 * ((k * 7) % 4);
    const stone = add(
      trail,
      gIco(1),
      stdMat(0x9a958a),
      at.x - out * way.z,
      0,
      at.z + out * way.x,
      false,
    );
    stone.scale.set(size, 0.6 * size, size);
    stone.rotation.y = k;
    stone.receiveShadow = true;
  }
  for (const at of course) {
    const { x, z } = toWorld(at.x, at.z);
    clearMeadow({ x0: x - 1, x1: x + 1, z0: z - 1, z1: z + 1 }, true);
  }
  return mergeModel(trail);
}

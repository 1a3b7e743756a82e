import { BufferAttribute, BufferGeometry } from 'three';
import type { Pos } from '../core/points';
import { sharedGeometry } from '../core/shapes';
import { coverInst, finishInst, type Instances, makeInst, setInst, showInst } from './instances';
import type { Rect } from './land';
import { inPond } from './pond';
import { PATHS, pathDist } from './roads';
import { heightAt, onBeach } from './sea';

const MAX_TUFTS = 1500;
const GRASS_COLORS = [0x6aa140, 0x7fb850, 0x5a9238, 0x8fbf55];

const FLOWER_COUNT = 300;
const PETAL_COLORS = [0xfff3b0, 0xffffff, 0xf4a6c1, 0xf6d14a];

type Corner = readonly [x: number, y: number, z: number, shade: readonly number[]];

/** Makes a geometry of triangles, with a shade for each corner. All normals point up, so it is lit like the ground. */
function leafShape(corners: Corner[]): BufferGeometry {
  const shape = new BufferGeometry();
  const fill = (name: string, of: (corner: Corner) => readonly number[]) =>
    shape.setAttribute(name, new BufferAttribute(new Float32Array(corners.flatMap(of)), 3));
  fill('position', ([x, y, z]) => [x, y, z]);
  fill('color', ([, , , shade]) => shade);
  fill('normal', () => [0, 1, 0]);
  return shape;
}

/** Geometry of three tufts of grass that lean apart, the tallest at the origin. */
function grassShape(): BufferGeometry {
  const foot = [0.94, 0.98, 0.9];
  const tip = [1.38, 1.3, 1.15];
  const corners: Corner[] = [];
  for (const [tx, tz, size] of [
    [0, 0, 1],
    [0.42, 0.2, 0.75],
    [-0.2, 0.46, 0.6],
  ] as const) {
    for (let k = 0; k < 6; k++) {
      const a = k * 1.05 + tx;
      const cos = Math.cos(a) * size;
      const sin = Math.sin(a) * size;
      const high = (0.42 - 0.05 * (k % 3)) * size;
      const far = 0.16 + 0.05 * (k % 2);
      const at = (out: number, side: number) =>
        [tx + out * cos - side * sin, tz + out * sin + side * cos] as const;
      const [ax, az] = at(0.02, 0.055);
      const [bx, bz] = at(0.02, -0.055);
      const [cx, cz] = at(far, 0);
      // only one side of a triangle is visible: the upper one, towards the middle of the tuft
      corners.push([ax, 0, az, foot], [cx, high, cz, tip], [bx, 0, bz, foot]);
    }
  }
  return leafShape(corners);
}

/** Geometry of three small flowers on stems, the centre of the first at the origin. */
function flowerShape(): BufferGeometry {
  const stem = [0.35, 0.62, 0.25];
  const inner = [0.9, 0.86, 0.82];
  const petal = [1, 1, 1];
  const heart = [1, 0.78, 0.25];
  const corners: Corner[] = [];
  for (const [x, y, z, size] of [
    [0, 0, 0, 1],
    [0.19, -0.04, 0.08, 0.85],
    [-0.06, 0.05, 0.2, 0.7],
  ] as const) {
    const at = (r: number, a: number, h: number, shade: readonly number[]): Corner => [
      x + r * size * Math.cos(a),
      y + h * size,
      z + r * size * Math.sin(a),
      shade,
    ];
    const root: Corner = [x * 0.5, -0.16, z * 0.5, stem];
    corners.push(root, at(0.015, 2, 0, stem), at(0.015, 5, 0, stem));
    corners.push(root, at(0.015, 5, 0, stem), at(0.015, 2, 0, stem));
    for (let a = 0; a < 6; a += 1.2566) {
      corners.push(at(0, a, 0, inner), at(0.09, a + 0.5, 0.03, petal), at(0.12, a, 0.04, petal));
      corners.push(at(0, a, 0, inner), at(0.12, a, 0.04, petal), at(0.09, a - 0.5, 0.03, petal));
      corners.push(
        at(0, a, 0.07, heart),
        at(0.04, a + 0.63, 0.045, heart),
        at(0.04, a - 0.63, 0.045, heart),
      );
    }
  }
  return leafShape(corners);
}

/** Makes instances of a geometry that has its own shades and normals. */
function makeLeaves(shape: BufferGeometry, color: number, count: number): Instances {
  const leaves = makeInst(shape, color, count, false);
  leaves.material.flatShading = false;
  leaves.material.vertexColors = true;
  return leaves;
}

/** Grass and flowers, which are hidden where something is built. */
const meadow: Instances[] = [];

/** Hides grass and flowers in a rectangle, or shows them again. */
export function clearMeadow(ground: Rect, clear: boolean): void {
  for (const growth of meadow) coverInst(growth, ground, clear);
}

/** The same for one square of the crop grid. */
export const clearSquare = ({ x, z }: Pos, clear: boolean) =>
  clearMeadow({ x0: x - 1, x1: x + 1, z0: z - 1, z1: z + 1 }, clear);

/** Builds the grass: less on the first farm, and none on the road, on the beach and in the pond. */
export function buildGrass(rnd: () => number): Instances {
  const grass = makeLeaves(sharedGeometry('grass', grassShape), 0x6aa140, MAX_TUFTS);
  let n = 0;
  for (let i = 0; i < 3000 && n < MAX_TUFTS; i++) {
    const a = 6.283 * rnd();
    const d = 4 + 85 * Math.sqrt(rnd());
    const x = d * Math.cos(a);
    const z = d * Math.sin(a);
    if (pathDist(x, z, PATHS) < 1.2) continue;
    if (Math.abs(x) < 12 && Math.abs(z) < 12 && rnd() < 0.7) continue;
    if (inPond(x, z, 0.9) || onBeach(x, z)) continue;
    const s = 0.7 + 0.8 * rnd();
    const yaw = 6 * rnd();
    const rx = (rnd() - 0.5) * 0.5;
    const rz = (rnd() - 0.5) * 0.5;
    const color = GRASS_COLORS[(n + 1) % 4];
    setInst(grass, n++, x, heightAt(x, z) - 0.02, z, s, s, s, yaw, color, rx, rz);
  }
  showInst(grass, n);
  meadow.push(grass);
  return grass;
}

/** Builds the meadow's flowers. Each season shows a share of them. */
export function buildFlowers(rnd: () => number): Instances {
  const flowers = makeLeaves(sharedGeometry('flower', flowerShape), 0xfff3b0, FLOWER_COUNT);
  for (let i = 0; i < FLOWER_COUNT; i++) {
    const a = 6.283 * rnd();
    const d = 14 + 60 * rnd();
    const x = d * Math.cos(a);
    const z = d * Math.sin(a);
    const shown = inPond(x, z, 0.9) || onBeach(x, z) ? 0 : 1;
    setInst(flowers, i, x, heightAt(x, z) + 0.14, z, shown, shown, shown, a, PETAL_COLORS[i % 4]);
  }
  finishInst(flowers);
  meadow.push(flowers);
  return flowers;
}

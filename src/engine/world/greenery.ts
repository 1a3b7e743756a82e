import { BufferAttribute, BufferGeometry } from 'three';
import type { Pos } from '../core/points';
import { sharedGeometry } from '../core/shapes';
import { coverInst, finishInst, type Instances, limitInst, makeInst, setInst } from './instances';
import type { Rect } from './land';
import { inPond } from './pond';
import { PATHS, pathDist } from './roads';
import { heightAt, onBeach } from './sea';

const MAX_TUFTS = 1500;
const GRASS_COLOURS = [0x6aa140, 0x7fb850, 0x5a9238, 0x8fbf55];

const FLOWER_COUNT = 300;
const PETAL_COLOURS = [0xfff3b0, 0xffffff, 0xf4a6c1, 0xf6d14a];

type Corner = readonly [x: number, y: number, z: number, shade: readonly number[]];

/** Makes a geometry of triangles, with a shade for each corner. All normals point up, so it is lit like the ground. */
function makePlantGeometry(corners: Corner[]): BufferGeometry {
  const geometry = new BufferGeometry();
  const setAttribute = (name: string, valuesOf: (corner: Corner) => readonly number[]) =>
    geometry.setAttribute(
      name,
      new BufferAttribute(new Float32Array(corners.flatMap(valuesOf)), 3),
    );
  setAttribute('position', ([x, y, z]) => [x, y, z]);
  setAttribute('color', ([, , , shade]) => shade);
  setAttribute('normal', () => [0, 1, 0]);
  return geometry;
}

/** Geometry of three tufts of grass that lean apart, the tallest at the origin. */
function makeGrassGeometry(): BufferGeometry {
  const footShade = [0.94, 0.98, 0.9];
  const tipShade = [1.38, 1.3, 1.15];
  const corners: Corner[] = [];
  for (const [tuftX, tuftZ, size] of [
    [0, 0, 1],
    [0.42, 0.2, 0.75],
    [-0.2, 0.46, 0.6],
  ] as const) {
    for (let blade = 0; blade < 6; blade++) {
      const angle = blade * 1.05 + tuftX;
      const cos = Math.cos(angle) * size;
      const sin = Math.sin(angle) * size;
      const height = (0.42 - 0.05 * (blade % 3)) * size;
      const length = 0.16 + 0.05 * (blade % 2);
      const pointAt = (outwards: number, sideways: number) =>
        [tuftX + outwards * cos - sideways * sin, tuftZ + outwards * sin + sideways * cos] as const;
      const [leftX, leftZ] = pointAt(0.02, 0.055);
      const [rightX, rightZ] = pointAt(0.02, -0.055);
      const [tipX, tipZ] = pointAt(length, 0);
      // only one side of a triangle is visible: the upper one, towards the middle of the tuft
      corners.push(
        [leftX, 0, leftZ, footShade],
        [tipX, height, tipZ, tipShade],
        [rightX, 0, rightZ, footShade],
      );
    }
  }
  return makePlantGeometry(corners);
}

/** Geometry of three small flowers on stems, the centre of the first at the origin. */
function makeFlowerGeometry(): BufferGeometry {
  const stemShade = [0.35, 0.62, 0.25];
  const innerPetalShade = [0.9, 0.86, 0.82];
  const petalShade = [1, 1, 1];
  const centreShade = [1, 0.78, 0.25];
  const corners: Corner[] = [];
  for (const [x, y, z, size] of [
    [0, 0, 0, 1],
    [0.19, -0.04, 0.08, 0.85],
    [-0.06, 0.05, 0.2, 0.7],
  ] as const) {
    const pointAt = (
      radius: number,
      angle: number,
      height: number,
      shade: readonly number[],
    ): Corner => [
      x + radius * size * Math.cos(angle),
      y + height * size,
      z + radius * size * Math.sin(angle),
      shade,
    ];
    const root: Corner = [x * 0.5, -0.16, z * 0.5, stemShade];
    corners.push(root, pointAt(0.015, 2, 0, stemShade), pointAt(0.015, 5, 0, stemShade));
    corners.push(root, pointAt(0.015, 5, 0, stemShade), pointAt(0.015, 2, 0, stemShade));
    for (let angle = 0; angle < 6; angle += 1.2566) {
      corners.push(
        pointAt(0, angle, 0, innerPetalShade),
        pointAt(0.09, angle + 0.5, 0.03, petalShade),
        pointAt(0.12, angle, 0.04, petalShade),
      );
      corners.push(
        pointAt(0, angle, 0, innerPetalShade),
        pointAt(0.12, angle, 0.04, petalShade),
        pointAt(0.09, angle - 0.5, 0.03, petalShade),
      );
      corners.push(
        pointAt(0, angle, 0.07, centreShade),
        pointAt(0.04, angle + 0.63, 0.045, centreShade),
        pointAt(0.04, angle - 0.63, 0.045, centreShade),
      );
    }
  }
  return makePlantGeometry(corners);
}

/** Makes instances of a geometry that has its own shades and normals. */
function makeMeadowPlants(geometry: BufferGeometry, color: number, count: number): Instances {
  const plants = makeInst(geometry, color, count, false);
  plants.material.flatShading = false;
  plants.material.vertexColors = true;
  return plants;
}

/** Grass and flowers, which are hidden where something is built. */
const meadowPlants: Instances[] = [];

/** Hides grass and flowers in a rectangle, or shows them again. */
export function setGrassHidden(area: Rect, isHidden: boolean): void {
  for (const plants of meadowPlants) coverInst(plants, area, isHidden);
}

/** Hides or shows grass and flowers on one square of the crop grid. */
export const setSquareGrassHidden = ({ x, z }: Pos, isHidden: boolean) =>
  setGrassHidden({ x0: x - 1, x1: x + 1, z0: z - 1, z1: z + 1 }, isHidden);

/** Builds the grass: less on the land of a new farm, and none on the road, on the beach and in the pond. */
export function buildGrass(random: () => number): Instances {
  const grass = makeMeadowPlants(sharedGeometry('grass', makeGrassGeometry), 0x6aa140, MAX_TUFTS);
  let tuftCount = 0;
  for (let i = 0; i < 3000 && tuftCount < MAX_TUFTS; i++) {
    const angle = 6.283 * random();
    const distance = 4 + 85 * Math.sqrt(random());
    const x = distance * Math.cos(angle);
    const z = distance * Math.sin(angle);
    if (pathDist(x, z, PATHS) < 1.2) continue;
    if (Math.abs(x) < 12 && Math.abs(z) < 12 && random() < 0.7) continue;
    if (inPond(x, z, 0.9) || onBeach(x, z)) continue;
    const size = 0.7 + 0.8 * random();
    const yaw = 6 * random();
    const rotationX = (random() - 0.5) * 0.5;
    const rotationZ = (random() - 0.5) * 0.5;
    const color = GRASS_COLOURS[(tuftCount + 1) % 4];
    setInst(
      grass,
      tuftCount++,
      x,
      heightAt(x, z) - 0.02,
      z,
      size,
      size,
      size,
      yaw,
      color,
      rotationX,
      rotationZ,
    );
  }
  limitInst(grass, tuftCount);
  meadowPlants.push(grass);
  return grass;
}

/** Builds the meadow's flowers. Each season shows a share of them. */
export function buildFlowers(random: () => number): Instances {
  const flowers = makeMeadowPlants(
    sharedGeometry('flower', makeFlowerGeometry),
    0xfff3b0,
    FLOWER_COUNT,
  );
  for (let i = 0; i < FLOWER_COUNT; i++) {
    const angle = 6.283 * random();
    const distance = 14 + 60 * random();
    const x = distance * Math.cos(angle);
    const z = distance * Math.sin(angle);
    const scale = inPond(x, z, 0.9) || onBeach(x, z) ? 0 : 1;
    setInst(
      flowers,
      i,
      x,
      heightAt(x, z) + 0.14,
      z,
      scale,
      scale,
      scale,
      angle,
      PETAL_COLOURS[i % 4],
    );
  }
  finishInst(flowers);
  meadowPlants.push(flowers);
  return flowers;
}

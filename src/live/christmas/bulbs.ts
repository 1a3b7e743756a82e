import {
  AdditiveBlending,
  BufferGeometry,
  Color,
  InstancedMesh,
  LineBasicMaterial,
  LineSegments,
  Matrix4,
  MeshBasicMaterial,
  OctahedronGeometry,
  Vector3,
} from 'three';
import { once } from '../../engine/core/once';

/** Colours of the bulbs: red, green, gold and a warm white. */
const NATAL_CORES = [0xff3b30, 0x2fd35a, 0xffc93a, 0xfff1d0].map((c) => new Color(c));

export interface LightBulb {
  x: number;
  y: number;
  z: number;
  /** index of the bulb's colour in `NATAL_CORES` */
  colourIndex: number;
  /** a cord leads to this bulb from the one before it in the list */
  hasCord?: boolean;
}
type Point3 = readonly [x: number, y: number, z: number];

/** Adds a string of bulbs from `start` to `end`. The string sags by `sag` metres in its middle. */
export function natalFio(
  bulbs: LightBulb[],
  start: Point3,
  end: Point3,
  sag: number,
  spacing: number,
): void {
  const segmentCount = Math.max(
    2,
    Math.round(Math.hypot(end[0] - start[0], end[1] - start[1], end[2] - start[2]) / spacing),
  );
  for (let bulbIndex = 0; bulbIndex <= segmentCount; bulbIndex++) {
    const progress = bulbIndex / segmentCount;
    const coordinateAt = (axis: 0 | 1 | 2) => start[axis] + (end[axis] - start[axis]) * progress;
    bulbs.push({
      x: coordinateAt(0),
      y: coordinateAt(1) - 4 * sag * progress * (1 - progress),
      z: coordinateAt(2),
      colourIndex: bulbs.length % 4,
      hasCord: bulbIndex > 0,
    });
  }
}

const getBulbParts = once(() => ({
  bulbGeometry: new OctahedronGeometry(0.06),
  glowGeometry: new OctahedronGeometry(0.14),
  bulbMaterial: new MeshBasicMaterial({ toneMapped: false }),
  glowMaterial: new MeshBasicMaterial({
    toneMapped: false,
    transparent: true,
    opacity: 0.28,
    blending: AdditiveBlending,
    depthWrite: false,
  }),
}));

/** Creates all bulbs as one instanced mesh, and their glow at night as another. */
export function createBulbMeshes(bulbs: readonly LightBulb[]) {
  const { bulbGeometry, glowGeometry, bulbMaterial, glowMaterial } = getBulbParts();
  const matrix = new Matrix4();
  const bulbMesh = new InstancedMesh(bulbGeometry, bulbMaterial, bulbs.length);
  const glowMesh = new InstancedMesh(glowGeometry, glowMaterial, bulbs.length);
  for (const mesh of [bulbMesh, glowMesh]) {
    mesh.frustumCulled = false;
    for (const [i, { x, y, z }] of bulbs.entries()) {
      mesh.setMatrixAt(i, matrix.makeTranslation(x, y, z));
    }
  }
  return [bulbMesh, glowMesh] as const;
}

const cordMaterial = once(() => new LineBasicMaterial({ color: 0x2c4a2e }));

/** Creates the cords from which the bulbs hang. */
export function createCords(bulbs: readonly LightBulb[]): LineSegments {
  const cordEnds = bulbs.flatMap((bulb, i) => {
    const previousBulb = bulbs[i - 1];
    return bulb.hasCord && previousBulb ? [previousBulb, bulb] : [];
  });
  const geometry = new BufferGeometry().setFromPoints(
    cordEnds.map(({ x, y, z }) => new Vector3(x, y, z)),
  );
  return new LineSegments(geometry, cordMaterial());
}

const scratchColour = new Color();

/** Colours the bulbs: those with an even index are lit in phase 0, the others in phase 1, every third one always. */
export function natalCores(
  bulbs: readonly LightBulb[],
  [bulbMesh, glowMesh]: readonly [InstancedMesh, InstancedMesh],
  blinkPhase: number,
  isNight: boolean,
): void {
  for (const [i, { colourIndex }] of bulbs.entries()) {
    const isLit = (i + blinkPhase) % 2 === 0 || i % 3 === 0;
    const fullColour = NATAL_CORES[colourIndex] ?? scratchColour;
    bulbMesh.setColorAt(
      i,
      scratchColour.copy(fullColour).multiplyScalar(isLit ? (isNight ? 1.35 : 1) : 0.35),
    );
    glowMesh.setColorAt(i, scratchColour.copy(fullColour).multiplyScalar(isLit ? 0.7 : 0));
  }
  for (const { instanceColor } of [bulbMesh, glowMesh])
    if (instanceColor) instanceColor.needsUpdate = true;
}

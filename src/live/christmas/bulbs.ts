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

export interface Bulb {
  x: number;
  y: number;
  z: number;
  /** index of its colour */
  c: number;
  /** a cord leads to this bulb from the one before it in the list */
  tied?: boolean;
}
type Point3 = readonly [x: number, y: number, z: number];

/** Adds a string of bulbs between two points, which sags by `sag` metres in its middle. */
export function natalFio(list: Bulb[], a: Point3, b: Point3, sag: number, spacing: number): void {
  const n = Math.max(2, Math.round(Math.hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2]) / spacing));
  for (let k = 0; k <= n; k++) {
    const u = k / n;
    const at = (i: 0 | 1 | 2) => a[i] + (b[i] - a[i]) * u;
    list.push({
      x: at(0),
      y: at(1) - 4 * sag * u * (1 - u),
      z: at(2),
      c: list.length % 4,
      tied: k > 0,
    });
  }
}

const bulbParts = once(() => ({
  bulb: new OctahedronGeometry(0.06),
  glow: new OctahedronGeometry(0.14),
  lit: new MeshBasicMaterial({ toneMapped: false }),
  haze: new MeshBasicMaterial({
    toneMapped: false,
    transparent: true,
    opacity: 0.28,
    blending: AdditiveBlending,
    depthWrite: false,
  }),
}));

/** Creates all bulbs as one instanced mesh, and their glow at night as another. */
export function createBulbs(list: readonly Bulb[]) {
  const { bulb, glow, lit, haze } = bulbParts();
  const place = new Matrix4();
  const im = new InstancedMesh(bulb, lit, list.length);
  const halo = new InstancedMesh(glow, haze, list.length);
  for (const mesh of [im, halo]) {
    mesh.frustumCulled = false;
    for (const [i, { x, y, z }] of list.entries()) {
      mesh.setMatrixAt(i, place.makeTranslation(x, y, z));
    }
  }
  return [im, halo] as const;
}

const cordMaterial = once(() => new LineBasicMaterial({ color: 0x2c4a2e }));

/** Creates the cords from which the bulbs hang. */
export function createCords(list: readonly Bulb[]): LineSegments {
  const ends = list.flatMap((bulb, i) => {
    const before = list[i - 1];
    return bulb.tied && before ? [before, bulb] : [];
  });
  const line = new BufferGeometry().setFromPoints(ends.map(({ x, y, z }) => new Vector3(x, y, z)));
  return new LineSegments(line, cordMaterial());
}

const colour = new Color();

/** Colours the bulbs for one phase of their blinking. A third is always lit, the others take turns. */
export function natalCores(
  list: readonly Bulb[],
  [im, halo]: readonly [InstancedMesh, InstancedMesh],
  fase: number,
  night: boolean,
): void {
  for (const [i, { c }] of list.entries()) {
    const lit = (i + fase) % 2 === 0 || i % 3 === 0;
    const own = NATAL_CORES[c] ?? colour;
    im.setColorAt(i, colour.copy(own).multiplyScalar(lit ? (night ? 1.35 : 1) : 0.35));
    halo.setColorAt(i, colour.copy(own).multiplyScalar(lit ? 0.7 : 0));
  }
  for (const { instanceColor } of [im, halo]) if (instanceColor) instanceColor.needsUpdate = true;
}

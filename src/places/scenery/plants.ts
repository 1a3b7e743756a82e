import { BufferGeometry, DodecahedronGeometry, Float32BufferAttribute } from 'three';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco, sharedGeometry } from '../../engine/core/shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint, type ScenePiece } from './pieces';

// Trees, bushes and rocks of open places. `random` is the place's generator, whose fixed seed makes every device build
// the same.

type Pieces = ScenePiece[];
type RandomGenerator = () => number;

const randomYaw = (random: RandomGenerator) => 6 * random();

const TREE_COLOURS = [0x2f7a4a, 0x3a9a5a, 0x2a6a58, 0x45944a];
/** Spheres of a tree's crown: radius, height, and offset in x and z. */
const CROWN_SPHERES = [
  [2, 3.6, 0, 0],
  [1.6, 5, 0.3, -0.2],
  [1.5, 4.4, -0.9, 0.6],
  [1.4, 4.2, 1, 0.5],
] as const;

export function ilhaTree(
  pieces: Pieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  fine = false,
): void {
  const bark = ilhaTint(0x5a3d26, random);
  ilhaPut(
    pieces,
    gCyl(0.45, 0.7, 3.2, 7),
    bark,
    ilhaMat(x, 1.6 * scale, z, scale, scale, scale, 0, randomYaw(random)),
  );
  for (const [radius, y, dx, dz] of CROWN_SPHERES) {
    const place = ilhaMat(
      x + dx * scale,
      y * scale,
      z + dz * scale,
      scale,
      0.85 * scale,
      scale,
      0,
      randomYaw(random),
    );
    ilhaPut(
      pieces,
      gIco(radius, fine ? 1 : 0),
      ilhaTint(pick(TREE_COLOURS, random), random),
      place,
    );
  }
}

const PINE_COLOURS = [0x2a6a48, 0x2f7a50, 0x245e40];

export function ilhaPine(
  pieces: Pieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  const yaw = randomYaw(random);
  const green = ilhaTint(pick(PINE_COLOURS, random), random);
  ilhaPut(
    pieces,
    gCyl(0.25, 0.4, 2, 6),
    ilhaTint(0x4a3220, random),
    ilhaMat(x, scale, z, scale, scale, scale, 0, yaw),
  );
  for (let k = 0; k < 3; k++) {
    const place = ilhaMat(x, (2.2 + 1.25 * k) * scale, z, scale, scale, scale, 0, yaw + k);
    ilhaPut(pieces, gCone(1.9 - 0.45 * k, 2.4, 7), green, place);
  }
}

/** Geometry of a rock with a radius of 1 m. */
export const rockGeometry = () => sharedGeometry('boulder', () => new DodecahedronGeometry(1));

export function ilhaRock(
  pieces: Pieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  moss = false,
  y = 0,
): void {
  const high = scale * (0.6 + 0.25 * random());
  const deep = scale * (0.8 + 0.4 * random());
  const tilt = () => 0.6 * (random() - 0.5);
  const place = ilhaMat(
    x,
    y + 0.35 * scale,
    z,
    scale,
    high,
    deep,
    tilt(),
    randomYaw(random),
    tilt(),
  );
  ilhaPut(
    pieces,
    rockGeometry(),
    ilhaTint(pick([0x8a867e, 0x77746c, 0x9a958a], random), random, 0.08),
    place,
  );
  if (!moss) return;
  const top = ilhaMat(
    x,
    y + 0.3 * scale + 0.8 * high,
    z,
    0.9 * scale,
    0.25 * scale,
    0.7 * scale,
    0,
    randomYaw(random),
  );
  ilhaPut(pieces, gIco(0.8, 1), ilhaTint(0x5a8a3a, random), top);
}

/** Adds a bush made of three spheres. */
export function bush(
  pieces: Pieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  for (const [dx, dz, k] of [
    [0, 0, 1],
    [0.7, 0.2, 0.72],
    [-0.6, 0.35, 0.66],
  ] as const) {
    const size = scale * k;
    const high = 0.8 * scale * k;
    const place = ilhaMat(
      x + dx * scale,
      0.6 * high,
      z + dz * scale,
      size,
      high,
      size,
      0,
      randomYaw(random),
    );
    ilhaPut(pieces, gIco(1, 1), ilhaTint(0x3f8a45, random), place);
  }
}

/** Geometry of a coconut frond, 2.4 m long in x direction, with a drooping tip and a ragged edge. */
export const ilhaFrondGeo = (): BufferGeometry =>
  sharedGeometry('frond', () => {
    const rib = (i: number) => {
      const t = i / 7;
      const wide = 0.5 * Math.sin(Math.PI * Math.min(1, 1.05 * t + 0.08)) * (i % 2 ? 0.72 : 1);
      return { x: 2.4 * t, y: 0.25 * t - 1.1 * t * t, wide };
    };
    const points: number[] = [];
    for (let i = 0; i < 7; i++) {
      const a = rib(i);
      const b = rib(i + 1);
      for (const side of [-1, 1]) {
        const edge = (p: typeof a) => [p.x, p.y + 0.22 * p.wide, side * p.wide];
        const mid = (p: typeof a) => [p.x, p.y, 0];
        const corners = [mid(a), edge(a), mid(b), mid(b), edge(a), edge(b)];
        points.push(...(side < 0 ? corners.reverse() : corners).flat());
      }
    }
    const shape = new BufferGeometry();
    shape.setAttribute('position', new Float32BufferAttribute(points, 3));
    shape.computeVertexNormals();
    return shape;
  });

const FROND_COLOURS = [0x3f9a3a, 0x5ab04a, 0x2f8a3a, 0x4aa040];

/**
 * Adds a coconut palm of height `h`, which leans in direction `dir`. Its fronds go into `leaves`, since they are
 * visible from both sides.
 */
export function ilhaPalm(
  pieces: Pieces,
  leaves: Pieces,
  ...[x, z, h, lean, dir, random]: [
    x: number,
    z: number,
    h: number,
    lean: number,
    dir: number,
    r: RandomGenerator,
  ]
): void {
  const at = (t: number) => {
    const out = lean * t * t * h;
    return [x + Math.sin(dir) * out, t * h, z + Math.cos(dir) * out] as const;
  };
  const trunk = gCyl(1, 1.12, 1, 7);
  for (let k = 0; k < 7; k++) {
    const from = at(k / 7 - 0.01);
    const to = at((k + 1) / 7 + 0.01);
    const thick = 0.27 - (0.11 * k) / 7;
    ilhaBeam(pieces, trunk, k % 2 ? 0x8a6a48 : 0xa8865a, ...from, ...to, thick);
  }
  const [tx, ty, tz] = at(1);
  ilhaPut(pieces, gIco(0.3, 1), 0x6a5a2a, ilhaMat(tx, ty, tz, 1, 0.7, 1));
  for (let k = 0; k < 3; k++) {
    const a = (k * Math.PI * 2) / 3 + dir;
    const place = ilhaMat(tx + 0.26 * Math.cos(a), ty - 0.28, tz + 0.26 * Math.sin(a));
    ilhaPut(pieces, gIco(0.17, 1), 0x5a3d1e, place);
  }
  for (let k = 0; k < 8; k++) {
    const size = 0.85 + 0.35 * random();
    const yaw = (k * Math.PI) / 4 + 0.4 * random();
    const place = ilhaMat(tx, ty, tz, size, size, size, 0, yaw, -0.1 - 0.4 * random());
    ilhaPut(leaves, ilhaFrondGeo(), ilhaTint(FROND_COLOURS[k % 4] as number, random), place);
  }
}

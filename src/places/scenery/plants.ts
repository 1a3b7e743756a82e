/*
 * Turns a position, a size and random numbers into pieces that are appended to the caller's lists
 * and become visible once those lists are merged into meshes. Plants stand on ground at y = 0;
 * only rocks accept another height. The builders draw from the generator in a fixed order, so one
 * call to `random` more or fewer changes whatever is built after it with the same generator.
 */
import { BufferGeometry, DodecahedronGeometry, Float32BufferAttribute } from 'three';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco, sharedGeometry } from '../../engine/core/shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint, type ScenePiece } from './pieces';

// Builds trees, bushes and rocks for open places. Callers pass a random generator with a fixed seed, so that every
// device builds the same plants.

type ScenePieces = ScenePiece[];
type RandomGenerator = () => number;

const randomYaw = (random: RandomGenerator) => 6 * random();

const LEAF_COLOURS = [0x2f7a4a, 0x3a9a5a, 0x2a6a58, 0x45944a];
/** Spheres of a tree's crown: radius, height, and offset in x and z. */
const CROWN_SPHERES = [
  [2, 3.6, 0, 0],
  [1.6, 5, 0.3, -0.2],
  [1.5, 4.4, -0.9, 0.6],
  [1.4, 4.2, 1, 0.5],
] as const;

/**
 * `isDetailed` only makes the crown's spheres finer and draws no random number, so a seed gives
 * the same tree either way.
 */
export function ilhaTree(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  isDetailed = false,
): void {
  const bark = ilhaTint(0x5a3d26, random);
  ilhaPut(
    pieces,
    gCyl(0.45, 0.7, 3.2, 7),
    bark,
    ilhaMat(x, 1.6 * scale, z, scale, scale, scale, 0, randomYaw(random)),
  );
  // The lowest sphere, flattened to 0.85, reaches down to 3.6 - 0.85 * 2 = 1.9 at scale 1. The
  // trunk ends at 3.2, so its top is hidden in the crown.
  for (const [radius, y, dx, dz] of CROWN_SPHERES) {
    const transform = ilhaMat(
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
      gIco(radius, isDetailed ? 1 : 0),
      ilhaTint(pick(LEAF_COLOURS, random), random),
      transform,
    );
  }
}

const PINE_COLOURS = [0x2a6a48, 0x2f7a50, 0x245e40];

export function ilhaPine(
  pieces: ScenePieces,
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
  // At scale 1, the cones are centred at 2.2, 3.45 and 4.7 and are 2.4 tall, so neighbours overlap
  // by 1.15 and leave no gap. Adding `i` to the yaw keeps their edges from lining up.
  for (let i = 0; i < 3; i++) {
    const transform = ilhaMat(x, (2.2 + 1.25 * i) * scale, z, scale, scale, scale, 0, yaw + i);
    ilhaPut(pieces, gCone(1.9 - 0.45 * i, 2.4, 7), green, transform);
  }
}

/** Geometry of a rock with a radius of 1 m. */
export const rockGeometry = () => sharedGeometry('boulder', () => new DodecahedronGeometry(1));

export function ilhaRock(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  hasMoss = false,
  y = 0,
): void {
  // Half the rock's height. It is at least 0.6 * `scale`, but the centre lies only 0.35 * `scale`
  // above `y`, so the rock's underside is sunk in the ground.
  const height = scale * (0.6 + 0.25 * random());
  const depth = scale * (0.8 + 0.4 * random());
  const randomTilt = () => 0.6 * (random() - 0.5);
  const transform = ilhaMat(
    x,
    y + 0.35 * scale,
    z,
    scale,
    height,
    depth,
    randomTilt(),
    randomYaw(random),
    randomTilt(),
  );
  ilhaPut(
    pieces,
    rockGeometry(),
    ilhaTint(pick([0x8a867e, 0x77746c, 0x9a958a], random), random, 0.08),
    transform,
  );
  // Moss draws further random numbers, so switching it on for one rock also changes what is built
  // later.
  if (!hasMoss) return;
  const mossTransform = ilhaMat(
    x,
    y + 0.3 * scale + 0.8 * height,
    z,
    0.9 * scale,
    0.25 * scale,
    0.7 * scale,
    0,
    randomYaw(random),
  );
  ilhaPut(pieces, gIco(0.8, 1), ilhaTint(0x5a8a3a, random), mossTransform);
}

/** Adds a bush made of three spheres. */
export function addBush(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  for (const [dx, dz, relativeSize] of [
    [0, 0, 1],
    [0.7, 0.2, 0.72],
    [-0.6, 0.35, 0.66],
  ] as const) {
    // Each sphere's centre is at 0.6 of its half height, so it is partly buried: at scale 1, the
    // largest one reaches from -0.32 to 1.28.
    const size = scale * relativeSize;
    const height = 0.8 * scale * relativeSize;
    const transform = ilhaMat(
      x + dx * scale,
      0.6 * height,
      z + dz * scale,
      size,
      height,
      size,
      0,
      randomYaw(random),
    );
    ilhaPut(pieces, gIco(1, 1), ilhaTint(0x3f8a45, random), transform);
  }
}

/** Geometry of a coconut frond, 2.4 m long in x direction, with a drooping tip and a ragged edge. */
export const ilhaFrondGeo = (): BufferGeometry =>
  sharedGeometry('frond', () => {
    const pointOnRib = (i: number) => {
      const share = i / 7;
      // The factor for odd points makes the edge ragged. `Math.min` closes the tip: at `i` = 7 the
      // sum is 1.13, whose sine would be negative and swap the two edges, while 1 gives a width of
      // 0.
      const halfWidth =
        0.5 * Math.sin(Math.PI * Math.min(1, 1.05 * share + 0.08)) * (i % 2 ? 0.72 : 1);
      return { x: 2.4 * share, y: 0.25 * share - 1.1 * share * share, halfWidth };
    };
    const points: number[] = [];
    for (let i = 0; i < 7; i++) {
      const start = pointOnRib(i);
      const end = pointOnRib(i + 1);
      for (const side of [-1, 1]) {
        const edgePoint = (point: typeof start) => [
          point.x,
          point.y + 0.22 * point.halfWidth,
          side * point.halfWidth,
        ];
        const ribPoint = (point: typeof start) => [point.x, point.y, 0];
        const corners = [
          ribPoint(start),
          edgePoint(start),
          ribPoint(end),
          ribPoint(end),
          edgePoint(start),
          edgePoint(end),
        ];
        // The half at negative z is a mirror image, so its corners are reversed to make the
        // triangles of both halves face up.
        points.push(...(side < 0 ? corners.reverse() : corners).flat());
      }
    }
    const geometry = new BufferGeometry();
    geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
    geometry.computeVertexNormals();
    return geometry;
  });

const FROND_COLOURS = [0x3f9a3a, 0x5ab04a, 0x2f8a3a, 0x4aa040];

/**
 * Adds a coconut palm, whose trunk curves in the direction given. Its fronds go into `leaves`, because they are visible
 * from both sides.
 */
export function ilhaPalm(
  pieces: ScenePieces,
  leaves: ScenePieces,
  ...[x, z, height, curve, direction, random]: [
    x: number,
    z: number,
    height: number,
    curve: number,
    direction: number,
    random: RandomGenerator,
  ]
): void {
  // The offset grows with the square of `share`, so the trunk starts upright and bends more
  // towards the top. With `curve` 0.3 and `height` 6, it is 0.45 halfway up and 1.8 at the top.
  const pointOnTrunk = (share: number) => {
    const offset = curve * share * share * height;
    return [
      x + Math.sin(direction) * offset,
      share * height,
      z + Math.cos(direction) * offset,
    ] as const;
  };
  const trunk = gCyl(1, 1.12, 1, 7);
  // Each segment is lengthened by 0.01 of the height at both ends, so that no gaps open at the
  // joints where the direction changes.
  for (let i = 0; i < 7; i++) {
    const from = pointOnTrunk(i / 7 - 0.01);
    const to = pointOnTrunk((i + 1) / 7 + 0.01);
    const radius = 0.27 - (0.11 * i) / 7;
    ilhaBeam(pieces, trunk, i % 2 ? 0x8a6a48 : 0xa8865a, ...from, ...to, radius);
  }
  const [topX, topY, topZ] = pointOnTrunk(1);
  ilhaPut(pieces, gIco(0.3, 1), 0x6a5a2a, ilhaMat(topX, topY, topZ, 1, 0.7, 1));
  for (let i = 0; i < 3; i++) {
    const angle = (i * Math.PI * 2) / 3 + direction;
    const transform = ilhaMat(
      topX + 0.26 * Math.cos(angle),
      topY - 0.28,
      topZ + 0.26 * Math.sin(angle),
    );
    ilhaPut(pieces, gIco(0.17, 1), 0x5a3d1e, transform);
  }
  for (let i = 0; i < 8; i++) {
    const size = 0.85 + 0.35 * random();
    const yaw = (i * Math.PI) / 4 + 0.4 * random();
    // The frond extends along x, so a negative rotation around z lowers its tip, by 0.1 to 0.5
    // radians. `ilhaMat` applies that before the yaw, so fronds droop outwards on all sides.
    const transform = ilhaMat(topX, topY, topZ, size, size, size, 0, yaw, -0.1 - 0.4 * random());
    // The 4 must match the length of `FROND_COLOURS`: with a shorter list, some fronds would get
    // an undefined colour.
    ilhaPut(leaves, ilhaFrondGeo(), ilhaTint(FROND_COLOURS[i % 4] as number, random), transform);
  }
}

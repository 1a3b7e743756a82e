import { Float32BufferAttribute, IcosahedronGeometry } from 'three';
import { pick } from '../../engine/core/random';
import { ball, gCone, gCyl, moveVertices, sharedGeometry } from '../../engine/core/shapes';
import { foliageGeometry, rockGeometry, trunkGeometry } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint, type ScenePiece } from '../scenery/pieces';
import { ilhaFrondGeo } from '../scenery/plants';

// Plants and stones of the hidden forest. `random` is a seeded generator, so that every device shows the same forest.

type ScenePieces = ScenePiece[];
type RandomGenerator = () => number;

/** Colours of the giant trees' leaves. */
const LEAF_COLOURS = [0x3f8f62, 0x4aa86c, 0x35807a, 0x56a860] as const;
/** Colours of the undergrowth. */
const UNDERGROWTH_COLOURS = [0x2c6a50, 0x2a5f5c, 0x37734c] as const;
const BARK_COLOURS = [0x6b4a34, 0x5d4436, 0x6a5240] as const;

/** Returns the geometry of a clump of leaves of radius 1: lumpy like a cauliflower, bright on top and dark below. */
export const leafClumpGeometry = () =>
  sharedGeometry('forest-leaves', () => {
    const geometry = moveVertices(new IcosahedronGeometry(1, 4), (point) => {
      const { x, y, z } = point;
      const lumps = Math.sin(5.1 * x + 1.3) * Math.sin(4.7 * y) * Math.sin(5.3 * z + 0.7);
      point.multiplyScalar(0.95 + 0.24 * lumps + 0.05 * Math.sin(23 * x + 17 * y + 29 * z));
      if (point.y < -0.5) point.y = -0.5 + 0.4 * (point.y + 0.5);
    });
    const points = geometry.getAttribute('position');
    const shades: number[] = [];
    for (let i = 0; i < points.count; i++) {
      const x = points.getX(i);
      const y = points.getY(i);
      const z = points.getZ(i);
      // darker in the gaps between the lumps
      const bulge = Math.hypot(x, Math.max(y, -0.5), z) - 0.95;
      const brightness = 0.66 + 0.36 * y + 1.5 * bulge;
      shades.push(brightness, brightness, brightness);
    }
    geometry.setAttribute('color', new Float32BufferAttribute(shades, 3));
    return geometry;
  });

/** Clumps of leaves that form the crown of a tree with a scale of 1: radius, height, x and z in metres. */
export const CROWN_CLUMPS = [
  [2, 3.6, 0, 0],
  [1.6, 5, 0.3, -0.2],
  [1.5, 4.4, -0.9, 0.6],
  [1.4, 4.2, 1, 0.5],
] as const;

/** Adds an old trunk with spreading roots. It is 4 m high if `scale` is 1, plus `extraHeight`. */
export function addGiantTrunk(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  extraHeight = 0,
): void {
  const bark = ilhaTint(pick(BARK_COLOURS, random), random);
  const angle = 6 * random();
  ilhaPut(
    pieces,
    trunkGeometry(),
    bark,
    ilhaMat(x, -0.1, z, 2.3 * scale, 4 * scale + extraHeight, 2.3 * scale, 0, angle),
  );
  for (let i = 0; i < 5; i++) {
    const rootAngle = angle + i * 1.257 + 0.4 * random();
    const distance = (1.15 + 0.5 * random()) * scale;
    const dx = Math.cos(rootAngle);
    const dz = Math.sin(rootAngle);
    const kneeDistance = 0.55 * scale;
    const jointHeight = 0.95 * scale;
    const rootEnd = [x + distance * dx, -0.06, z + distance * dz] as const;
    const knee = [x + kneeDistance * dx, 0.26 * scale, z + kneeDistance * dz] as const;
    ilhaBeam(pieces, gCyl(1, 0.45, 1, 6), bark, ...rootEnd, ...knee, 0.17 * scale);
    ilhaBeam(
      pieces,
      gCyl(0.7, 1, 1, 6),
      bark,
      ...knee,
      x + 0.2 * dx,
      jointHeight,
      z + 0.2 * dz,
      0.17 * scale,
    );
  }
}

/** Adds a giant tree. It is 6.5 m high if `scale` is 1, plus `extraHeight`. */
export function bosqueTree(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  extraHeight = 0,
): void {
  addGiantTrunk(pieces, x, z, scale, random, extraHeight);
  const angle = 6 * random();
  const cos = Math.cos(angle);
  const sin = Math.sin(angle);
  const green = pick(LEAF_COLOURS, random);
  for (const [radius, y, dx, dz] of CROWN_CLUMPS) {
    const clumpX = x + scale * (dx * cos - dz * sin);
    const clumpZ = z + scale * (dx * sin + dz * cos);
    const size = radius * scale;
    const transform = ilhaMat(
      clumpX,
      y * scale + extraHeight,
      clumpZ,
      size,
      0.85 * size,
      size,
      0,
      6 * random(),
    );
    ilhaPut(pieces, leafClumpGeometry(), ilhaTint(green, random, 0.09), transform);
  }
}

/** Adds a bush made of low clumps of leaves. */
export function addBush(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  const green = pick(UNDERGROWTH_COLOURS, random);
  for (const [dx, size] of [
    [0, 1],
    [0.85, 0.7],
    [0.95, 0.5],
  ] as const) {
    const yaw = 6 * random();
    const clumpX = x + dx * scale * Math.cos(yaw);
    const clumpZ = z + dx * scale * Math.sin(yaw);
    const width = scale * size;
    const transform = ilhaMat(clumpX, 0.3 * width, clumpZ, width, 0.8 * width, width, 0, yaw);
    ilhaPut(pieces, foliageGeometry(), ilhaTint(green, random, 0.1), transform);
  }
}

/** Adds a fern. Its fronds are visible from both sides. */
export function addFern(
  doubleSidedPieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  const angle = 6 * random();
  const green = ilhaTint(pick([0x4fae62, 0x3f9a70, 0x6ab85a], random), random);
  const frondCount = 8 + Math.floor(3 * random());
  for (let i = 0; i < frondCount; i++) {
    const size = scale * (0.3 + 0.08 * random());
    const yaw = angle + (i * 2 * Math.PI) / frondCount;
    ilhaPut(
      doubleSidedPieces,
      ilhaFrondGeo(),
      green,
      ilhaMat(x, 0.05, z, size, size, 0.5 * size, 0, yaw, 0.35),
    );
  }
}

/** Adds a tuft of grass. */
export function addGrassTuft(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
): void {
  const green = ilhaTint(pick([0x4aa45c, 0x68b860, 0x38885e], random), random, 0.08);
  for (let i = 0; i < 11; i++) {
    const yaw = 2.4 * i + random();
    const dx = Math.cos(yaw);
    const dz = Math.sin(yaw);
    const distance = scale * 0.045 * i;
    const height = scale * (0.62 - 0.032 * i) * (0.8 + 0.3 * random());
    const tip = [x + 1.9 * distance * dx, height, z + 1.9 * distance * dz] as const;
    ilhaBeam(
      pieces,
      gCone(1, 1, 3),
      green,
      x + distance * dx,
      -0.02,
      z + distance * dz,
      ...tip,
      0.05 * scale,
    );
  }
}

/** Adds a flower. Its glowing centre goes to `glowingPieces`. */
export function addFlower(
  pieces: ScenePieces,
  glowingPieces: ScenePieces,
  x: number,
  z: number,
  colour: number,
  random: RandomGenerator,
) {
  const height = 0.3 + 0.16 * random();
  ilhaPut(pieces, gCyl(0.015, 0.02, 1, 4), 0x4a9a5a, ilhaMat(x, height / 2, z, 1, height, 1));
  const angle = 6 * random();
  for (let i = 0; i < 5; i++) {
    const petalAngle = angle + i * 1.257;
    const transform = ilhaMat(
      x + 0.075 * Math.cos(petalAngle),
      height + 0.015,
      z + 0.075 * Math.sin(petalAngle),
      0.075,
      0.025,
      0.05,
      0,
      -petalAngle,
    );
    ilhaPut(pieces, ball(1, 6, 4), colour, transform);
  }
  ilhaPut(glowingPieces, ball(0.04, 6, 4), 0xfff2b0, ilhaMat(x, height + 0.035, z));
}

/** Adds a mossy stone. */
export function addMossyStone(
  pieces: ScenePieces,
  x: number,
  z: number,
  scale: number,
  random: RandomGenerator,
  y = 0,
): void {
  const angle = 6 * random();
  const height = 0.7 * scale;
  const grey = ilhaTint(pick([0x87928a, 0x77857f, 0x94998c], random), random, 0.08);
  ilhaPut(
    pieces,
    rockGeometry(),
    grey,
    ilhaMat(x, y + 0.4 * height, z, scale, height, scale, 0, angle),
  );
  // moss: the same stone again in green, slightly smaller and higher, so that it only shows on top
  const width = 0.93 * scale;
  const moss = ilhaMat(x, y + 0.475 * height, z, width, 0.93 * height, width, 0, angle);
  ilhaPut(pieces, rockGeometry(), ilhaTint(0x5f9a48, random), moss);
}

import { CylinderGeometry } from 'three';
import { gCone, gIco, sharedGeometry } from '../../engine/core/shapes';
import { foliageGeometry, rockGeometry } from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import {
  pointOnPolyline,
  segmentDirection,
  VALE_LAGOA,
  VALE_POCO,
  VALE_PRACA,
  VALE_RIO_W,
  VALE_RIOS,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  valeE,
  valeEll,
  valeNoTunel,
  valeRioD,
  valeTrilhaD,
} from '../shape';

const PETAL_COLOURS = [0xff7fa6, 0xffd95a, 0xffffff, 0xb48af0, 0xff8a5a];

const isOpenGround = (x: number, z: number) =>
  valeE(x, z) < 0.88 &&
  valeRioD(x, z) > 2.9 &&
  valeTrilhaD(x, z) > 1.4 &&
  Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) > 7.5 &&
  valeEll(x, z, VALE_SERRA) > 1.08 &&
  valeEll(x, z, VALE_LAGOA) > 1.1 &&
  valeEll(x, z, VALE_POCO) > 1.1 &&
  !valeNoTunel(x, z);

/** Scatters grass, flowers and low bushes over the valley. */
export function addPlants(site: Site): void {
  const { random } = site;
  for (let i = 0; i < 900; i++) {
    const x = VALE_RX * (2 * random() - 1);
    const z = VALE_RZ * (2 * random() - 1);
    if (!isOpenGround(x, z)) continue;
    const randomValue = random();
    if (randomValue < 0.45) addTuft(site, x, z);
    else if (randomValue < 0.8) addFlowers(site, x, z, PETAL_COLOURS[i % 5] as number);
    else addLowBush(site, x, z, 0.35 + 0.3 * random());
  }
}

function addTuft({ doubleSidedPieces, random }: Site, x: number, z: number) {
  for (let i = 0; i < 5; i++) {
    const height = 0.28 + 0.26 * random();
    const leanAngle = 0.7 * (random() - 0.5);
    const transform = ilhaMat(
      x + 0.3 * (random() - 0.5),
      0.45 * height,
      z + 0.3 * (random() - 0.5),
      1,
      height,
      0.5,
      leanAngle,
      6 * random(),
      leanAngle,
    );
    ilhaPut(
      doubleSidedPieces,
      gCone(0.06, 1, 3),
      ilhaTint(i % 2 ? 0x5c9a38 : 0x86c04e, random),
      transform,
    );
  }
}

/** Adds a patch of flowers in one colour. */
function addFlowers({ pieces, random }: Site, x: number, z: number, petalColour: number) {
  for (let i = 0; i < 6; i++) {
    const angle = 2.4 * i + random();
    const distance = 0.26 * Math.sqrt(i) + 0.1 * random();
    const flowerX = x + distance * Math.cos(angle);
    const flowerZ = z + distance * Math.sin(angle);
    const height = 0.22 + 0.16 * random();
    ilhaPut(
      pieces,
      gCone(0.1, 1, 4),
      0x5c9a3a,
      ilhaMat(flowerX, height / 2, flowerZ, 1, height, 1),
    );
    ilhaPut(
      pieces,
      gIco(0.09, 0),
      petalColour,
      ilhaMat(flowerX, height + 0.02, flowerZ, 1, 0.7, 1, 0, 6 * random()),
    );
  }
}

function addLowBush({ pieces, random }: Site, x: number, z: number, size: number) {
  for (const [dx, dz, scale] of [
    [0, 0, 1],
    [0.75, 0.2, 0.7],
    [-0.6, 0.35, 0.62],
  ] as const) {
    const transform = ilhaMat(
      x + dx * size,
      0.4 * size * scale,
      z + dz * size,
      size * scale,
      0.85 * size * scale,
      size * scale,
      0,
      6 * random(),
    );
    ilhaPut(
      pieces,
      foliageGeometry(),
      ilhaTint(scale === 1 ? 0x5a9c3a : 0x70b048, random),
      transform,
    );
  }
}

/** Adds pebbles on the banks, with reeds between them. */
export function addPebbles({ pieces, doubleSidedPieces, random }: Site): void {
  for (const stream of VALE_RIOS) {
    for (let i = 0; i + 1 < stream.length; i++) {
      const [directionX, directionZ] = segmentDirection(stream, i);
      for (let pebbleIndex = 0; pebbleIndex < 4; pebbleIndex++) {
        const [middleX, middleZ] = pointOnPolyline(stream, i, random());
        const side = random() < 0.5 ? -1 : 1;
        const offset = side * (VALE_RIO_W + 0.4);
        const x = middleX - directionZ * offset;
        const z = middleZ + directionX * offset;
        const size = 0.22 + 0.3 * random();
        const hasReeds = random() < 0.5;
        if (valeE(x, z) > 0.93 || valeRioD(x, z) < VALE_RIO_W + 0.2) continue;
        ilhaPut(
          pieces,
          rockGeometry(),
          ilhaTint(0xaaa396, random, 0.1),
          ilhaMat(x, 0.06, z, size, 0.7 * size, size, 0, 6 * random()),
        );
        if (!hasReeds) continue;
        for (let reedIndex = 0; reedIndex < 7; reedIndex++) {
          const height = 0.7 + 0.7 * random();
          const reedX = x + 0.5 * (random() - 0.5);
          const reedZ = z + 0.5 * (random() - 0.5);
          const leanAngle = 0.24 * (random() - 0.5);
          ilhaPut(
            doubleSidedPieces,
            gCone(0.05, 1, 3),
            0x6fa848,
            ilhaMat(reedX, height / 2, reedZ, 1, height, 0.5, leanAngle, 0, leanAngle),
          );
          if (reedIndex % 3) continue;
          ilhaPut(
            pieces,
            gIco(0.07, 0),
            0x7a4e2c,
            ilhaMat(reedX, height, reedZ, 0.8, 2.4, 0.8, leanAngle, 0, leanAngle),
          );
        }
      }
    }
  }
}

/** Adds water lilies in two groups on the lagoon, away from the current. */
export function addLilies({ pieces, random }: Site): void {
  for (let lilyIndex = 0; lilyIndex < 34; lilyIndex++) {
    const angle = (lilyIndex % 2 ? 2.2 : 5.6) + 1.3 * (random() - 0.5);
    const distance = 0.5 + 0.38 * random();
    const x = VALE_LAGOA.x + VALE_LAGOA.radiusX * distance * Math.cos(angle);
    const z = VALE_LAGOA.z + VALE_LAGOA.radiusZ * distance * Math.sin(angle);
    const size = 0.26 + 0.22 * random();
    ilhaPut(
      pieces,
      lilyPadGeometry(),
      ilhaTint(0x4f9a4a, random, 0.1),
      ilhaMat(x, -0.16, z, size, 1, size, 0, 6 * random()),
    );
    if (lilyIndex % 3) continue;
    for (let petalIndex = 0; petalIndex < 6; petalIndex++) {
      const petalX = x + 0.09 * Math.cos(1.05 * petalIndex);
      const petalZ = z + 0.09 * Math.sin(1.05 * petalIndex);
      const petalTransform = ilhaMat(
        petalX,
        -0.05,
        petalZ,
        0.6,
        1.4,
        0.6,
        0.5 * Math.sin(1.05 * petalIndex),
        0,
        -0.5 * Math.cos(1.05 * petalIndex),
      );
      ilhaPut(pieces, gIco(0.09, 0), petalIndex % 2 ? 0xffc2dc : 0xfff0f6, petalTransform);
    }
    ilhaPut(pieces, gIco(0.05, 0), 0xffd34e, ilhaMat(x, 0, z));
  }
}

/** Geometry of a round leaf with a notch. */
const lilyPadGeometry = () =>
  sharedGeometry('lily-pad', () => new CylinderGeometry(1, 0.96, 0.03, 11, 1, false, 0.25, 5.8));

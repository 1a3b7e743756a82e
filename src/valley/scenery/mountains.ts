import { lerp } from '../../engine/core/maths';
import {
  cragGeometry,
  foliageGeometry,
  pineTierGeometry,
  rockGeometry,
} from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import { addBush } from '../../places/scenery/plants';
import type { Site } from '../../places/scenery/site';
import { outlinePoint, VALE_RIO_W, VALE_SERRA, VALE_T, valeRioD } from '../shape';
import { valleyVeins } from '../veins';

const ROCK_COLOURS = [0x9c958a, 0x8d877c, 0xa59c8c, 0x857f78];
const MEADOW_COLOURS = [0x7ab04a, 0x6aa144, 0x88bc56];

/** Height in metres from which a rock can have a pine. On a lower one, the pine would hide a player in front of it. */
const MIN_HEIGHT_WITH_PINE = 3;

/** Adds a rock; width and height are in metres. With `hasGrass`, it has grass on top, and sometimes a pine. */
export function addCrag(
  { pieces, random }: Site,
  x: number,
  z: number,
  width: number,
  height: number,
  hasGrass = true,
): void {
  const yaw = 6 * random();
  const rockColour = ilhaTint(ROCK_COLOURS[Math.floor(4 * random())] as number, random, 0.06);
  ilhaPut(
    pieces,
    cragGeometry(),
    rockColour,
    ilhaMat(x, -0.4, z, width / 2, height + 0.4, width / 2, 0, yaw),
  );
  if (!hasGrass) return;
  const grassColour = ilhaTint(MEADOW_COLOURS[Math.floor(3 * random())] as number, random, 0.05);
  ilhaPut(
    pieces,
    foliageGeometry(),
    grassColour,
    ilhaMat(x, 0.97 * height, z, 0.34 * width, 0.07 * height + 0.3, 0.34 * width, 0, yaw),
  );
  if (random() > 0.55) return;
  const size = 0.8 + 0.5 * random();
  const pineX = x + width * 0.12 * (random() - 0.5);
  const pineZ = z + width * 0.12 * (random() - 0.5);
  if (height < MIN_HEIGHT_WITH_PINE) return;
  for (let tier = 0; tier < 3; tier++) {
    const tierWidth = (1.3 - 0.36 * tier) * size;
    const transform = ilhaMat(
      pineX,
      height + (0.3 + 1.05 * tier) * size,
      pineZ,
      tierWidth,
      1.8 * size,
      tierWidth,
      0,
      2 * tier,
    );
    ilhaPut(pieces, pineTierGeometry(), [0x2f7446, 0x388050, 0x43905a][tier] as number, transform);
  }
}

/** Adds a mountain that narrows to a pale top. */
function addPeak(
  { pieces, random }: Site,
  x: number,
  z: number,
  width: number,
  height: number,
): void {
  const rockColour = ilhaTint(ROCK_COLOURS[Math.floor(4 * random())] as number, random, 0.06);
  for (const [bottomShare, topShare, widthShare, colour] of [
    [-0.03, 0.72, 0.52, rockColour],
    [0.5, 0.93, 0.36, rockColour],
    [0.8, 1.04, 0.2, 0xe9eef2],
  ] as const) {
    const transform = ilhaMat(
      x,
      bottomShare * height,
      z,
      widthShare * width,
      (topShare - bottomShare) * height,
      widthShare * width,
      0,
      6 * random(),
    );
    ilhaPut(pieces, cragGeometry(), colour, transform);
  }
}

/** Builds the ridge in the north, highest at the waterfall, with terraces in front and boulders at its foot. */
export function addRidge(site: Site): void {
  const { random, randomBetween } = site;
  for (let i = 0; i < 26; i++) {
    const ridgePosition = i / 25;
    const x = -41.8 + 83.6 * ridgePosition + randomBetween(-2, 2);
    const height = 6 + 9 * Math.sin(Math.PI * ridgePosition) + 4 * random();
    const z = randomBetween(-59, -53);
    const width = randomBetween(5, 9);
    if (height > 13) addPeak(site, x, z, 1.5 * width, 0.9 * height);
    else addCrag(site, x, z, 1.5 * width, 0.9 * height);
  }
  for (let i = 0; i < 17; i++) {
    const ridgePosition = i / 16;
    const x = -37 + 74 * ridgePosition + randomBetween(-1, 1);
    if (Math.abs(x) < 7) continue;
    const depth = VALE_SERRA.radiusZ * Math.sqrt(1 - (x / VALE_SERRA.radiusX) ** 2);
    addCrag(
      site,
      x,
      VALE_SERRA.z + 0.5 * depth,
      randomBetween(5, 7.5),
      2.5 + 5 * Math.sin(Math.PI * ridgePosition) * random() + 1,
    );
  }
  // the rocks from which the waterfall falls
  for (const [x, z, width, height] of [
    [0, -45.6, 9, 12.9],
    [-6.4, -44.6, 8, 13.6],
    [6.6, -44.8, 8, 12.4],
    [-4.6, -41.9, 3.6, 8.6],
    [4.8, -41.9, 3.8, 6.6],
  ] as const) {
    addCrag(site, x, z, width, height, x !== 0);
  }
  for (let i = 0; i < 40; i++) {
    const x = randomBetween(-40, 40);
    const depth = VALE_SERRA.radiusZ * Math.sqrt(1 - (x / VALE_SERRA.radiusX) ** 2);
    const z = VALE_SERRA.z + 0.85 * depth + 1.5 * random();
    const size = randomBetween(0.7, 1.7);
    if (Math.abs(x) < 7 || hidesVein(x, z, size)) continue;
    addBoulder(site, x, z, size);
  }
}

/** True if a boulder would hide one of the veins at the ridge's foot. */
const hidesVein = (x: number, z: number, boulderSize: number) =>
  valleyVeins.some(([, veinX, veinZ]) => Math.hypot(x - veinX, z - veinZ) < boulderSize + 1.6);

function addBoulder({ pieces, random }: Site, x: number, z: number, size: number): void {
  const transform = ilhaMat(
    x,
    0.3 * size,
    z,
    size,
    (0.7 + 0.3 * random()) * size,
    size * (0.8 + 0.4 * random()),
    0,
    6 * random(),
  );
  ilhaPut(pieces, rockGeometry(), ilhaTint(0xa39c90, random, 0.08), transform);
}

/** True if a rock would block neither the tunnel's exit nor the gorge through which the stream flows out. */
const keepsExitsFree = (x: number, z: number, width: number, row: number) =>
  (row < 2
    ? Math.abs(x - VALE_T.x) > 4.2 + width / 2
    : Math.abs(x - VALE_T.x) > 2 + width / 2 || z > 62) && valeRioD(x, z) > VALE_RIO_W + width / 2;

/**
 * Builds the mountain between the valley and the farm: three rows of rocks, each higher than the one in front. The first
 * two are so low that the camera, which stands south of the player, can see a player in front of them.
 */
export function addMountainWall(site: Site): void {
  const { pieces, random, randomBetween } = site;
  for (let angle = 0; angle < Math.PI; angle += 0.045) {
    if (outlinePoint(angle).z < 10) continue;
    for (const [row, [outlineScale, minWidth, minHeight, maxHeight]] of (
      [
        [1, 4.5, 1.6, 2.5],
        [1.13, 6.5, 4, 6],
        [1.28, 8, 11.2, 15.2],
      ] as const
    ).entries()) {
      const { x, z } = outlinePoint(angle, outlineScale);
      const rockX = x + randomBetween(-1, 1);
      const rockZ = z + randomBetween(-1, 1);
      const width = minWidth + 2.5 * random();
      const height = lerp(minHeight, maxHeight, random());
      const hasBush = random() < 0.5;
      if (!keepsExitsFree(rockX, rockZ, width, row)) continue;
      addCrag(site, rockX, rockZ, width, height);
      if (row || !hasBush) continue;
      const bushPos = outlinePoint(angle, outlineScale - 0.05);
      addBush(pieces, bushPos.x, bushPos.z, randomBetween(0.5, 0.9), random);
    }
  }
}

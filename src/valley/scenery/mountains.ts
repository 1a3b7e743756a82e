import { cragShape, crownShape, rockShape, tierShape } from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import { bush } from '../../places/scenery/plants';
import type { Site } from '../../places/scenery/site';
import { outlinePoint, VALE_RIO_W, VALE_SERRA, VALE_T, valeRioD } from '../shape';
import { valleyVeins } from '../veins';

const ROCK = [0x9c958a, 0x8d877c, 0xa59c8c, 0x857f78];
const MEADOW = [0x7ab04a, 0x6aa144, 0x88bc56];

/** Adds a rock; width and height are in metres. If `green`, it has grass on top, and sometimes a pine. */
export function addCrag(
  { P, r }: Site,
  x: number,
  z: number,
  width: number,
  height: number,
  green = true,
): void {
  const yaw = 6 * r();
  const rock = ilhaTint(ROCK[Math.floor(4 * r())] as number, r, 0.06);
  ilhaPut(P, cragShape(), rock, ilhaMat(x, -0.4, z, width / 2, height + 0.4, width / 2, 0, yaw));
  if (!green) return;
  const top = ilhaTint(MEADOW[Math.floor(3 * r())] as number, r, 0.05);
  ilhaPut(
    P,
    crownShape(),
    top,
    ilhaMat(x, 0.97 * height, z, 0.34 * width, 0.07 * height + 0.3, 0.34 * width, 0, yaw),
  );
  if (r() > 0.55) return;
  const size = 0.8 + 0.5 * r();
  const px = x + width * 0.12 * (r() - 0.5);
  const pz = z + width * 0.12 * (r() - 0.5);
  for (let k = 0; k < 3; k++) {
    const wide = (1.3 - 0.36 * k) * size;
    const at = ilhaMat(px, height + (0.3 + 1.05 * k) * size, pz, wide, 1.8 * size, wide, 0, 2 * k);
    ilhaPut(P, tierShape(), [0x2f7446, 0x388050, 0x43905a][k] as number, at);
  }
}

/** Adds a mountain that narrows to a pale top. */
function addPeak({ P, r }: Site, x: number, z: number, width: number, height: number): void {
  const rock = ilhaTint(ROCK[Math.floor(4 * r())] as number, r, 0.06);
  for (const [from, to, wide, colour] of [
    [-0.03, 0.72, 0.52, rock],
    [0.5, 0.93, 0.36, rock],
    [0.8, 1.04, 0.2, 0xe9eef2],
  ] as const) {
    const at = ilhaMat(
      x,
      from * height,
      z,
      wide * width,
      (to - from) * height,
      wide * width,
      0,
      6 * r(),
    );
    ilhaPut(P, cragShape(), colour, at);
  }
}

/** Builds the ridge in the north, highest at the waterfall, with terraces in front and boulders at its foot. */
export function addRidge(site: Site): void {
  const { r, between } = site;
  for (let k = 0; k < 26; k++) {
    const t = k / 25;
    const x = -41.8 + 83.6 * t + between(-2, 2);
    const height = 6 + 9 * Math.sin(Math.PI * t) + 4 * r();
    const z = between(-59, -53);
    const width = between(5, 9);
    if (height > 13) addPeak(site, x, z, 1.5 * width, 0.9 * height);
    else addCrag(site, x, z, 1.5 * width, 0.9 * height);
  }
  for (let k = 0; k < 17; k++) {
    const t = k / 16;
    const x = -37 + 74 * t + between(-1, 1);
    if (Math.abs(x) < 7) continue;
    const deep = VALE_SERRA.rz * Math.sqrt(1 - (x / VALE_SERRA.rx) ** 2);
    addCrag(
      site,
      x,
      VALE_SERRA.z + 0.5 * deep,
      between(5, 7.5),
      2.5 + 5 * Math.sin(Math.PI * t) * r() + 1,
    );
  }
  // the rocks that the waterfall comes down from
  for (const [x, z, width, height] of [
    [0, -45.6, 9, 12.9],
    [-6.4, -44.6, 8, 13.6],
    [6.6, -44.8, 8, 12.4],
    [-4.6, -41.9, 3.6, 8.6],
    [4.8, -41.9, 3.8, 6.6],
  ] as const) {
    addCrag(site, x, z, width, height, x !== 0);
  }
  for (let k = 0; k < 40; k++) {
    const x = between(-40, 40);
    const deep = VALE_SERRA.rz * Math.sqrt(1 - (x / VALE_SERRA.rx) ** 2);
    const z = VALE_SERRA.z + 0.85 * deep + 1.5 * r();
    const size = between(0.7, 1.7);
    if (Math.abs(x) < 7 || hidesVein(x, z, size)) continue;
    addBoulder(site, x, z, size);
  }
}

/** True if a boulder would hide one of the veins at the ridge's foot. */
const hidesVein = (x: number, z: number, wide: number) =>
  valleyVeins.some(([, vx, vz]) => Math.hypot(x - vx, z - vz) < wide + 1.6);

export function addBoulder({ P, r }: Site, x: number, z: number, size: number): void {
  const at = ilhaMat(
    x,
    0.3 * size,
    z,
    size,
    (0.7 + 0.3 * r()) * size,
    size * (0.8 + 0.4 * r()),
    0,
    6 * r(),
  );
  ilhaPut(P, rockShape(), ilhaTint(0xa39c90, r, 0.08), at);
}

/** True if a rock leaves the tunnel's exit free, and the gorge through which the stream flows out. */
const leavesWayFree = (x: number, z: number, width: number, row: number) =>
  (row < 2
    ? Math.abs(x - VALE_T.x) > 4.2 + width / 2
    : Math.abs(x - VALE_T.x) > 2 + width / 2 || z > 62) && valeRioD(x, z) > VALE_RIO_W + width / 2;

/** Builds the mountain between the valley and the farm: three rows of rocks, each higher than the one in front. */
export function addMountainWall(site: Site): void {
  const { P, r, between } = site;
  for (let angle = 0; angle < Math.PI; angle += 0.045) {
    if (outlinePoint(angle).z < 10) continue;
    for (const [row, [out, wide, high]] of (
      [
        [1, 4.5, 7],
        [1.13, 6.5, 11],
        [1.28, 8, 14],
      ] as const
    ).entries()) {
      const { x, z } = outlinePoint(angle, out);
      const cx = x + between(-1, 1);
      const cz = z + between(-1, 1);
      const width = wide + 2.5 * r();
      const height = 0.8 * (high + 5 * r());
      const bushy = r() < 0.5;
      if (!leavesWayFree(cx, cz, width, row)) continue;
      addCrag(site, cx, cz, width, height);
      if (row || !bushy) continue;
      const foot = outlinePoint(angle, out - 0.05);
      bush(P, foot.x, foot.z, between(0.5, 0.9), r);
    }
  }
}

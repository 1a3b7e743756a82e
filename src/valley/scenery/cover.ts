import { CylinderGeometry } from 'three';
import { gCone, gIco, sharedGeometry } from '../../engine/core/shapes';
import { crownShape, rockShape } from '../../engine/world/wild-shapes';
import { ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import {
  pointOnWay,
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
  wayDirection,
} from '../shape';

const PETAL_COLOURS = [0xff7fa6, 0xffd95a, 0xffffff, 0xb48af0, 0xff8a5a];

const isOpen = (x: number, z: number) =>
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
  const { r } = site;
  for (let k = 0; k < 900; k++) {
    const x = VALE_RX * (2 * r() - 1);
    const z = VALE_RZ * (2 * r() - 1);
    if (!isOpen(x, z)) continue;
    const kind = r();
    if (kind < 0.45) addTuft(site, x, z);
    else if (kind < 0.8) addFlowers(site, x, z, PETAL_COLOURS[k % 5] as number);
    else addLowBush(site, x, z, 0.35 + 0.3 * r());
  }
}

function addTuft({ L, r }: Site, x: number, z: number) {
  for (let k = 0; k < 5; k++) {
    const high = 0.28 + 0.26 * r();
    const lean = 0.7 * (r() - 0.5);
    const at = ilhaMat(
      x + 0.3 * (r() - 0.5),
      0.45 * high,
      z + 0.3 * (r() - 0.5),
      1,
      high,
      0.5,
      lean,
      6 * r(),
      lean,
    );
    ilhaPut(L, gCone(0.06, 1, 3), ilhaTint(k % 2 ? 0x5c9a38 : 0x86c04e, r), at);
  }
}

/** Adds a patch of flowers in one colour. */
function addFlowers({ P, r }: Site, x: number, z: number, petal: number) {
  for (let k = 0; k < 6; k++) {
    const angle = 2.4 * k + r();
    const far = 0.26 * Math.sqrt(k) + 0.1 * r();
    const px = x + far * Math.cos(angle);
    const pz = z + far * Math.sin(angle);
    const high = 0.22 + 0.16 * r();
    ilhaPut(P, gCone(0.1, 1, 4), 0x5c9a3a, ilhaMat(px, high / 2, pz, 1, high, 1));
    ilhaPut(P, gIco(0.09, 0), petal, ilhaMat(px, high + 0.02, pz, 1, 0.7, 1, 0, 6 * r()));
  }
}

function addLowBush({ P, r }: Site, x: number, z: number, s: number) {
  for (const [dx, dz, k] of [
    [0, 0, 1],
    [0.75, 0.2, 0.7],
    [-0.6, 0.35, 0.62],
  ] as const) {
    const at = ilhaMat(x + dx * s, 0.4 * s * k, z + dz * s, s * k, 0.85 * s * k, s * k, 0, 6 * r());
    ilhaPut(P, crownShape(), ilhaTint(k === 1 ? 0x5a9c3a : 0x70b048, r), at);
  }
}

/** Adds pebbles on the banks, with reeds between them. */
export function addPebbles({ P, L, r }: Site): void {
  for (const way of VALE_RIOS) {
    for (let i = 0; i + 1 < way.length; i++) {
      const [ux, uz] = wayDirection(way, i);
      for (let k = 0; k < 4; k++) {
        const [mx, mz] = pointOnWay(way, i, r());
        const side = r() < 0.5 ? -1 : 1;
        const off = side * (VALE_RIO_W + 0.4);
        const x = mx - uz * off;
        const z = mz + ux * off;
        const s = 0.22 + 0.3 * r();
        const reeds = r() < 0.5;
        if (valeE(x, z) > 0.93 || valeRioD(x, z) < VALE_RIO_W + 0.2) continue;
        ilhaPut(
          P,
          rockShape(),
          ilhaTint(0xaaa396, r, 0.1),
          ilhaMat(x, 0.06, z, s, 0.7 * s, s, 0, 6 * r()),
        );
        if (!reeds) continue;
        for (let n = 0; n < 7; n++) {
          const high = 0.7 + 0.7 * r();
          const px = x + 0.5 * (r() - 0.5);
          const pz = z + 0.5 * (r() - 0.5);
          const lean = 0.24 * (r() - 0.5);
          ilhaPut(
            L,
            gCone(0.05, 1, 3),
            0x6fa848,
            ilhaMat(px, high / 2, pz, 1, high, 0.5, lean, 0, lean),
          );
          if (n % 3) continue;
          ilhaPut(P, gIco(0.07, 0), 0x7a4e2c, ilhaMat(px, high, pz, 0.8, 2.4, 0.8, lean, 0, lean));
        }
      }
    }
  }
}

/** Adds water lilies in two groups on the lagoon, away from the current. */
export function addLilies({ P, r }: Site): void {
  for (let k = 0; k < 34; k++) {
    const angle = (k % 2 ? 2.2 : 5.6) + 1.3 * (r() - 0.5);
    const far = 0.5 + 0.38 * r();
    const x = VALE_LAGOA.x + VALE_LAGOA.rx * far * Math.cos(angle);
    const z = VALE_LAGOA.z + VALE_LAGOA.rz * far * Math.sin(angle);
    const size = 0.26 + 0.22 * r();
    ilhaPut(
      P,
      leafPad(),
      ilhaTint(0x4f9a4a, r, 0.1),
      ilhaMat(x, -0.16, z, size, 1, size, 0, 6 * r()),
    );
    if (k % 3) continue;
    for (let n = 0; n < 6; n++) {
      const px = x + 0.09 * Math.cos(1.05 * n);
      const pz = z + 0.09 * Math.sin(1.05 * n);
      const petal = ilhaMat(
        px,
        -0.05,
        pz,
        0.6,
        1.4,
        0.6,
        0.5 * Math.sin(1.05 * n),
        0,
        -0.5 * Math.cos(1.05 * n),
      );
      ilhaPut(P, gIco(0.09, 0), n % 2 ? 0xffc2dc : 0xfff0f6, petal);
    }
    ilhaPut(P, gIco(0.05, 0), 0xffd34e, ilhaMat(x, 0, z));
  }
}

/** Geometry of a round leaf with a notch. */
const leafPad = () =>
  sharedGeometry('lily-pad', () => new CylinderGeometry(1, 0.96, 0.03, 11, 1, false, 0.25, 5.8));

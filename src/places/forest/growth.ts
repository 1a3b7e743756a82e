import { Float32BufferAttribute, IcosahedronGeometry } from 'three';
import { pick } from '../../engine/core/random';
import { ball, bent, gCone, gCyl, shared } from '../../engine/core/shapes';
import { crownShape, rockShape, trunkShape } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint, type ScenePiece } from '../scenery/pieces';
import { ilhaFrondGeo } from '../scenery/plants';

// Plants and stones of the hidden forest. `random` is seeded, so that every device shows the same.

type Pieces = ScenePiece[];
type Chance = () => number;

/** Colours of the giant trees' leaves. */
const GREENS = [0x3f8f62, 0x4aa86c, 0x35807a, 0x56a860] as const;
/** Colours of the undergrowth. */
const SHADE = [0x2c6a50, 0x2a5f5c, 0x37734c] as const;
const BARK = [0x6b4a34, 0x5d4436, 0x6a5240] as const;

/** Returns the shape of a clump of leaves of radius 1: uneven like a cauliflower, bright on top and dark below. */
export const leafShape = () =>
  shared('forest-leaves', () => {
    const shape = bent(new IcosahedronGeometry(1, 4), (at) => {
      const { x, y, z } = at;
      const lumps = Math.sin(5.1 * x + 1.3) * Math.sin(4.7 * y) * Math.sin(5.3 * z + 0.7);
      at.multiplyScalar(0.95 + 0.24 * lumps + 0.05 * Math.sin(23 * x + 17 * y + 29 * z));
      if (at.y < -0.5) at.y = -0.5 + 0.4 * (at.y + 0.5);
    });
    const points = shape.getAttribute('position');
    const shades: number[] = [];
    for (let i = 0; i < points.count; i++) {
      const x = points.getX(i);
      const y = points.getY(i);
      const z = points.getZ(i);
      // darker in the gaps between the lumps
      const deep = Math.hypot(x, Math.max(y, -0.5), z) - 0.95;
      const light = 0.66 + 0.36 * y + 1.5 * deep;
      shades.push(light, light, light);
    }
    shape.setAttribute('color', new Float32BufferAttribute(shades, 3));
    return shape;
  });

/** Clumps of leaves of a tree of size 1: radius, height, x and z. */
export const CROWN = [
  [2, 3.6, 0, 0],
  [1.6, 5, 0.3, -0.2],
  [1.5, 4.4, -0.9, 0.6],
  [1.4, 4.2, 1, 0.5],
] as const;

/** Adds an old trunk with spreading roots. It is 4 m high at size 1, plus `extraHeight`. */
export function giantTrunk(P: Pieces, x: number, z: number, s: number, r: Chance, more = 0): void {
  const bark = ilhaTint(pick(BARK, r), r);
  const turn = 6 * r();
  ilhaPut(P, trunkShape(), bark, ilhaMat(x, -0.1, z, 2.3 * s, 4 * s + more, 2.3 * s, 0, turn));
  for (let k = 0; k < 5; k++) {
    const a = turn + k * 1.257 + 0.4 * r();
    const far = (1.15 + 0.5 * r()) * s;
    const dx = Math.cos(a);
    const dz = Math.sin(a);
    const foot = 0.55 * s;
    const top = 0.95 * s;
    const root = [x + far * dx, -0.06, z + far * dz] as const;
    const knee = [x + foot * dx, 0.26 * s, z + foot * dz] as const;
    ilhaBeam(P, gCyl(1, 0.45, 1, 6), bark, ...root, ...knee, 0.17 * s);
    ilhaBeam(P, gCyl(0.7, 1, 1, 6), bark, ...knee, x + 0.2 * dx, top, z + 0.2 * dz, 0.17 * s);
  }
}

/** Adds a giant tree. It is 6.5 m high at size 1, plus `extraHeight`. */
export function bosqueTree(P: Pieces, x: number, z: number, s: number, r: Chance, more = 0): void {
  giantTrunk(P, x, z, s, r, more);
  const turn = 6 * r();
  const cos = Math.cos(turn);
  const sin = Math.sin(turn);
  const green = pick(GREENS, r);
  for (const [radius, y, dx, dz] of CROWN) {
    const cx = x + s * (dx * cos - dz * sin);
    const cz = z + s * (dx * sin + dz * cos);
    const size = radius * s;
    const place = ilhaMat(cx, y * s + more, cz, size, 0.85 * size, size, 0, 6 * r());
    ilhaPut(P, leafShape(), ilhaTint(green, r, 0.09), place);
  }
}

/** Adds a bush made of low clumps of leaves. */
export function bush(P: Pieces, x: number, z: number, s: number, r: Chance): void {
  const green = pick(SHADE, r);
  for (const [dx, size] of [
    [0, 1],
    [0.85, 0.7],
    [0.95, 0.5],
  ] as const) {
    const a = 6 * r();
    const bx = x + dx * s * Math.cos(a);
    const bz = z + dx * s * Math.sin(a);
    const wide = s * size;
    const place = ilhaMat(bx, 0.3 * wide, bz, wide, 0.8 * wide, wide, 0, a);
    ilhaPut(P, crownShape(), ilhaTint(green, r, 0.1), place);
  }
}

/** Adds a fern to the list of leaves. */
export function fern(leaves: Pieces, x: number, z: number, s: number, r: Chance): void {
  const turn = 6 * r();
  const green = ilhaTint(pick([0x4fae62, 0x3f9a70, 0x6ab85a], r), r);
  const count = 8 + Math.floor(3 * r());
  for (let k = 0; k < count; k++) {
    const size = s * (0.3 + 0.08 * r());
    const yaw = turn + (k * 2 * Math.PI) / count;
    ilhaPut(
      leaves,
      ilhaFrondGeo(),
      green,
      ilhaMat(x, 0.05, z, size, size, 0.5 * size, 0, yaw, 0.35),
    );
  }
}

/** Adds a tuft of grass. */
export function tuft(P: Pieces, x: number, z: number, s: number, r: Chance): void {
  const green = ilhaTint(pick([0x4aa45c, 0x68b860, 0x38885e], r), r, 0.08);
  for (let k = 0; k < 11; k++) {
    const a = 2.4 * k + r();
    const dx = Math.cos(a);
    const dz = Math.sin(a);
    const out = s * 0.045 * k;
    const high = s * (0.62 - 0.032 * k) * (0.8 + 0.3 * r());
    const tip = [x + 1.9 * out * dx, high, z + 1.9 * out * dz] as const;
    ilhaBeam(P, gCone(1, 1, 3), green, x + out * dx, -0.02, z + out * dz, ...tip, 0.05 * s);
  }
}

/** Adds a flower. Its glowing centre goes to `glowingPieces`. */
export function flower(P: Pieces, G: Pieces, x: number, z: number, colour: number, r: Chance) {
  const high = 0.3 + 0.16 * r();
  ilhaPut(P, gCyl(0.015, 0.02, 1, 4), 0x4a9a5a, ilhaMat(x, high / 2, z, 1, high, 1));
  const turn = 6 * r();
  for (let k = 0; k < 5; k++) {
    const a = turn + k * 1.257;
    const place = ilhaMat(
      x + 0.075 * Math.cos(a),
      high + 0.015,
      z + 0.075 * Math.sin(a),
      0.075,
      0.025,
      0.05,
      0,
      -a,
    );
    ilhaPut(P, ball(1, 6, 4), colour, place);
  }
  ilhaPut(G, ball(0.04, 6, 4), 0xfff2b0, ilhaMat(x, high + 0.035, z));
}

/** Adds a mossy stone. */
export function mossyStone(P: Pieces, x: number, z: number, s: number, r: Chance, y = 0): void {
  const turn = 6 * r();
  const high = 0.7 * s;
  const grey = ilhaTint(pick([0x87928a, 0x77857f, 0x94998c], r), r, 0.08);
  ilhaPut(P, rockShape(), grey, ilhaMat(x, y + 0.4 * high, z, s, high, s, 0, turn));
  // moss: the same stone again in green, slightly smaller and higher, so that it only shows on top
  const wide = 0.93 * s;
  const moss = ilhaMat(x, y + 0.475 * high, z, wide, 0.93 * high, wide, 0, turn);
  ilhaPut(P, rockShape(), ilhaTint(0x5f9a48, r), moss);
}

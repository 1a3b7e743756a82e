import {
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  RepeatWrapping,
  RGBAFormat,
} from 'three';
import { clamp, lerp } from '../core/maths';
import { mulberry32 } from '../core/random';

const SIDE = 256;

let made: DataTexture | undefined;

/**
 * Fine marks for ground and water, which can be repeated without a seam: red has blades of
 * grass, green grains and pebbles, blue soft clouds. Half means no mark.
 */
export function marks(): DataTexture {
  made ??= drawMarks();
  return made;
}

function drawMarks(): DataTexture {
  const data = new Uint8Array(SIDE * SIDE * 4).fill(128);
  const rnd = mulberry32(7);
  const dab = (x: number, y: number, channel: number, by: number) => {
    const i = (((y & (SIDE - 1)) * SIDE + (x & (SIDE - 1))) << 2) + channel;
    data[i] = clamp((data[i] ?? 0) + by, 0, 255);
  };

  for (let n = 0; n < 1500; n++) {
    const x = rnd() * SIDE;
    const y = rnd() * SIDE;
    const lean = (rnd() - 0.5) * 0.9;
    const long = 5 + rnd() * 8;
    const by = (rnd() - 0.45) * 110;
    for (let k = 0; k < long; k++) dab(x + lean * k, y + k, 0, by * (1 - k / long));
  }

  for (let n = 0; n < 2600; n++) dab(rnd() * SIDE, rnd() * SIDE, 1, (rnd() - 0.5) * 130);
  for (let n = 0; n < 90; n++) {
    const x = rnd() * SIDE;
    const y = rnd() * SIDE;
    const r = 1.5 + rnd() * 2.5;
    for (let j = -4; j <= 4; j++) {
      for (let i = -4; i <= 4; i++) {
        // lit from above, with a shadow under it
        if (Math.hypot(i, j) < r) dab(x + i, y + j, 1, j > r * 0.4 ? -60 : 45);
      }
    }
  }

  const GRID = 8;
  const CELL = SIDE / GRID;
  const knots = Array.from({ length: GRID * GRID }, rnd);
  const knot = (i: number, j: number) => 255 * (knots[(j % GRID) * GRID + (i % GRID)] ?? 0);
  const soft = Array.from({ length: CELL }, (_, n) => (n / CELL) ** 2 * (3 - (2 * n) / CELL));
  for (let n = 0; n < GRID * GRID; n++) {
    const [i, j] = [n % GRID, Math.floor(n / GRID)];
    const [a, b, c, d] = [knot(i, j), knot(i + 1, j), knot(i, j + 1), knot(i + 1, j + 1)];
    soft.forEach((v, y) => {
      const [left, right] = [lerp(a, c, v), lerp(b, d, v)];
      const first = (j * CELL + y) * SIDE + i * CELL;
      soft.forEach((u, x) => {
        data[((first + x) << 2) + 2] = lerp(left, right, u);
      });
    });
  }

  const texture = new DataTexture(data, SIDE, SIDE, RGBAFormat);
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = true;
  texture.anisotropy = 4;
  texture.needsUpdate = true;
  return texture;
}

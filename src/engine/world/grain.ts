import {
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  RepeatWrapping,
  RGBAFormat,
} from 'three';
import { clamp } from '../core/maths';
import { once } from '../core/once';
import { mulberry32, smoothNoise } from '../core/random';

/** Width and height of the texture in pixels. */
const TEXTURE_SIZE = 256;

/**
 * Noise texture for ground and water, which repeats without a seam. Red has blades of grass, green has grains and
 * pebbles, blue has soft clouds; there 0.5 means nothing. Alpha has daisies, with 1 in their centres.
 */
export const grain = once((): DataTexture => {
  const data = new Uint8Array(TEXTURE_SIZE * TEXTURE_SIZE * 4).fill(128);
  const rnd = mulberry32(7);
  const dab = (x: number, y: number, channel: number, by: number) => {
    const i = (((y & (TEXTURE_SIZE - 1)) * TEXTURE_SIZE + (x & (TEXTURE_SIZE - 1))) << 2) + channel;
    data[i] = clamp((data[i] ?? 0) + by, 0, 255);
  };

  for (let n = 0; n < 1500; n++) {
    const x = rnd() * TEXTURE_SIZE;
    const y = rnd() * TEXTURE_SIZE;
    const lean = (rnd() - 0.5) * 0.9;
    const long = 5 + rnd() * 8;
    const by = (rnd() - 0.45) * 110;
    for (let k = 0; k < long; k++) dab(x + lean * k, y + k, 0, by * (1 - k / long));
  }

  for (let n = 0; n < 2600; n++)
    dab(rnd() * TEXTURE_SIZE, rnd() * TEXTURE_SIZE, 1, (rnd() - 0.5) * 130);
  for (let n = 0; n < 90; n++) {
    const x = rnd() * TEXTURE_SIZE;
    const y = rnd() * TEXTURE_SIZE;
    const r = 1.5 + rnd() * 2.5;
    for (let j = -4; j <= 4; j++) {
      for (let i = -4; i <= 4; i++) {
        // lit from above, with a shadow under it
        if (Math.hypot(i, j) < r) dab(x + i, y + j, 1, j > r * 0.4 ? -60 : 45);
      }
    }
  }

  const CLOUDS = 8;
  const values = Array.from({ length: CLOUDS ** 2 }, rnd);
  const cloud = (i: number, j: number) => values[(j % CLOUDS) * CLOUDS + (i % CLOUDS)] ?? 0;
  for (let n = 0; n < TEXTURE_SIZE ** 2; n++) {
    const x = n % TEXTURE_SIZE;
    const y = Math.floor(n / TEXTURE_SIZE);
    data[n * 4 + 2] =
      255 * smoothNoise(cloud, (x * CLOUDS) / TEXTURE_SIZE, (y * CLOUDS) / TEXTURE_SIZE);
    data[n * 4 + 3] = 0;
  }

  for (let n = 0; n < 26; n++) {
    const x = Math.floor(rnd() * TEXTURE_SIZE);
    const y = Math.floor(rnd() * TEXTURE_SIZE);
    for (let j = -2; j <= 2; j++) {
      for (let i = -2; i <= 2; i++) {
        const far = Math.hypot(i, j);
        if (far < 2.3) dab(x + i, y + j, 3, far < 1 ? 255 : 150);
      }
    }
  }

  const texture = new DataTexture(data, TEXTURE_SIZE, TEXTURE_SIZE, RGBAFormat);
  texture.wrapS = RepeatWrapping;
  texture.wrapT = RepeatWrapping;
  texture.magFilter = LinearFilter;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.generateMipmaps = true;
  texture.anisotropy = 4;
  texture.needsUpdate = true;
  return texture;
});

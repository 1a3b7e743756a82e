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
 * Noise texture for ground and water, which repeats without a seam. The red channel contains blades of grass, green
 * contains grains and pebbles, blue contains soft clouds; in these, 0.5 is neutral. Alpha contains daisies, with 1 in
 * their centres.
 */
export const grainTexture = once((): DataTexture => {
  const data = new Uint8Array(TEXTURE_SIZE * TEXTURE_SIZE * 4).fill(128);
  const random = mulberry32(7);
  const addBrightness = (x: number, y: number, channel: number, change: number) => {
    const index =
      (((y & (TEXTURE_SIZE - 1)) * TEXTURE_SIZE + (x & (TEXTURE_SIZE - 1))) << 2) + channel;
    data[index] = clamp((data[index] ?? 0) + change, 0, 255);
  };

  for (let count = 0; count < 1500; count++) {
    const x = random() * TEXTURE_SIZE;
    const y = random() * TEXTURE_SIZE;
    const lean = (random() - 0.5) * 0.9;
    const length = 5 + random() * 8;
    const change = (random() - 0.45) * 110;
    for (let row = 0; row < length; row++)
      addBrightness(x + lean * row, y + row, 0, change * (1 - row / length));
  }

  for (let count = 0; count < 2600; count++)
    addBrightness(random() * TEXTURE_SIZE, random() * TEXTURE_SIZE, 1, (random() - 0.5) * 130);
  for (let count = 0; count < 90; count++) {
    const x = random() * TEXTURE_SIZE;
    const y = random() * TEXTURE_SIZE;
    const radius = 1.5 + random() * 2.5;
    for (let j = -4; j <= 4; j++) {
      for (let i = -4; i <= 4; i++) {
        // a pebble: bright at its top, with a shadow below
        if (Math.hypot(i, j) < radius) addBrightness(x + i, y + j, 1, j > radius * 0.4 ? -60 : 45);
      }
    }
  }

  const CLOUD_GRID_SIZE = 8;
  const values = Array.from({ length: CLOUD_GRID_SIZE ** 2 }, random);
  const cloudValue = (i: number, j: number) =>
    values[(j % CLOUD_GRID_SIZE) * CLOUD_GRID_SIZE + (i % CLOUD_GRID_SIZE)] ?? 0;
  for (let pixel = 0; pixel < TEXTURE_SIZE ** 2; pixel++) {
    const x = pixel % TEXTURE_SIZE;
    const y = Math.floor(pixel / TEXTURE_SIZE);
    data[pixel * 4 + 2] =
      255 *
      smoothNoise(
        cloudValue,
        (x * CLOUD_GRID_SIZE) / TEXTURE_SIZE,
        (y * CLOUD_GRID_SIZE) / TEXTURE_SIZE,
      );
    data[pixel * 4 + 3] = 0;
  }

  for (let count = 0; count < 26; count++) {
    const x = Math.floor(random() * TEXTURE_SIZE);
    const y = Math.floor(random() * TEXTURE_SIZE);
    for (let j = -2; j <= 2; j++) {
      for (let i = -2; i <= 2; i++) {
        const distance = Math.hypot(i, j);
        if (distance < 2.3) addBrightness(x + i, y + j, 3, distance < 1 ? 255 : 150);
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

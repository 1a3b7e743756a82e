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
 * contains grains and pebbles, blue contains soft noise; in these, 0.5 is neutral. Alpha contains daisies, with 1 in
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
    for (let dy = -4; dy <= 4; dy++) {
      for (let dx = -4; dx <= 4; dx++) {
        // a pebble: bright at its top, with a shadow below
        if (Math.hypot(dx, dy) < radius)
          addBrightness(x + dx, y + dy, 1, dy > radius * 0.4 ? -60 : 45);
      }
    }
  }

  const NOISE_GRID_SIZE = 8;
  const noiseValues = Array.from({ length: NOISE_GRID_SIZE ** 2 }, random);
  const noiseValueAt = (gridX: number, gridY: number) =>
    noiseValues[(gridY % NOISE_GRID_SIZE) * NOISE_GRID_SIZE + (gridX % NOISE_GRID_SIZE)] ?? 0;
  for (let pixel = 0; pixel < TEXTURE_SIZE ** 2; pixel++) {
    const x = pixel % TEXTURE_SIZE;
    const y = Math.floor(pixel / TEXTURE_SIZE);
    data[pixel * 4 + 2] =
      255 *
      smoothNoise(
        noiseValueAt,
        (x * NOISE_GRID_SIZE) / TEXTURE_SIZE,
        (y * NOISE_GRID_SIZE) / TEXTURE_SIZE,
      );
    data[pixel * 4 + 3] = 0;
  }

  for (let count = 0; count < 26; count++) {
    const x = Math.floor(random() * TEXTURE_SIZE);
    const y = Math.floor(random() * TEXTURE_SIZE);
    for (let dy = -2; dy <= 2; dy++) {
      for (let dx = -2; dx <= 2; dx++) {
        const distance = Math.hypot(dx, dy);
        if (distance < 2.3) addBrightness(x + dx, y + dy, 3, distance < 1 ? 255 : 150);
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

import { gCone, gIco } from '../../engine/core/shapes';
import { ilhaTint } from '../scenery/pieces';
import { bush, ilhaPalm, ilhaRock } from '../scenery/plants';
import type { Site } from '../scenery/site';

/** Half the island's length from west to east, in metres. */
export const HALF_LENGTH_X = 20;
/** Half the island's length from north to south, in metres. */
export const HALF_LENGTH_Z = 17;
/** z of the island's middle. */
export const CENTRE_Z = -6;

/** Returns how far the island reaches in a direction, as a share of its half lengths. */
export const outlineShare = (angle: number) =>
  1 + 0.05 * Math.sin(3 * angle + 0.5) + 0.03 * Math.sin(5 * angle + 2);

/** Palms: x, z and height in metres. */
const PALMS = [
  [-13, -2.5, 5.2],
  [-15.5, -9, 6],
  [-11, -17.5, 5.5],
  [-4.5, -19.5, 6.2],
  [2, -20, 5],
  [9, -17.5, 5.8],
  [13.5, -12, 6.2],
  [16, -5, 5],
  [12.5, 1.5, 5.6],
  [-12.5, 3, 4.8],
  [-10.6, 6, 5.4],
  [-14.5, -13.5, 5],
] as const;

/** Adds the palms. They lean towards the sea, but less in the south, where they could hide the player. */
export function addPalms({ P, L, r, between, solid }: Site): void {
  for (const [x, z, h] of PALMS) {
    const direction = Math.atan2(x, z - CENTRE_Z) + between(-0.3, 0.3);
    const lean = between(0.18, 0.38) * (Math.cos(direction) > 0.3 ? 0.5 : 1);
    ilhaPalm(P, L, x, z, h, lean, direction, r);
    solid(x, z, 0.45);
  }
}

const SHELL_COLOURS = [0xf6d2c8, 0xfff2e0, 0xf2b8a0, 0xe8d0f0];

/** Adds rocks, bushes, grass, shells and starfish. */
export function buildShore(site: Site): void {
  const { P, put, r, between, solid } = site;
  for (const [x, z, s] of [
    [-17.5, 0, 1.6],
    [-18.6, -3, 1],
    [15.5, -16, 1.8],
    [17.4, -13.4, 1.1],
    [3.5, -23.5, 1.5],
    [6, -22.8, 0.9],
    [-11.8, 9.2, 1.2],
    [-19, -12, 1.3],
    [16.8, 3.6, 1.3],
  ] as const) {
    ilhaRock(P, x, z, s, r, false, -0.3);
  }
  for (const [x, z, s] of [
    [-10, -4, 0.6],
    [11, -3, 0.5],
    [6.5, -12.5, 0.55],
  ] as const) {
    ilhaRock(P, x, z, s, r, true);
    solid(x, z, s + 0.2);
  }
  for (const [x, z] of [
    [-10.5, -14],
    [-1.5, -16.5],
    [5.5, -16],
    [-12.5, -7.5],
    [11.5, -9.5],
  ] as const) {
    bush(P, x, z, between(0.65, 0.85), r);
    solid(x, z, 0.9);
  }
  for (let k = 0; k < 60; k++) {
    const angle = 6.283 * r();
    const distance = Math.sqrt(r());
    const x = -3.5 + 9.2 * distance * Math.cos(angle);
    const z = -12.5 + 6.2 * distance * Math.sin(angle);
    const height = between(0.3, 0.55);
    for (const lean of [-0.35, 0.05, 0.4]) {
      const blade = gCone(0.06, 1, 4);
      put(blade, ilhaTint(0x5f9a3a, r), x + 0.2 * lean, height / 2, z, 1, height, 1, 0, 0, -lean);
    }
  }
  for (let k = 0; k < 40; k++) {
    const angle = 6.283 * r();
    const distance = between(0.78, 0.94) * outlineShare(angle);
    const x = HALF_LENGTH_X * distance * Math.cos(angle);
    const z = CENTRE_Z + HALF_LENGTH_Z * distance * Math.sin(angle);
    if (k % 5) {
      const size = between(0.08, 0.14);
      const colour = SHELL_COLOURS[k % 4] as number;
      put(gCone(1, 1.3, 6), colour, x, 0.03, z, size, size, 0.6 * size, 1.4, 6 * r());
    } else addStarfish(site, x, z, 6 * r());
  }
}

function addStarfish({ put, r }: Site, x: number, z: number, angle: number) {
  const colour = ilhaTint(0xf08a3a, r);
  put(gIco(0.07, 0), colour, x, 0.03, z, 1, 0.5, 1);
  for (let k = 0; k < 5; k++) {
    const direction = angle + (k * 2 * Math.PI) / 5;
    const at = [x + 0.1 * Math.sin(direction), 0.02, z + 0.1 * Math.cos(direction)] as const;
    put(gCone(0.05, 0.2, 5), colour, ...at, 1, 1, 0.5, Math.PI / 2, direction);
  }
}

import { gCone, gIco } from '../../engine/core/shapes';
import { ilhaTint } from '../scenery/pieces';
import { addBush, ilhaPalm, ilhaRock } from '../scenery/plants';
import type { Site } from '../scenery/site';

/** Half the island's length from west to east, in metres. */
export const ISLAND_HALF_LENGTH_X = 20;
/** Half the island's length from north to south, in metres. */
export const ISLAND_HALF_LENGTH_Z = 17;
/** z of the island's middle. */
export const ISLAND_CENTRE_Z = -6;

/**
 * Makes the island's shore uneven. Returns how far the shore is from the island's middle in this direction, compared
 * with a regular ellipse: 1 is the same distance.
 */
export const shoreDistanceFactor = (angle: number) =>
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
export function addPalms({
  pieces,
  doubleSidedPieces,
  random,
  randomBetween,
  addCollider,
}: Site): void {
  for (const [x, z, height] of PALMS) {
    const direction = Math.atan2(x, z - ISLAND_CENTRE_Z) + randomBetween(-0.3, 0.3);
    const lean = randomBetween(0.18, 0.38) * (Math.cos(direction) > 0.3 ? 0.5 : 1);
    ilhaPalm(pieces, doubleSidedPieces, x, z, height, lean, direction, random);
    addCollider(x, z, 0.45);
  }
}

const SHELL_COLOURS = [0xf6d2c8, 0xfff2e0, 0xf2b8a0, 0xe8d0f0];

/** Adds rocks, bushes, grass, shells and starfish. */
export function addRocksAndPlants(site: Site): void {
  const { pieces, addPiece, random, randomBetween, addCollider } = site;
  for (const [x, z, size] of [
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
    ilhaRock(pieces, x, z, size, random, false, -0.3);
  }
  for (const [x, z, size] of [
    [-10, -4, 0.6],
    [11, -3, 0.5],
    [6.5, -12.5, 0.55],
  ] as const) {
    ilhaRock(pieces, x, z, size, random, true);
    addCollider(x, z, size + 0.2);
  }
  for (const [x, z] of [
    [-10.5, -14],
    [-1.5, -16.5],
    [5.5, -16],
    [-12.5, -7.5],
    [11.5, -9.5],
  ] as const) {
    addBush(pieces, x, z, randomBetween(0.65, 0.85), random);
    addCollider(x, z, 0.9);
  }
  for (let i = 0; i < 60; i++) {
    const angle = 6.283 * random();
    const distance = Math.sqrt(random());
    const x = -3.5 + 9.2 * distance * Math.cos(angle);
    const z = -12.5 + 6.2 * distance * Math.sin(angle);
    const height = randomBetween(0.3, 0.55);
    for (const lean of [-0.35, 0.05, 0.4]) {
      const blade = gCone(0.06, 1, 4);
      addPiece(
        blade,
        ilhaTint(0x5f9a3a, random),
        x + 0.2 * lean,
        height / 2,
        z,
        1,
        height,
        1,
        0,
        0,
        -lean,
      );
    }
  }
  for (let i = 0; i < 40; i++) {
    const angle = 6.283 * random();
    const distance = randomBetween(0.78, 0.94) * shoreDistanceFactor(angle);
    const x = ISLAND_HALF_LENGTH_X * distance * Math.cos(angle);
    const z = ISLAND_CENTRE_Z + ISLAND_HALF_LENGTH_Z * distance * Math.sin(angle);
    if (i % 5) {
      const size = randomBetween(0.08, 0.14);
      const colour = SHELL_COLOURS[i % 4] as number;
      addPiece(gCone(1, 1.3, 6), colour, x, 0.03, z, size, size, 0.6 * size, 1.4, 6 * random());
    } else addStarfish(site, x, z, 6 * random());
  }
}

function addStarfish({ addPiece, random }: Site, x: number, z: number, angle: number) {
  const colour = ilhaTint(0xf08a3a, random);
  addPiece(gIco(0.07, 0), colour, x, 0.03, z, 1, 0.5, 1);
  for (let i = 0; i < 5; i++) {
    const direction = angle + (i * 2 * Math.PI) / 5;
    const position = [x + 0.1 * Math.sin(direction), 0.02, z + 0.1 * Math.cos(direction)] as const;
    addPiece(gCone(0.05, 0.2, 5), colour, ...position, 1, 1, 0.5, Math.PI / 2, direction);
  }
}

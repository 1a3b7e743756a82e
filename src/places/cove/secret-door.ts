import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { ilhaMat, ilhaPut, ilhaTint } from '../scenery/pieces';
import { rockGeometry } from '../scenery/plants';
import type { Site } from '../scenery/site';

const STONE_COLOUR = 0x77826f;
const WOOD_COLOUR = 0x6a4426;
const IRON_COLOUR = 0x2f2c2a;
const VINE_COLOUR = 0x3f8a3a;

/** Builds the door to the farm as seen from the cove: overgrown stones, and an old door that stands open. */
export function buildSecretDoor({
  pieces,
  addPiece,
  random,
  randomBetween,
  addCollider,
}: Site): void {
  for (const side of [-1, 1]) {
    addPiece(
      rockGeometry(),
      ilhaTint(STONE_COLOUR, random),
      2.1 * side,
      1.2,
      8.8,
      0.8,
      1.52,
      0.8,
      0,
      side,
    );
    addPiece(
      rockGeometry(),
      ilhaTint(STONE_COLOUR, random),
      2.6 * side,
      0.4,
      9.2,
      0.75,
      0.7,
      0.75,
      0,
      2 * side,
    );
    addPiece(gBox(0.2, 2.5, 0.24), 0x5a3d26, 1.35 * side, 1.25, 8.8);
    addCollider(2.2 * side, 8.8, 0.8);
  }
  addPiece(gBox(4.6, 0.55, 0.8), STONE_COLOUR, 0, 2.85, 8.8, 1, 1, 1, 0, 0, 0.015);
  for (const x of [-1.5, -0.3, 0.9, 1.7]) {
    addPiece(
      rockGeometry(),
      ilhaTint(0x5a8a3a, random),
      x,
      3.12,
      8.75,
      0.6,
      0.14,
      0.42,
      0,
      6 * random(),
    );
  }

  // the door hangs on the western post and opens inwards
  const doorTransform = ilhaMat(-1.25, 0, 8.3, 1, 1, 1, 0, -1.25);
  for (let i = 0; i < 5; i++) {
    const plankTransform = ilhaMat(0.125 + 0.25 * i, 1.15, 0);
    ilhaPut(
      pieces,
      gBox(0.235, 2.3, 0.08),
      ilhaTint(WOOD_COLOUR, random, 0.08),
      plankTransform,
      doorTransform,
    );
  }
  for (const y of [0.4, 1.15, 1.95]) {
    ilhaPut(pieces, gBox(1.2, 0.09, 0.12), IRON_COLOUR, ilhaMat(0.62, y, 0), doorTransform);
  }
  ilhaPut(
    pieces,
    gCyl(0.05, 0.05, 0.2, 6),
    IRON_COLOUR,
    ilhaMat(1.08, 1.05, 0, 1, 1, 1, Math.PI / 2),
    doorTransform,
  );

  for (let i = 0; i < 9; i++) {
    const x = -2 + 0.5 * i + randomBetween(-0.1, 0.1);
    const length = randomBetween(0.5, 1.25);
    const z = 8.36;
    addPiece(gCyl(0.025, 0.012, 1, 4), VINE_COLOUR, x, 2.75 - length / 2, z, 1, length, 1);
    for (let y = 0.15; y < length; y += 0.2) {
      const angle = i + 9 * y;
      addPiece(
        gCone(0.09, 0.2, 4),
        ilhaTint(VINE_COLOUR, random),
        x,
        2.75 - y,
        z - 0.03,
        1,
        1,
        0.5,
        2.4,
        angle,
      );
    }
  }
}

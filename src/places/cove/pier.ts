import type { Group } from 'three';
import { gBox, gCyl, torusGeometry } from '../../engine/core/shapes';
import { ilhaOldBoat } from '../scenery/boats';
import { ilhaLampPost } from '../scenery/lamp-post';
import { ilhaBeam, ilhaTint } from '../scenery/pieces';
import type { Site } from '../scenery/site';

const PLANK_COLOURS = [0x9a6a3c, 0x8a5c34, 0xa47448, 0x7e5430];
const ROPE_COLOUR = 0xb8a070;
const IRON_COLOUR = 0x3a3633;

/** Positions of the lamps on the pier, as [x, z]. */
export const PIER_LAMP_POSITIONS = [
  [-1.45, -10],
  [-1.45, -16],
  [-1.45, -22],
] as const;

/** Builds the old pier, with grandfather's boat at its end. Returns the boat. */
export function buildOldPier({
  pieces,
  glowingPieces,
  addPiece,
  random,
  randomBetween,
  areaContents,
  areaIndex,
}: Site): Group {
  for (let i = 0; i < 38; i++) {
    const isShort = i % 7 === 3;
    const size = [isShort ? 2.3 : 2.8, 0.1, 0.44] as const;
    const rotation = [
      randomBetween(-0.015, 0.015),
      randomBetween(-0.02, 0.02),
      randomBetween(-0.012, 0.012),
    ] as const;
    const plankColour = ilhaTint(PLANK_COLOURS[i % 4] as number, random);
    addPiece(
      gBox(1, 1, 1),
      plankColour,
      isShort ? -0.25 : 0,
      -0.035,
      -6.6 - 0.5 * i,
      ...size,
      ...rotation,
    );
  }
  for (const side of [-1, 1]) {
    addPiece(gBox(0.16, 0.18, 19), 0x5a3d26, 1.3 * side, -0.17, -15.9);
    for (let z = -7; z >= -25; z -= 3) {
      const height = randomBetween(1.5, 1.75);
      addPiece(
        gCyl(0.12, 0.15, 1, 7),
        ilhaTint(0x5a3d26, random),
        1.45 * side,
        0.55 - height / 2,
        z,
        1,
        height,
        1,
      );
      addPiece(gCyl(0.16, 0.16, 0.1, 7), ROPE_COLOUR, 1.45 * side, 0.3, z);
    }
  }
  for (const z of [-19, -24]) {
    addPiece(gCyl(0.1, 0.14, 0.5, 8), IRON_COLOUR, 1.15, 0.35, z);
    addPiece(gCyl(0.17, 0.15, 0.1, 8), IRON_COLOUR, 1.15, 0.62, z);
  }
  for (const [x, z] of PIER_LAMP_POSITIONS)
    ilhaLampPost(pieces, glowingPieces, areaContents.group, areaIndex, x, z, 2.1);
  for (const [radius, y] of [
    [0.3, 0.14],
    [0.24, 0.22],
  ] as const) {
    addPiece(torusGeometry(radius, 0.05, 12), ROPE_COLOUR, 0.6, y, -12.5, 1, 1, 1, Math.PI / 2);
  }

  const boat = ilhaOldBoat();
  boat.position.set(3.25, -0.18, -21.5);
  boat.rotation.y = 0.04;
  areaContents.group.add(boat);
  const ropeGeometry = gCyl(1, 1, 1, 5);
  ilhaBeam(pieces, ropeGeometry, ROPE_COLOUR, 1.15, 0.6, -19, 2.5, 0.55, -19.6, 0.03);
  ilhaBeam(pieces, ropeGeometry, ROPE_COLOUR, 1.15, 0.6, -24, 2.5, 0.55, -23.6, 0.03);
  return boat;
}

/*
 * Builds the pier in two states, a ruin that is there until the third repair and a new pier that
 * replaces it, together with a moored rowing boat. Points are in the island's own coordinates, so
 * `transform` is undefined and x is counted from `PIER_X`. Both states share the z positions of
 * the posts. The boat is a group of its own inside the new pier's group: it shows and hides with
 * the pier, but can be moved separately through `obra.boat`.
 */
import { CylinderGeometry, Group } from 'three';
import { gBox, gCyl, gIco, sharedGeometry, torusGeometry } from '../../../engine/core/shapes';
import { ilhaLampPost } from '../../scenery/lamp-post';
import { ilhaMat, ilhaMesh, ilhaPut, ilhaTint, type ScenePiece } from '../../scenery/pieces';
import { obra, ILHA_PX as PIER_X } from '../island';
import {
  addBeam,
  addBox,
  addPole,
  buildRepairGroup,
  pickNewWoodColour,
  pickRottenWoodColour,
  type RepairSite,
} from './stage';

/** z of the wooden posts that carry the pier, on both sides. */
const POST_Z_POSITIONS = [8.6, 10.8, 13, 15.2];

/**
 * Builds the ruin of the pier, which is there until the third repair.
 */
export const buildBrokenPier = (site: RepairSite) =>
  buildRepairGroup(site, 0, 3, ({ pieces, random }) => {
    for (const [i, z] of POST_Z_POSITIONS.entries()) {
      for (const side of [-1, 1]) {
        // The tops get lower towards the far end: between 0.15 and 0.65 at the first pair, between
        // -0.09 and 0.41 at the last.
        const topY = 0.15 + 0.5 * random() - 0.08 * i;
        const lean = 0.25 * (random() - 0.5);
        addPole(
          pieces,
          undefined,
          pickRottenWoodColour(random),
          [PIER_X + side, -0.9, z],
          [PIER_X + side + lean, topY, z + lean],
          0.11,
        );
        // Picks three of the eight posts for a green clump: the first and last on the +x side and
        // the third on the other. For i = 0 and side = -1 the remainder is -1, which doesn't
        // match.
        if ((i + side) % 3 === 1) {
          ilhaPut(pieces, gIco(0.16, 0), 0x4a7a3a, ilhaMat(PIER_X + side, -0.16, z, 1, 0.7, 1));
        }
      }
    }
    for (const side of [-1, 1]) {
      addBeam(
        pieces,
        undefined,
        pickRottenWoodColour(random),
        [PIER_X + 0.75 * side, -0.04, 7.4],
        [PIER_X + 0.75 * side, -0.1, 9.6 + side],
        0.12,
      );
    }
    // Continues the longer of the two beams above, which ends at z = 10.6 on this side, and sinks
    // from there.
    addBeam(
      pieces,
      undefined,
      pickRottenWoodColour(random),
      [PIER_X + 0.8, 0, 10.6],
      [PIER_X + 1.3, -0.55, 12.6],
      0.12,
    );
    for (let i = 0; i < 9; i++) {
      // Leaves two holes in the deck. Skipping before the random calls means that a missing plank
      // uses up no numbers.
      if (i === 3 || i === 6) continue;
      // The planks beyond the second hole are shorter and shifted by 0.35 towards -x, away from
      // the side where the beam has sunk.
      const length = i > 5 ? 1.1 + 0.5 * random() : 1.8 + 0.2 * random();
      const rotation = [
        0.1 * (random() - 0.5),
        0.25 * (random() - 0.5),
        0.12 * (random() - 0.5),
      ] as const;
      const x = PIER_X + (i > 5 ? -0.35 : 0) + 0.1 * (random() - 0.5);
      addBox(
        pieces,
        undefined,
        pickRottenWoodColour(random),
        [x, 0.05, 7.5 + 0.45 * i],
        [length, 0.08, 0.38],
        rotation,
      );
    }
    addBox(
      pieces,
      undefined,
      pickRottenWoodColour(random),
      [PIER_X + 0.3, -0.25, 11.9],
      [1.7, 0.08, 0.36],
      [0.9, 0.3, 0],
    );
    // Loose planks beside the pier, with x relative to `PIER_X`. A turn of up to 3 radians, nearly
    // half a circle, covers almost every direction, because a plank looks the same from both ends.
    for (const [x, z] of [
      [-2.2, 12.4],
      [2.4, 10.6],
      [2.9, 14.2],
      [-2.8, 15],
    ] as const) {
      addBox(
        pieces,
        undefined,
        pickRottenWoodColour(random),
        [PIER_X + x, -0.2, z],
        [1.5, 0.07, 0.34],
        [0.04, 3 * random(), 0.05],
      );
    }
  });

/** Builds the new pier, which appears with the third repair. */
export const buildNewPier = (site: RepairSite) =>
  buildRepairGroup(site, 3, 99, ({ pieces, glowingPieces, group, areaIndex, random }) => {
    // Gives 18 planks, the last at z = 15.25. They are 0.41 wide and 0.45 apart, which leaves
    // joints of 0.04.
    for (let z = 7.6; z < 15.5; z += 0.45) {
      addBox(
        pieces,
        undefined,
        pickNewWoodColour(random),
        [PIER_X, 0.05, z],
        [2, 0.09, 0.41],
        [0, 0.02 * (random() - 0.5), 0],
      );
    }
    for (const side of [-1, 1]) {
      addBeam(
        pieces,
        undefined,
        pickNewWoodColour(random),
        [PIER_X + 0.8 * side, -0.06, 7.5],
        [PIER_X + 0.8 * side, -0.06, 15.4],
        0.14,
      );
      // The posts stand at 1.02, at the edge of the 2 wide deck. Band and cap are slightly wider
      // than the post's 0.12 radius, so they show around it.
      for (const z of POST_Z_POSITIONS) {
        const x = PIER_X + 1.02 * side;
        addPole(pieces, undefined, ilhaTint(0x8a5c34, random), [x, -1.15, z], [x, 0.6, z], 0.12);
        ilhaPut(pieces, gCyl(0.135, 0.135, 0.12, 8), 0xd8c290, ilhaMat(x, 0.38, z));
        ilhaPut(pieces, gCyl(0.13, 0.13, 0.04, 8), 0xf3e6c8, ilhaMat(x, 0.61, z));
      }
    }
    for (const z of POST_Z_POSITIONS)
      addBeam(
        pieces,
        undefined,
        pickNewWoodColour(random),
        [PIER_X - 1, -0.16, z],
        [PIER_X + 1, -0.16, z],
        0.11,
      );
    // Kept in a constant because the mooring rope at the end must start at the same place.
    const bollard = [PIER_X + 0.72, 14.6] as const;
    ilhaPut(pieces, gCyl(0.13, 0.1, 0.32, 9), 0x3a3633, ilhaMat(bollard[0], 0.25, bollard[1]));
    ilhaPut(pieces, gCyl(0.17, 0.17, 0.06, 9), 0x3a3633, ilhaMat(bollard[0], 0.42, bollard[1]));
    const ropeRing = torusGeometry(0.2, 0.035, 12);
    for (const y of [0.12, 0.18]) {
      ilhaPut(pieces, ropeRing, 0xb8a070, ilhaMat(PIER_X + 0.3, y, 15, 1, 1, 1, Math.PI / 2));
    }
    for (const z of [11.3, 13.9]) {
      ilhaPut(
        pieces,
        torusGeometry(0.24, 0.09, 12),
        0x2c2a29,
        ilhaMat(PIER_X + 1.2, -0.08, z, 1, 1, 1, 0, Math.PI / 2),
      );
      addPole(pieces, undefined, 0xb8a070, [PIER_X + 1.18, 0.14, z], [PIER_X + 1.02, 0.3, z], 0.02);
    }
    // Ladder at the pier's end. It stands at z = 15.62, clear of the last plank, which ends at
    // about 15.46.
    for (const side of [-0.22, 0.22]) {
      addBeam(
        pieces,
        undefined,
        pickNewWoodColour(random),
        [PIER_X + side, -0.9, 15.62],
        [PIER_X + side, 0.5, 15.62],
        0.06,
      );
    }
    for (const y of [-0.55, -0.25, 0.05, 0.35]) {
      addBox(pieces, undefined, pickNewWoodColour(random), [PIER_X, y, 15.62], [0.44, 0.05, 0.06]);
    }
    ilhaLampPost(pieces, glowingPieces, group, areaIndex, PIER_X - 0.85, 14.9, 2.1);

    const boat = buildDinghy(random);
    boat.position.set(PIER_X + 1.95, 0.02, 13.6);
    group.add(boat);
    obra.boat = boat;
    // The rope is part of the pier's mesh, so it doesn't follow the boat when that moves. It ends
    // at 0.22, about the height of the boat's rim.
    addPole(
      pieces,
      undefined,
      0xb8a070,
      [bollard[0], 0.36, bollard[1]],
      [PIER_X + 1.62, 0.22, 14.4],
      0.02,
    );
  });

/**
 * Half a cylinder, cut lengthwise. `buildDinghy` tips it by a quarter turn about x, which lays its
 * axis along z and turns the round half down. The flat cut stays open at the top.
 */
const hullGeometry = () =>
  sharedGeometry(
    'dinghy',
    () => new CylinderGeometry(0.5, 0.42, 2.2, 12, 1, false, -Math.PI / 2, Math.PI),
  );

/** Builds a red rowing boat that points along z. Its origin is the point about which it rocks. */
function buildDinghy(random: () => number): Group {
  const pieces: ScenePiece[] = [];
  ilhaPut(pieces, hullGeometry(), 0xc8553a, ilhaMat(0, 0.2, 0, 1, 1, 0.8, Math.PI / 2, 0, 0));
  for (const side of [-1, 1]) {
    addBox(
      pieces,
      undefined,
      0xf6f0e2,
      [0.46 * side, 0.22, 0],
      [0.08, 0.07, 2.24],
      [0, -0.04 * side, 0],
    );
  }
  for (const z of [-1.1, 1.1]) addBox(pieces, undefined, 0xf6f0e2, [0, 0.22, z], [0.9, 0.07, 0.08]);
  // Closes the hull's open top, which lies at y = 0.2.
  addBox(pieces, undefined, 0x8a5a34, [0, 0.2, 0], [0.82, 0.03, 2.1]);
  for (const z of [-0.5, 0.45])
    addBox(pieces, undefined, pickNewWoodColour(random), [0, 0.27, z], [0.9, 0.05, 0.24]);
  addBeam(pieces, undefined, 0xc9a46a, [0.18, 0.31, -0.95], [0.28, 0.31, 0.8], 0.045);
  // The oar's blade. Its turn of 0.06 matches the shaft, which moves 0.1 in x over 1.75 in z.
  ilhaPut(pieces, gBox(0.16, 0.03, 0.36), 0xc9a46a, ilhaMat(0.29, 0.31, 0.92, 1, 1, 1, 0, 0.06));
  const boat = new Group();
  boat.add(ilhaMesh(pieces));
  return boat;
}

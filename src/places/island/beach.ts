/*
 * Scatters small decoration over the sand through the `Site` that `addBeachDetails` receives and
 * hands to one helper per kind of object. The helpers work from tables of hand-picked places and
 * turn each entry into many small pieces with `addPiece`. Where variation is wanted, they draw
 * from the site's own random functions. Nothing is returned or kept for later, so the decoration
 * does not move after it is built.
 */
import { CircleGeometry } from 'three';
import { gBox, gCone, gCyl, gIco, sharedGeometry, torusGeometry } from '../../engine/core/shapes';
import { ilhaBeam, ilhaTint } from '../scenery/pieces';
import type { Site } from '../scenery/site';

// Things on the sand. They have no colliders, so all of them are flat, or out of the player's way.

/** Trails of footprints, as points [x, z]: from the boat to the hut, from Tonico to the north-east, and to the pier. */
const FOOTPRINT_PATHS = [
  [
    [4.6, 6.6],
    [2.4, 4.4],
    [0.9, 1.4],
    [-0.6, -3.4],
    [-2.8, -6.9],
  ],
  [
    [3.3, 3.9],
    [7.2, 0.4],
    [10.6, -1.6],
    [12.6, -6.4],
  ],
  [
    [-1.6, -0.4],
    [-5.4, 2.4],
    [-5.2, 5.4],
  ],
] as const;
/** Distance between two footprints, in metres. */
const STEP_LENGTH = 0.52;

/**
 * Turned to lie flat, then stretched to radii of 0.085 across and 0.17 along z. The long axis has
 * to be z, because the trail's angles are measured from +z.
 */
const footprintGeometry = () =>
  sharedGeometry('footprint', () =>
    new CircleGeometry(1, 9).rotateX(-Math.PI / 2).scale(0.085, 1, 0.17),
  );

function addFootprints({ addPiece }: Site): void {
  for (const path of FOOTPRINT_PATHS) {
    // Counted over the whole path, not per segment, so left and right keep alternating round the
    // corners.
    let stepCount = 0;
    let [startX, startZ]: readonly [number, number] = path[0];
    for (const [endX, endZ] of path.slice(1)) {
      const length = Math.hypot(endX - startX, endZ - startZ);
      // With x as the first argument, the angle is measured from +z. The walking direction is then
      // (sin, cos), and (cos, -sin) is the sideways direction used for the offsets below.
      const angle = Math.atan2(endX - startX, endZ - startZ);
      // Each segment starts again at 0, so the step before a corner may be shorter. The first
      // segment is 3.11 m long and gets six prints, at 0 to 2.6 m, with 0.51 m left over.
      for (let distance = 0; distance < length; distance += STEP_LENGTH) {
        const sideOffset = stepCount++ % 2 ? 0.12 : -0.12;
        const x =
          startX +
          ((endX - startX) * distance) / length +
          sideOffset * Math.cos(angle) +
          0.14 * Math.sin(1.3 * stepCount);
        const z = startZ + ((endZ - startZ) * distance) / length - sideOffset * Math.sin(angle);
        // The last argument turns the print by 4 * 0.12 * 0.4 = 0.192 radians towards its own
        // side, so the toes point outwards.
        addPiece(
          footprintGeometry(),
          0xcdb480,
          x,
          0.002,
          z,
          1,
          1,
          1,
          0,
          angle + 4 * sideOffset * 0.4,
        );
      }
      // The end of this segment becomes the start of the next one, so a path of five points gives
      // four joined segments.
      startX = endX;
      startZ = endZ;
    }
  }
}

/** Adds tufts of dune grass that lean with the wind. */
function addGrassTufts({ addPiece, random, randomBetween }: Site): void {
  // Each entry holds the x and z of a patch and its number of tufts.
  for (const [x, z, count] of [
    [6.6, -7.2, 5],
    [9.4, -9, 4],
    [13.4, -6.8, 5],
    [10.6, 1.6, 4],
    [-8.6, -2.6, 4],
    [-13.6, -5.6, 5],
    [-9.2, 3.4, 4],
    [8.6, -14.6, 4],
    [5.2, 0.6, 3],
    [-3.2, 1.7, 3],
    [4.4, -9.4, 4],
    [-6.8, 0.4, 4],
  ] as const) {
    for (let i = 0; i < count; i++) {
      const tuftX = x + randomBetween(-1, 1);
      const tuftZ = z + randomBetween(-0.7, 0.7);
      for (let j = 0; j < 6; j++) {
        const height = randomBetween(0.45, 0.95);
        // The lean lies between -0.25 and 0.75 radians, so the blades tend towards +x but not all
        // of them do.
        const lean = 0.25 + randomBetween(-0.5, 0.5);
        // `j % 3` is 0 for blades 0 and 3, so two of the six blades get the yellower colour.
        const bladeColour = ilhaTint(j % 3 ? 0x8fae52 : 0xb9bf6a, random);
        // The cone turns about its middle, so the middle is shifted to keep the foot near `tuftX`.
        // For height 0.8 and lean 0.5, the shift is 0.4 * sin(0.5), about 0.19 m.
        const position = [
          tuftX + 0.5 * height * Math.sin(lean),
          0.45 * height,
          tuftZ + randomBetween(-0.1, 0.1),
        ] as const;
        addPiece(
          gCone(0.045, 1, 3),
          bladeColour,
          ...position,
          1,
          height,
          1,
          randomBetween(-0.3, 0.3),
          0,
          -lean,
        );
      }
    }
  }
}

const vineLeafGeometry = () =>
  sharedGeometry('vine-leaf', () =>
    new CircleGeometry(1, 6).rotateX(-Math.PI / 2).scale(0.15, 1, 0.12),
  );

/** Adds vines with pink flowers, flat on the sand. */
function addVines({ addPiece, random, randomBetween }: Site): void {
  for (const [x, z, length] of [
    [7.4, -4.6, 2.4],
    [11.6, -4.4, 1.8],
    [4.6, 2.6, 1.5],
    [-7.6, -0.8, 2.2],
    [-11.4, -0.4, 1.6],
    [-6.4, 3.7, 1.6],
    [9.2, 1.2, 1.7],
    [3.4, -6.4, 1.6],
    [12.6, -8.9, 1.5],
  ] as const) {
    // Five shoots leave the middle about a fifth of a turn apart (1.26 radians).
    for (let i = 0; i < 5; i++) {
      const startAngle = 1.26 * i + randomBetween(-0.4, 0.4);
      const bend = randomBetween(-0.5, 0.5);
      // Later shoots grow longer, from 0.6 to 1 times `length`. With a length of 2.4, the first
      // stops before 1.44 m and has 8 leaves, and the last has 14.
      for (let distance = 0.1; distance < length * (0.6 + 0.1 * i); distance += 0.17) {
        // The angle changes with the distance, which bends the shoot into a curve.
        const angle = startAngle + bend * distance;
        const sideOffset = 0.1 * Math.sin(9 * distance);
        const leafX = x + distance * Math.sin(angle) + sideOffset;
        const leafZ = z + 0.7 * distance * Math.cos(angle) + sideOffset;
        const leafColour = ilhaTint(random() < 0.5 ? 0x5fa347 : 0x7ab455, random);
        addPiece(
          vineLeafGeometry(),
          leafColour,
          leafX,
          0.03 + 0.02 * random(),
          leafZ,
          1,
          1,
          1,
          0.3,
          6 * random(),
        );
        // About one leaf in eight gets a flower. The half turn puts the cone's tip down, so that
        // it opens upwards.
        if (random() < 0.12)
          addPiece(gCone(0.09, 0.09, 6), 0xe86ab0, leafX, 0.1, leafZ, 1, 1, 1, Math.PI);
      }
    }
  }
}

const DRIFTWOOD_COLOURS = [0xcbbfa6, 0xb8a98c, 0xd6ccb6];

/** Adds driftwood: a few bleached logs on the sand. */
function addDriftwood({ pieces, addPiece, random }: Site): void {
  for (const [x, z, length, angle] of [
    [11.8, 5.2, 3.2, 0.5],
    [-15.9, -5.2, 2.6, 1.4],
    [13.6, 3.2, 1.8, -0.9],
    [-9.6, 5.6, 1.9, -0.3],
  ] as const) {
    const woodColour = ilhaTint(DRIFTWOOD_COLOURS[Math.floor(3 * random())] as number, random);
    // The cylinder stands upright by default. The quarter turn about z lays it down, and `angle`
    // then turns it on the sand.
    addPiece(gCyl(0.13, 0.2, 1, 7), woodColour, x, 0.13, z, 1, length, 1, 0, angle, Math.PI / 2);
    // Unit vector along the log, used to place branches from its middle. For length 3.2 and share
    // 0.2, a branch starts 0.64 m out, well inside the end at 1.6 m.
    const dx = Math.cos(angle);
    const dz = -Math.sin(angle);
    for (const [share, tipHeight] of [
      [0.2, 0.6],
      [-0.25, 0.42],
    ] as const) {
      const branchStart = [x + share * length * dx, 0.15, z + share * length * dz] as const;
      const branchTip = [
        branchStart[0] + 0.35 * dx,
        tipHeight,
        branchStart[2] + 0.35 * dz + 0.2,
      ] as const;
      ilhaBeam(pieces, gCyl(0.4, 1, 1, 5), woodColour, ...branchStart, ...branchTip, 0.07);
    }
  }
}

/** Adds coconuts under the palms, some of them open. */
function addCoconuts({ addPiece, randomBetween }: Site): void {
  for (const [x, z] of [
    [-12.2, -1.6],
    [12.2, -10.6],
    [14.6, -4],
    [11.4, 2],
    [-11.6, 3.6],
  ] as const) {
    for (let i = 0; i < 3; i++) {
      const nutX = x + randomBetween(-0.9, 0.9);
      const nutZ = z + randomBetween(-0.7, 0.9);
      // The first nut of each group is green and the others brown. Turning each by `i` radians
      // keeps the same shape from looking repeated.
      addPiece(gIco(0.16, 1), i ? 0x6b4726 : 0x7d9a3c, nutX, 0.11, nutZ, 1, 0.95, 1.1, 0, i);
    }
    addPiece(gCyl(0.15, 0.09, 0.11, 9), 0x6b4726, x + 0.7, 0.06, z + 0.5);
    // The shell's rim is at 0.06 + 0.055 = 0.115, so the white disc straddles it and its top shows
    // just above.
    addPiece(gCyl(0.12, 0.12, 0.02, 9), 0xfbf6ea, x + 0.7, 0.115, z + 0.5);
  }
}

/** Adds what lies on the beach: a sandcastle with a flag on top, a bottle, and two buoys. */
function addBeachFinds({ addPiece }: Site): void {
  const x = 10;
  const z = 6.2;
  addPiece(gCyl(0.42, 0.62, 0.3, 10), 0xd9bd82, x, 0.14, z);
  for (let i = 0; i < 4; i++) {
    const angle = 0.8 + (i * Math.PI) / 2;
    addPiece(
      gCyl(0.11, 0.14, 0.36, 8),
      0xe0c68c,
      x + 0.42 * Math.sin(angle),
      0.3,
      z + 0.42 * Math.cos(angle),
    );
    addPiece(
      gCone(0.13, 0.14, 8),
      0xd2b478,
      x + 0.42 * Math.sin(angle),
      0.55,
      z + 0.42 * Math.cos(angle),
    );
  }
  // The heights are stacked by hand: this tower ends at 0.65, and the flagpole runs from 0.6 to
  // 1.1. Changing one part means moving those above it.
  addPiece(gCyl(0.17, 0.21, 0.4, 9), 0xe6cd95, x, 0.45, z);
  addPiece(gCyl(0.012, 0.012, 0.5, 4), 0x6a4a2a, x, 0.85, z);
  // The flag is 0.24 wide, so an offset of 0.12 puts its edge on the pole.
  addPiece(gBox(0.24, 0.14, 0.01), 0xe0483c, x + 0.12, 1.02, z);

  addPiece(gCyl(0.075, 0.075, 0.26, 8), 0x5fae8c, 12.2, 0.06, 3.1, 1, 1, 1, 0, 0.6, 1.35);
  // The neck's offset from the bottle follows from the rotation both share. If the angles change,
  // this position has to change too.
  addPiece(gCyl(0.03, 0.05, 0.12, 7), 0x5fae8c, 12.06, 0.1, 3.19, 1, 1, 1, 0, 0.6, 1.35);
  for (const [buoyX, buoyZ, colour] of [
    [11.7, 4.1, 0xe0483c],
    [12.2, 3.8, 0xf6f0e2],
  ] as const) {
    addPiece(gIco(0.2, 1), colour, buoyX, 0.15, buoyZ);
    addPiece(torusGeometry(0.2, 0.03, 14), 0xf6f0e2, buoyX, 0.15, buoyZ, 1, 1, 1, 1.3);
  }
}

export function addBeachDetails(site: Site): void {
  addFootprints(site);
  addGrassTufts(site);
  addVines(site);
  addDriftwood(site);
  addCoconuts(site);
  addBeachFinds(site);
}

/*
 * Models the hut as two ruin groups and two repaired groups that overlap in time: the fallen roof
 * gives way to the new one after the first repair, the fallen walls to the new walls after the
 * second. Each builder hands `buildRepairGroup` a callback that runs at once and fills lists of
 * pieces, which then become one mesh per list. Points stay in the hut's coordinates, and
 * `HUT_TRANSFORM` carries them to the island. The callbacks draw from the site's seeded generator,
 * so adding, removing or reordering a `random()` call changes the look of whatever is built
 * afterwards.
 */
import { BufferGeometry, Float32BufferAttribute } from 'three';
import { gBox, gCone, gCyl, gIco, sharedGeometry } from '../../../engine/core/shapes';
import { ilhaHalo } from '../../scenery/halos';
import { ilhaMat, ilhaPut, type ScenePiece } from '../../scenery/pieces';
import {
  addBeam,
  addBox,
  addPole,
  buildRepairGroup,
  HUT_TRANSFORM,
  pickNewWoodColour,
  pickRottenWoodColour,
  pickStrawColour,
  pickWornWoodColour,
  type RepairGroup,
  type RepairSite,
} from './stage';

// Builds grandfather's hut. Points are in the hut's own coordinates: its door faces +z.

/** Half the width of the hut, in metres. */
const HUT_HALF_WIDTH = 1.9;
/** Half the depth of the hut, in metres. */
const HUT_HALF_DEPTH = 1.5;
/** Height of the hut's floor above the ground, in metres. */
const FLOOR_HEIGHT = 0.72;
/** Height of the walls' upper edge, in metres. */
const WALL_TOP = 2.58;

/** Builds the roof and two corner posts that the storm has blown down. They lie there until the first repair. */
export const buildFallenRoof = (site: RepairSite) =>
  buildRepairGroup(site, 0, 1, ({ pieces, doubleSidedPieces, random }) => {
    // Stump of the rear right corner post. It ends at 1.75, well below `WALL_TOP`, because its
    // upper part has snapped off.
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [HUT_HALF_WIDTH, FLOOR_HEIGHT, -HUT_HALF_DEPTH],
      [HUT_HALF_WIDTH + 0.05, 1.75, -HUT_HALF_DEPTH],
      0.15,
    );
    // The snapped part starts 0.03 below the stump's tip, so the two overlap and the break shows
    // no gap.
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [HUT_HALF_WIDTH + 0.05, 1.72, -HUT_HALF_DEPTH],
      [HUT_HALF_WIDTH + 0.85, 1.15, -HUT_HALF_DEPTH + 0.2],
      0.14,
    );
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [HUT_HALF_WIDTH, FLOOR_HEIGHT, HUT_HALF_DEPTH],
      [HUT_HALF_WIDTH + 0.16, 1.2, HUT_HALF_DEPTH + 0.08],
      0.15,
    );
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [2.6, 0.1, 2.1],
      [4.1, 0.12, 1],
      0.15,
    );
    // The fallen ridge slants from 2.05 on the left down to 0.5 beyond the right wall. The rafters
    // below follow this slant.
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [-2.1, 2.05, 0.5],
      [2.5, 0.5, -0.3],
      0.15,
    );
    // Five rafters from x = -1.7 to 1.7. Their upper ends drop from 1.7 to 0.7, which keeps them
    // just under the slanting ridge: at x = 1.7 the ridge is at about 0.77. Their lower ends lie
    // in front of the hut, each shifted sideways by up to 0.25.
    for (let i = 0; i < 5; i++) {
      const x = -1.7 + 0.85 * i;
      const lean = 0.5 * (random() - 0.5);
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickRottenWoodColour(random),
        [x, 1.7 - 0.25 * i, 0.1],
        [x + lean, 0.25, 2.1 + 0.5 * random()],
        0.08,
      );
    }
    // Heaps of straw. The first three lie at floor height inside the hut, the others on the ground
    // around it. `size` is the heap's half width, from which its height and depth follow.
    for (const [x, y, z, size] of [
      [-1, 0.95, 0.2, 0.75],
      [0.3, 0.85, -0.5, 0.9],
      [1.1, 0.8, 0.6, 0.7],
      [2.8, 0.12, 0.2, 0.8],
      [-0.6, 0.12, 2.5, 0.7],
      [-2.9, 0.1, -0.6, 0.6],
    ] as const) {
      const heapTransform = ilhaMat(x, y, z, size, 0.32 * size, 0.8 * size, 0, 6 * random());
      ilhaPut(pieces, gIco(1, 1), 0xa88c52, heapTransform, HUT_TRANSFORM);
      // The straws sit at 0.25 of the size above the heap's centre, while the heap's top is at
      // 0.32 of it, so they stick out of the surface instead of hovering over it.
      for (let i = 0; i < 5; i++)
        addStraw(doubleSidedPieces, x + 0.7 * (random() - 0.5), y + 0.25 * size, z, random);
    }
    // Loose straws in a ring 2.3 to 3.9 from the hut's centre. The corners are about 2.42 away, so
    // nearly the whole ring lies outside the walls. 6.3 is just over a full turn.
    for (let i = 0; i < 18; i++) {
      const angle = 6.3 * random();
      const distance = 2.3 + 1.6 * random();
      addStraw(
        doubleSidedPieces,
        distance * Math.cos(angle),
        0.08,
        distance * Math.sin(angle),
        random,
      );
    }
  });

/**
 * Adds one thin straw, turned freely about y and tilted by at most 0.3 radians about x and z. It
 * uses three random numbers per call. Callers pass the double-sided list, so the straw can be seen
 * from either side.
 */
function addStraw(
  pieces: ScenePiece[],
  x: number,
  y: number,
  z: number,
  random: RepairGroup['random'],
) {
  addBox(
    pieces,
    HUT_TRANSFORM,
    0xc2a25c,
    [x, y, z],
    [0.55, 0.03, 0.05],
    [0.3 * random(), 6.3 * random(), 0.3 * random()],
  );
}

/** Builds the remains of the walls, which are there until the second repair. */
export const buildFallenWalls = (site: RepairSite) =>
  buildRepairGroup(site, 0, 2, ({ pieces, random }) => {
    // Rows of the back wall that get shorter towards the top: 3.7, 2.75, 1.8 and 0.85 long. Moving
    // the centre by half the length keeps each row's left end at the corner, so the wall looks
    // broken off from the right.
    for (let i = 0; i < 4; i++) {
      const y = 0.85 + 0.27 * i;
      const rowLength = 3.7 - 0.95 * i;
      addBox(
        pieces,
        HUT_TRANSFORM,
        pickWornWoodColour(random),
        [-HUT_HALF_WIDTH + rowLength / 2, y, -HUT_HALF_DEPTH],
        [rowLength, 0.24, 0.08],
        [0, 0, 0.02 * (random() - 0.5)],
      );
      // The left wall has three rows, 2.9, 2.0 and 1.1 long, that start at the same rear corner. A
      // fourth would be a mere 0.2 long.
      if (i < 3) {
        const sideLength = 2.9 - 0.9 * i;
        addBox(
          pieces,
          HUT_TRANSFORM,
          pickWornWoodColour(random),
          [-HUT_HALF_WIDTH, y, -HUT_HALF_DEPTH + sideLength / 2],
          [0.08, 0.24, sideLength],
        );
      }
    }
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickWornWoodColour(random),
      [0.4, 1.55, -HUT_HALF_DEPTH + 0.06],
      [1.7, 0.22, 0.07],
      [0, 0, -0.5],
    );
    // Three beams lean against the right side of the hut, with their feet on the ground outside
    // and their tops at 1.5.
    for (let i = 0; i < 3; i++) {
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickWornWoodColour(random),
        [2.7 + 0.2 * i, 0.05, -0.7 + 0.5 * i],
        [1.95, 1.5, -0.6 + 0.5 * i],
        0.1,
      );
    }
    // the old door in front of the hut, and broken floorboards
    addBox(pieces, HUT_TRANSFORM, 0x5f7f7a, [0.9, 0.1, 2.7], [0.9, 0.07, 1.6], [0, 0.35, 0]);
    // Two battens across the lying door, which is turned by 0.35 about y. Its long axis therefore
    // shifts in x by about 0.35 per metre of z, and the battens must follow: at z = 2.3 the centre
    // is x = 0.76, at z = 3.1 it is 1.04.
    for (const z of [2.3, 3.1]) {
      addBox(
        pieces,
        HUT_TRANSFORM,
        0x4a4038,
        [0.9 + 0.35 * (z - 2.7), 0.15, z],
        [0.86, 0.04, 0.1],
        [0, 0.35, 0],
      );
    }
    // This board and the next have the same x as the two floorboards that `buildWallsAndDoor`
    // lays, so the repaired ones appear in their places.
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [-0.24, 0.6, -0.7],
      [0.44, 0.07, 1.3],
      [0.25, 0, 0.1],
    );
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [0.72, 0.45, 0.6],
      [0.44, 0.07, 1.8],
      [-0.22, 0, 0],
    );
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickRottenWoodColour(random),
      [0.6, 0.28, 1.95],
      [1.1, 0.08, 0.3],
      [0, 0, 0.25],
    );
    addBox(
      pieces,
      HUT_TRANSFORM,
      pickWornWoodColour(random),
      [-1.2, 0.98, -0.9],
      [0.5, 0.42, 0.42],
      [0, 0.4, 0],
    );
    ilhaPut(pieces, gCyl(0.2, 0.14, 0.3, 9), 0xa8603c, ilhaMat(-0.5, 0.92, -1.1, 1), HUT_TRANSFORM);
    for (let i = 0; i < 9; i++) {
      const transform = ilhaMat(
        1.5 + random(),
        0.1,
        -1.2 + 2.4 * random(),
        0.12 + 0.12 * random(),
        0.1,
        0.14,
        0,
        6 * random(),
      );
      ilhaPut(pieces, gIco(1, 0), pickWornWoodColour(random), transform, HUT_TRANSFORM);
    }
    // Tufts of grass, four blades each. A cone 2 high is scaled by 0.45 and centred at 0.8, so a
    // blade reaches from 0.35 to about 1.25 and passes through the floor's level at 0.72.
    for (const [x, z] of [
      [-0.24, 0.5],
      [0.72, -0.8],
      [1.8, 0.2],
      [-1.9, 1.7],
      [0.2, 1.8],
      [-0.3, -1.2],
    ] as const) {
      for (let i = 0; i < 4; i++) {
        const transform = ilhaMat(
          x + 0.2 * random(),
          0.8,
          z + 0.2 * random(),
          0.05,
          0.45,
          0.05,
          0.5 * (random() - 0.5),
          0,
          0.5 * (random() - 0.5),
        );
        ilhaPut(pieces, gCone(1, 2, 4), i % 2 ? 0x5a9a3e : 0x6fae4a, transform, HUT_TRANSFORM);
      }
    }
  });

/** Slope of the roof, in radians. */
const ROOF_SLOPE = 0.466;
/** Height of the roof's ridge, in metres. */
const RIDGE_HEIGHT = 3.36;

/** Builds the new roof, which appears with the first repair. */
export const buildNewRoof = (site: RepairSite) =>
  buildRepairGroup(site, 1, 99, ({ pieces, doubleSidedPieces, random }) => {
    // The posts stand at the right wall's two corners, where `buildFallenRoof` leaves its stumps.
    // Both groups are switched by the first repair, so stump and post aren't shown together.
    for (const z of [-HUT_HALF_DEPTH, HUT_HALF_DEPTH]) {
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [HUT_HALF_WIDTH, FLOOR_HEIGHT, z],
        [HUT_HALF_WIDTH, WALL_TOP, z],
        0.15,
      );
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [-HUT_HALF_WIDTH - 0.2, WALL_TOP, z],
        [HUT_HALF_WIDTH + 0.2, WALL_TOP, z],
        0.13,
      );
      // The loop adds this post twice, 0.03 to either side of the middle, and the two overlap into
      // a single, slightly deeper post under the ridge.
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [0, WALL_TOP, z * 0.02],
        [0, RIDGE_HEIGHT, z * 0.02],
        0.12,
      );
    }
    for (const x of [-HUT_HALF_WIDTH, HUT_HALF_WIDTH]) {
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [x, WALL_TOP, -HUT_HALF_DEPTH - 0.2],
        [x, WALL_TOP, HUT_HALF_DEPTH + 0.2],
        0.13,
      );
      addBeam(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [x, WALL_TOP, 0],
        [x, RIDGE_HEIGHT, 0],
        0.12,
      );
    }
    addBeam(
      pieces,
      HUT_TRANSFORM,
      pickNewWoodColour(random),
      [-HUT_HALF_WIDTH - 0.35, RIDGE_HEIGHT, 0],
      [HUT_HALF_WIDTH + 0.35, RIDGE_HEIGHT, 0],
      0.14,
    );
    // Both slopes come from the same code: `side` mirrors z and the sign of the rotation about x,
    // so a piece that tilts down towards +z on one side tilts down towards -z on the other.
    for (const side of [-1, 1]) {
      // Returns y and z of the point this far down the slope from the ridge. At 1.68 it gives y =
      // 2.61 and z = 1.5, just above the top of the wall. At 2.15, where the rafters end, it gives
      // y = 2.39 and z = 1.92, beyond the wall.
      const roofPoint = (distance: number) =>
        [
          RIDGE_HEIGHT - Math.sin(ROOF_SLOPE) * distance,
          side * Math.cos(ROOF_SLOPE) * distance,
        ] as const;
      for (let i = 0; i < 5; i++) {
        const x = -HUT_HALF_WIDTH + (i * HUT_HALF_WIDTH) / 2;
        const [y, z] = roofPoint(2.15);
        addBeam(
          pieces,
          HUT_TRANSFORM,
          pickNewWoodColour(random),
          [x, RIDGE_HEIGHT, 0],
          [x, y, z],
          0.08,
        );
      }
      const [middleY, middleZ] = roofPoint(1.1);
      addBox(
        pieces,
        HUT_TRANSFORM,
        0xa9823a,
        [0, middleY + 0.1, middleZ],
        [4.5, 0.07, 2.25],
        [side * ROOF_SLOPE, 0, 0],
      );
      // Courses of thatch, laid from the eaves up to the ridge. Each is 0.62 long but they are
      // 0.43 apart, so neighbours overlap by 0.19. The extra tilt of 0.07 makes them look stepped,
      // and the shrinking width keeps their end faces out of one plane, where they would flicker.
      for (let i = 0; i < 5; i++) {
        const [y, z] = roofPoint(2.1 - 0.43 * i);
        const colour = i % 2 ? 0xe6c676 : 0xcfa44c;
        const rotation = [side * (ROOF_SLOPE + 0.07), 0, 0] as const;
        addBox(
          pieces,
          HUT_TRANSFORM,
          colour,
          [0, y + 0.19, z],
          [4.66 - 0.03 * i, 0.1, 0.62],
          rotation,
        );
      }
      // Fringe along the eaves. The lowest course is centred at 2.1 and ends at about 2.41, so
      // tufts at 2.42 hang from its edge, 0.45 radians steeper than the roof.
      for (let i = 0; i < 24; i++) {
        const [y, z] = roofPoint(2.42);
        const position = [-2.3 + 0.2 * i, y + 0.1 - 0.05 * random(), z] as const;
        addBox(
          doubleSidedPieces,
          HUT_TRANSFORM,
          pickStrawColour(random),
          position,
          [0.15, 0.05, 0.3 + 0.12 * random()],
          [side * (ROOF_SLOPE + 0.45), 0, 0],
        );
      }
    }
    addPole(
      pieces,
      HUT_TRANSFORM,
      0xb98f3e,
      [-2.4, RIDGE_HEIGHT + 0.2, 0],
      [2.4, RIDGE_HEIGHT + 0.2, 0],
      0.17,
    );
    // Bindings around the ridge roll. Their radius is 0.015 larger than the roll's, otherwise they
    // would vanish inside it.
    for (const x of [-1.8, -0.6, 0.6, 1.8]) {
      addPole(
        pieces,
        HUT_TRANSFORM,
        0x8a6a3a,
        [x - 0.04, RIDGE_HEIGHT + 0.2, 0],
        [x + 0.04, RIDGE_HEIGHT + 0.2, 0],
        0.185,
      );
    }
  });

/**
 * Adds a row of planks along a wall, with gaps for the door and the window. `start`, `end` and the gaps' ends are
 * positions along the wall, in metres. `wallPointAt` converts such a position to x and z.
 */
function addWallPlanks(
  { pieces, random }: RepairGroup,
  row: number,
  wallPointAt: (distance: number) => readonly [x: number, z: number],
  isSideWall: boolean,
  start: number,
  end: number,
  gaps: readonly (readonly [number, number])[] = [],
) {
  // Rows are 0.26 apart and planks 0.25 high, which leaves a joint of 0.01. Row 0 is centred at
  // 0.92, row 6 at 2.48.
  const y = 0.82 + 0.26 * row + 0.1;
  let plankStart = start;
  // The empty gap at `end` makes the loop add the last stretch too. Gaps must be sorted and must
  // not overlap. With the window and door gaps, a wall from -1.9 to 1.9 gets planks from -1.9 to
  // -1.25, -0.35 to 0.25 and 1.15 to 1.9.
  for (const [gapStart, gapEnd] of [...gaps, [end, end] as const]) {
    const length = gapStart - plankStart;
    // Skips slivers, and also the zero length that results when a gap touches the end of the wall.
    if (length >= 0.04) {
      const [x, z] = wallPointAt(plankStart + length / 2);
      addBox(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [x, y, z],
        isSideWall ? [0.08, 0.25, length] : [length, 0.25, 0.08],
      );
    }
    plankStart = gapEnd;
  }
}

/** x of the door's left and right edge. */
const DOOR_EDGES = [0.25, 1.15] as const;
/** x of the window's left and right edge. */
const WINDOW_EDGES = [-1.25, -0.35] as const;

/** Returns the geometry of a gable, the triangular wall under the end of a roof: one metre wide and high. */
const gableGeometry = () =>
  sharedGeometry('gable', () => {
    // Two triangles facing outwards, with no faces between them. The corners run in opposite
    // orders so that one normal points to +x and the other to -x; swapping them would hide the
    // gable, since solid pieces show their front only.
    const geometry = new BufferGeometry();
    const backX = -0.04;
    const frontX = 0.04;
    const front = [frontX, 0, -0.5, frontX, 1, 0, frontX, 0, 0.5];
    const back = [backX, 0, 0.5, backX, 1, 0, backX, 0, -0.5];
    geometry.setAttribute('position', new Float32BufferAttribute([...front, ...back], 3));
    geometry.computeVertexNormals();
    return geometry;
  });

/** Builds the new walls and the door, which appear with the second repair. */
export const buildWallsAndDoor = (site: RepairSite) =>
  buildRepairGroup(site, 2, 99, (repairGroup) => {
    const { pieces, glowingPieces, group, areaIndex, random } = repairGroup;
    for (let row = 0; row < 7; row++) {
      addWallPlanks(
        repairGroup,
        row,
        (distance) => [distance, -HUT_HALF_DEPTH],
        false,
        -HUT_HALF_WIDTH,
        HUT_HALF_WIDTH,
      );
      for (const x of [-HUT_HALF_WIDTH, HUT_HALF_WIDTH])
        addWallPlanks(
          repairGroup,
          row,
          (distance) => [x, distance],
          true,
          -HUT_HALF_DEPTH,
          HUT_HALF_DEPTH,
        );
      // Rows 3 and 4, centred at 1.70 and 1.96, leave room for the window. The door takes rows 0
      // to 5, so row 6 runs across above it. The window must come first because it is further
      // left.
      const gaps = [
        ...(row === 3 || row === 4 ? [WINDOW_EDGES] : []),
        ...(row < 6 ? [DOOR_EDGES] : []),
      ];
      addWallPlanks(
        repairGroup,
        row,
        (distance) => [distance, HUT_HALF_DEPTH],
        false,
        -HUT_HALF_WIDTH,
        HUT_HALF_WIDTH,
        gaps,
      );
    }
    // The unit gable is stretched to the ridge's height above the walls, 3.36 - 2.58 = 0.78, and
    // to 3.1 deep, slightly more than the hut.
    for (const x of [-HUT_HALF_WIDTH, HUT_HALF_WIDTH]) {
      ilhaPut(
        pieces,
        gableGeometry(),
        pickNewWoodColour(random),
        ilhaMat(x, WALL_TOP + 0.02, 0, 1, 0.78, 3.1),
        HUT_TRANSFORM,
      );
    }
    for (const x of [-0.24, 0.72])
      addBox(pieces, HUT_TRANSFORM, pickNewWoodColour(random), [x, 0.74, 0], [0.46, 0.07, 3.1]);

    // the door frame, the dark inside, and the half open door
    for (const x of DOOR_EDGES)
      addBox(pieces, HUT_TRANSFORM, 0x7a5230, [x, 1.53, HUT_HALF_DEPTH + 0.03], [0.09, 1.6, 0.14]);
    addBox(pieces, HUT_TRANSFORM, 0x7a5230, [0.7, 2.36, HUT_HALF_DEPTH + 0.03], [1, 0.1, 0.14]);
    addBox(pieces, HUT_TRANSFORM, 0x2a1f18, [0.7, 1.54, HUT_HALF_DEPTH - 0.1], [0.9, 1.58, 0.04]);
    // The door is open by 1.05 radians, about 60 degrees, around a hinge at x = 1.13. Boxes turn
    // about their centre, so the centre is worked out from the hinge: half the door's width, 0.42,
    // along the open leaf gives x = 0.92 and z = 1.92. Angle and rotation must change together.
    const doorCos = Math.cos(1.05);
    const doorSin = Math.sin(1.05);
    addBox(
      pieces,
      HUT_TRANSFORM,
      0x4f8f9a,
      [1.13 - 0.42 * doorCos, 1.53, HUT_HALF_DEPTH + 0.06 + 0.42 * doorSin],
      [0.84, 1.5, 0.06],
      [0, 1.05, 0],
    );
    addBox(
      pieces,
      HUT_TRANSFORM,
      0xe2b13c,
      [1.13 - 0.74 * doorCos, 1.5, HUT_HALF_DEPTH + 0.12 + 0.74 * doorSin],
      [0.07, 0.07, 0.07],
    );

    // the window, its shutters and its flowers
    addBox(pieces, HUT_TRANSFORM, 0x35506a, [-0.8, 1.86, HUT_HALF_DEPTH], [0.9, 0.5, 0.05]);
    for (const x of [-1.27, -0.8, -0.33])
      addBox(pieces, HUT_TRANSFORM, 0xf3e6c8, [x, 1.86, HUT_HALF_DEPTH + 0.05], [0.05, 0.58, 0.06]);
    for (const y of [1.58, 1.86, 2.14])
      addBox(pieces, HUT_TRANSFORM, 0xf3e6c8, [-0.8, y, HUT_HALF_DEPTH + 0.05], [0.98, 0.05, 0.06]);
    // The shutters have opposite angles, so each one's outer edge stands away from the wall and
    // its inner edge stays close to the window.
    for (const [x, angle] of [
      [-1.5, 0.35],
      [-0.1, -0.35],
    ] as const) {
      addBox(
        pieces,
        HUT_TRANSFORM,
        0x4f8f9a,
        [x, 1.86, HUT_HALF_DEPTH + 0.12],
        [0.42, 0.6, 0.05],
        [0, angle, 0],
      );
      for (const y of [1.7, 1.86, 2.02]) {
        addBox(
          pieces,
          HUT_TRANSFORM,
          0x3f7680,
          [x, y, HUT_HALF_DEPTH + 0.15],
          [0.34, 0.04, 0.05],
          [0, angle, 0],
        );
      }
    }
    addBox(pieces, HUT_TRANSFORM, 0x8a5a34, [-0.8, 1.44, HUT_HALF_DEPTH + 0.2], [0.96, 0.18, 0.24]);
    for (let i = 0; i < 7; i++) {
      const x = -1.2 + 0.133 * i;
      const y = 1.62 + 0.05 * random();
      const z = HUT_HALF_DEPTH + 0.18 + 0.06 * random();
      ilhaPut(pieces, gIco(0.07, 0), 0x4c9a44, ilhaMat(x, y - 0.06, z), HUT_TRANSFORM);
      const flowerColour = [0xff7a9a, 0xffd24a, 0xffffff][i % 3] as number;
      ilhaPut(pieces, gIco(0.055, 0), flowerColour, ilhaMat(x, y + 0.03, z), HUT_TRANSFORM);
    }

    // The upper step comes first. The lower one is 0.32 further out, and both are centred on the
    // door at x = 0.7.
    for (const [i, y] of [0.5, 0.24].entries()) {
      addBox(
        pieces,
        HUT_TRANSFORM,
        pickNewWoodColour(random),
        [0.7, y, HUT_HALF_DEPTH + 0.35 + 0.32 * i],
        [1.15, 0.09, 0.34],
      );
    }
    ilhaPut(
      pieces,
      gCyl(0.2, 0.14, 0.3, 10),
      0xb8643c,
      ilhaMat(-0.05, 0.16, HUT_HALF_DEPTH + 0.7),
      HUT_TRANSFORM,
    );
    ilhaPut(
      pieces,
      gIco(0.24, 1),
      0x4c9a44,
      ilhaMat(-0.05, 0.48, HUT_HALF_DEPTH + 0.7, 1, 1.15, 1),
      HUT_TRANSFORM,
    );

    // the lamp beside the door
    const lampPosition = [1.42, 2.02, HUT_HALF_DEPTH + 0.26] as const;
    addBeam(
      pieces,
      HUT_TRANSFORM,
      0x2b2724,
      [1.42, 2.22, HUT_HALF_DEPTH],
      [1.42, 2.22, HUT_HALF_DEPTH + 0.3],
      0.04,
    );
    ilhaPut(
      pieces,
      gCone(0.12, 0.1, 8),
      0x2b2724,
      ilhaMat(lampPosition[0], 2.16, lampPosition[2]),
      HUT_TRANSFORM,
    );
    ilhaPut(
      glowingPieces,
      gCyl(0.09, 0.08, 0.2, 8),
      0xffe2a0,
      ilhaMat(...lampPosition),
      HUT_TRANSFORM,
    );
    ilhaPut(
      pieces,
      gBox(0.16, 0.03, 0.16),
      0x2b2724,
      ilhaMat(lampPosition[0], 1.9, lampPosition[2]),
      HUT_TRANSFORM,
    );
    // The halo goes straight into the group and not through `HUT_TRANSFORM`, so it needs the
    // lamp's position on the island. Premultiplying applies the hut's transform after the lamp's
    // own, and elements 12 to 14 of the matrix then hold the resulting x, y and z.
    const lampMatrix = ilhaMat(...lampPosition).premultiply(HUT_TRANSFORM).elements;
    ilhaHalo(group, areaIndex, lampMatrix[12], lampMatrix[13], lampMatrix[14], 2.4);
  });

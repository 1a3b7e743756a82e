/*
 * Assembles the workers' house for one level. The level first fixes the width and the wall
 * heights, and the helpers then add walls, roof, door and extras to one group from those numbers,
 * so a change of size carries through to them. The ground is at y 0, the front faces +z, and the
 * depth is the same at all levels. The result pairs the group with a ground rectangle for
 * collisions.
 */
import { Group } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox, gCone, gCyl, gIco, torusGeometry } from '../core/shapes';
import { blRig } from './merge';
import { mats } from './palette';
import { addBarrel } from './props';
import { prismRoof, tileGable } from './roofs';
import {
  addWallLantern,
  addWindowWithShutters,
  HOUSE_DEPTH,
  HOUSE_FRONT_Z,
  HOUSE_MIDDLE_Z,
  type WorkerHouseMaterials,
  workerHouseMaterials,
} from './worker-house-parts';
import { workerHouseUpper } from './worker-house-upper';

/** Height of the roof in metres, from its base to its ridge. */
const ROOF_HEIGHT = 1.15;

/** Returns the workers' house at a level from 1 to 6: it gets wider up to level 3, then higher and richer. */
export const buildWorkerHouse = (level: number) =>
  blRig(`casa_trab ${level}`, () => {
    const group = new Group();
    // Growth stops after two steps: levels 1, 2 and 3 give widths 3, 3.5 and 4 and lower floors of
    // 2, 2.25 and 2.5. Level 4 keeps the last of these and adds 1.55, for walls 4.05 high.
    const sizeStepCount = Math.min(3, level) - 1;
    const width = 3 + 0.5 * sizeStepCount;
    const lowerHeight = 2 + 0.25 * sizeStepCount;
    // Zero also means that there is no upper floor: the tests of upperHeight below leave out the
    // middle beam and the upper storey.
    const upperHeight = level >= 4 ? 1.55 : 0;
    const wallHeight = lowerHeight + upperHeight;
    const materials = workerHouseMaterials(level);

    addWalls(
      group,
      materials,
      width,
      wallHeight,
      upperHeight ? [0.5, lowerHeight, wallHeight - 0.07] : [0.5, wallHeight - 0.07],
    );
    addRoof(group, materials, width, wallHeight);
    addDoor(group, materials);
    // on the narrow houses the windows stand further out, clear of the door
    const windowX = Math.max(width / 2 - 0.78, 0.97);
    // The lower limit only acts at level 1, where width / 2 - 0.78 would be 0.72. At 0.97 the
    // outer shutter ends at x 1.5, exactly at the wall's corner.
    addWindowWithShutters(group, materials, windowX, 0.6 * lowerHeight, HOUSE_FRONT_Z + 0.02, true);
    addWindowWithShutters(
      group,
      materials,
      -windowX,
      0.6 * lowerHeight,
      HOUSE_FRONT_Z + 0.02,
      level >= 2,
    );
    addLevelSign(group, materials, level);
    addFirewood(group, materials, -width / 2 - 0.22);
    addBarrel(group, materials.bark, materials.iron, width / 2 + 0.34, 0.45, 0.25, 0.7);

    if (level >= 2) addChimney(group, materials, -width / 4, wallHeight);
    // Level 6 is left out because its bell tower carries a vane of its own.
    if (level >= 3 && level <= 5) addWeatherVane(group, width / 2 - 0.2, wallHeight + ROOF_HEIGHT);
    if (upperHeight) workerHouseUpper(group, materials, level, width, lowerHeight, upperHeight);
    // The rectangle follows the plaster walls only; the porch, the barrel and the firewood lie
    // outside it.
    return {
      group,
      // collider of the walls
      body: {
        x0: -width / 2,
        x1: width / 2,
        z0: HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2,
        z1: HOUSE_FRONT_Z,
      },
    };
  });

function addWalls(
  group: Group,
  materials: WorkerHouseMaterials,
  width: number,
  height: number,
  beamHeights: number[],
): void {
  add(
    group,
    gBox(width, height, HOUSE_DEPTH),
    materials.plaster,
    0,
    height / 2,
    HOUSE_MIDDLE_Z,
  ).receiveShadow = true;
  add(
    group,
    gBox(width + 0.14, 0.34, HOUSE_DEPTH + 0.14),
    materials.stone,
    0,
    0.17,
    HOUSE_MIDDLE_Z,
  ).receiveShadow = true;
  // Odd stones are light and sit higher, even ones dark and lower. The spacing follows the width,
  // so the row stays centred: at width 4 it runs from about -1.71 to 1.71.
  for (let i = 0; i < 7; i++) {
    const x = (i - 3) * (width / 7);
    if (i % 2)
      add(group, gBox(0.3, 0.15, 0.06), materials.stone, x, 0.22, HOUSE_FRONT_Z + 0.08, false);
    else
      add(group, gBox(0.38, 0.19, 0.06), materials.darkStone, x, 0.13, HOUSE_FRONT_Z + 0.08, false);
  }

  // Timbers are centred on the wall planes and differ in thickness: corner posts stand out 0.08,
  // beams 0.035, studs 0.03 and braces 0.025. Equal depths would make their faces flicker where
  // they cross.
  for (const x of [-width / 2, width / 2]) {
    for (const z of [HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2, HOUSE_FRONT_Z])
      add(group, gBox(0.16, height, 0.16), materials.beam, x, height / 2, z);
  }
  for (const y of beamHeights) {
    // without the wall's shadow, the tops of the beams would be bright even on the dark side of the house
    for (const z of [HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2, HOUSE_FRONT_Z]) {
      add(group, gBox(width, 0.12, 0.07), materials.beam, 0, y, z).receiveShadow = true;
    }
    for (const x of [-width / 2, width / 2]) {
      add(
        group,
        gBox(0.07, 0.12, HOUSE_DEPTH),
        materials.beam,
        x,
        y,
        HOUSE_MIDDLE_Z,
      ).receiveShadow = true;
    }
  }
  // One pass per side places a rear stud, a stud on both end walls and a front brace. The studs
  // split their walls into rough thirds.
  for (const side of [-1, 1]) {
    add(
      group,
      gBox(0.12, height, 0.06),
      materials.beam,
      side * (width / 6),
      height / 2,
      HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2,
      false,
    );
    for (const x of [-width / 2, width / 2]) {
      add(
        group,
        gBox(0.06, height, 0.12),
        materials.beam,
        x,
        height / 2,
        HOUSE_MIDDLE_Z + side * 0.47,
        false,
      );
    }
    const brace = add(
      group,
      gBox(0.1, 0.86, 0.05),
      materials.beam,
      side * (width / 2 - 0.32),
      0.86,
      HOUSE_FRONT_Z,
    );
    // Leans the top towards the middle of the house. The foot lands at about y 0.5, where the
    // lowest beam meets the corner post.
    brace.rotation.z = side * 0.6;
  }
}

function addRoof(
  group: Group,
  materials: WorkerHouseMaterials,
  width: number,
  wallHeight: number,
): void {
  // A triangle's centroid lies a third of its height above its base, so this offset puts the eaves
  // at wallHeight and the ridge at wallHeight + ROOF_HEIGHT, where the ridge pole goes.
  prismRoof(
    group,
    HOUSE_DEPTH + 0.55,
    width + 0.5,
    ROOF_HEIGHT,
    materials.roof,
    wallHeight + ROOF_HEIGHT / 3,
  ).position.z = HOUSE_MIDDLE_Z;
  const ridge = add(
    group,
    gCyl(0.07, 0.07, width + 0.62, 8),
    materials.ridge,
    0,
    wallHeight + ROOF_HEIGHT,
    HOUSE_MIDDLE_Z,
  );
  ridge.rotation.z = Math.PI / 2;
  const halfDepth = (HOUSE_DEPTH + 0.55) / 2;
  // Span, length and height must match the prism above, or the tiles would float over the roof or
  // sink into it.
  tileGable(
    addGroup(group, [0, wallHeight, HOUSE_MIDDLE_Z]),
    2 * halfDepth,
    width + 0.5,
    ROOF_HEIGHT,
    materials.tiles,
  );
  for (const side of [-1, 1]) {
    add(
      group,
      gBox(width + 0.5, 0.09, 0.06),
      materials.beam,
      0,
      wallHeight + 0.01,
      HOUSE_MIDDLE_Z + side * halfDepth,
      false,
    );
  }
  // plastered gables with a round window
  const gable = prismRoof(
    group,
    HOUSE_DEPTH - 0.25,
    width + 0.51,
    0.86,
    materials.plaster,
    wallHeight + 0.05 + 0.86 / 3,
  );
  // The prism is 0.01 longer than the roof, so its plaster ends show 0.005 in front of the roof's
  // ends. Being lower and less deep, the rest stays hidden inside.
  gable.position.z = HOUSE_MIDDLE_Z;
  gable.castShadow = false;
  for (const side of [-1, 1]) {
    const x = side * (width / 2 + 0.26);
    // A torus starts out facing z and a cylinder standing along y, so the frame and the glass need
    // different rotations to face along x.
    add(
      group,
      torusGeometry(0.2, 0.04, 18),
      materials.beam,
      x,
      wallHeight + 0.5,
      HOUSE_MIDDLE_Z,
      false,
    ).rotation.y = Math.PI / 2;
    add(
      group,
      gCyl(0.17, 0.17, 0.03, 18),
      materials.glass,
      x,
      wallHeight + 0.5,
      HOUSE_MIDDLE_Z,
      false,
    ).rotation.z = Math.PI / 2;
  }
}

/** Adds the door with its step, under a small porch. */
function addDoor(group: Group, materials: WorkerHouseMaterials): void {
  const { wood, brass } = mats();
  add(group, gBox(0.94, 1.52, 0.2), materials.beam, 0, 0.88, HOUSE_FRONT_Z);
  add(group, gBox(0.78, 1.4, 0.22), wood, 0, 0.82, HOUSE_FRONT_Z + 0.01);
  for (const x of [-0.13, 0.13]) {
    add(group, gBox(0.025, 1.34, 0.02), materials.beam, x, 0.82, HOUSE_FRONT_Z + 0.12, false);
  }
  add(group, gIco(0.045, 1), brass, 0.28, 0.8, HOUSE_FRONT_Z + 0.15, false);
  const doorStep = gBox(1.3, 0.12, 0.55);
  add(group, doorStep, materials.stone, 0, 0.06, HOUSE_FRONT_Z + 0.36, false).receiveShadow = true;

  const awning = add(
    group,
    gBox(1.6, 0.06, 0.8),
    materials.paintedWood,
    0,
    1.93,
    HOUSE_FRONT_Z + 0.4,
  );
  // Tips the outer edge down to about y 1.82, just above the posts, which end at 1.8. The strips
  // and the edge beam are children of the awning and tilt with it.
  awning.rotation.x = 0.28;
  for (const z of [-0.13, 0.13])
    add(awning, gBox(1.62, 0.03, 0.05), materials.ridge, 0, 0.03, z, false);
  add(awning, gBox(1.66, 0.1, 0.05), materials.beam, 0, -0.01, 0.4, false);
  for (const x of [-0.72, 0.72])
    add(group, gBox(0.1, 1.8, 0.1), materials.beam, x, 0.9, HOUSE_FRONT_Z + 0.72);
  // the lantern hangs on the porch's post, clear of the shutters
  addWallLantern(group, materials, -0.72, 1.45, HOUSE_FRONT_Z + 0.76);
}

/** Adds the sign on the porch, with one star for each level. */
function addLevelSign(group: Group, materials: WorkerHouseMaterials, level: number): void {
  const sign = addGroup(group, [0.78, 1.5, HOUSE_FRONT_Z + 0.8]);
  const starMaterial = stdMat(0xe9c46a, { metalness: 0.5, emissive: 0x5a4000 });
  add(sign, gBox(0.58, 0.3, 0.05), stdMat(0xc99a5e));
  add(sign, gBox(0.5, 0.03, 0.03), materials.iron, 0, 0.3, 0, false);
  for (const x of [-0.2, 0.2])
    add(sign, gCyl(0.012, 0.012, 0.16, 5), materials.iron, x, 0.22, 0, false);
  // Six stars at 0.095 take up about 0.565 of the 0.58 board; at 0.14 they would need 0.79.
  const spacing = level <= 3 ? 0.14 : 0.095;
  for (let i = 0; i < level; i++) {
    // Subtracting half of level - 1 centres the row: three stars sit at -0.14, 0 and 0.14.
    add(sign, gIco(0.045), starMaterial, (i - (level - 1) / 2) * spacing, 0, 0.035, false);
  }
}

function addFirewood(group: Group, materials: WorkerHouseMaterials, x: number): void {
  for (const [dx, y] of [
    [-0.11, 0.1],
    [0.11, 0.1],
    [0, 0.29],
  ] as const) {
    add(group, gCyl(0.105, 0.105, 0.8, 9), materials.bark, x + dx, y, -0.4, false).rotation.x =
      Math.PI / 2;
    // The pale core is 0.02 longer and 0.03 thinner in radius than the bark, so it shows as a cut
    // face with a bark ring at both ends.
    add(group, gCyl(0.075, 0.075, 0.82, 9), materials.cutWood, x + dx, y, -0.4, false).rotation.x =
      Math.PI / 2;
  }
}

/** Adds the chimney on the rear slope of the roof. */
function addChimney(
  group: Group,
  materials: WorkerHouseMaterials,
  x: number,
  wallHeight: number,
): void {
  // The shaft starts 0.375 above the walls, while the roof is still about 0.46 high at the shaft's
  // rear face. Moving it further back would expose its base.
  add(group, gBox(0.5, 1.25, 0.5), materials.stone, x, wallHeight + 1, HOUSE_MIDDLE_Z - 0.75);
  add(
    group,
    gBox(0.62, 0.12, 0.62),
    materials.darkStone,
    x,
    wallHeight + 1.66,
    HOUSE_MIDDLE_Z - 0.75,
  );
}

function addWeatherVane(group: Group, x: number, y: number): void {
  const { red, iron } = mats();
  add(group, gCyl(0.018, 0.018, 0.7, 6), iron, x, y + 0.35, HOUSE_MIDDLE_Z, false);
  add(group, gBox(0.42, 0.03, 0.02), red, x, y + 0.58, HOUSE_MIDDLE_Z, false);
  // A cone points up by default; this quarter turn aims the arrowhead along +x, away from the tail
  // plate.
  add(group, gCone(0.07, 0.14, 4), red, x + 0.26, y + 0.58, HOUSE_MIDDLE_Z, false).rotation.z =
    -Math.PI / 2;
  add(group, gBox(0.14, 0.13, 0.02), red, x - 0.2, y + 0.6, HOUSE_MIDDLE_Z, false);
}

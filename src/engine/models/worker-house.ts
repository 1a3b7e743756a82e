import { Group } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox, gCone, gCyl, gIco, gTorus } from '../core/shapes';
import { blRig } from './merge';
import { mats } from './palette';
import { addBarrel } from './props';
import { prismRoof, tileGable } from './roofs';
import {
  addWorkerLantern,
  addWorkerWindow,
  HOUSE_DEPTH,
  HOUSE_FRONT_Z,
  HOUSE_MIDDLE_Z,
  type WorkerHouseMats,
  workerHouseMats,
} from './worker-house-parts';
import { workerHouseUpper } from './worker-house-upper';

/** Height of the roof in metres, from its base to its ridge. */
const ROOF_HEIGHT = 1.15;

/** Returns the workers' house at a level from 1 to 6: it gets wider up to level 3, then higher and richer. */
export const buildWorkerHouse = (lvl: number) =>
  blRig(`casa_trab ${lvl}`, () => {
    const group = new Group();
    const step = Math.min(3, lvl) - 1;
    const w = 3 + 0.5 * step;
    const h0 = 2 + 0.25 * step;
    const up = lvl >= 4 ? 1.55 : 0;
    const h = h0 + up;
    const materials = workerHouseMats(lvl);

    addWalls(group, materials, w, h, up ? [0.5, h0, h - 0.07] : [0.5, h - 0.07]);
    addRoof(group, materials, w, h);
    addDoor(group, materials);
    // on the narrow houses the windows stand further out, clear of the door
    const side = Math.max(w / 2 - 0.78, 0.97);
    addWorkerWindow(group, materials, side, 0.6 * h0, HOUSE_FRONT_Z + 0.02, true);
    addWorkerWindow(group, materials, -side, 0.6 * h0, HOUSE_FRONT_Z + 0.02, lvl >= 2);
    addLevelSign(group, materials, lvl);
    addFirewood(group, materials, -w / 2 - 0.22);
    addBarrel(group, materials.bark, materials.iron, w / 2 + 0.34, 0.45, 0.25, 0.7);

    if (lvl >= 2) addChimney(group, materials, -w / 4, h);
    if (lvl >= 3 && lvl <= 5) addWeatherVane(group, w / 2 - 0.2, h + ROOF_HEIGHT);
    if (up) workerHouseUpper(group, materials, lvl, w, h0, up);
    return {
      group,
      body: { x0: -w / 2, x1: w / 2, z0: HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2, z1: HOUSE_FRONT_Z },
    };
  });

function addWalls(
  group: Group,
  materials: WorkerHouseMats,
  w: number,
  h: number,
  beams: number[],
): void {
  add(group, gBox(w, h, HOUSE_DEPTH), materials.plaster, 0, h / 2, HOUSE_MIDDLE_Z).receiveShadow =
    true;
  add(
    group,
    gBox(w + 0.14, 0.34, HOUSE_DEPTH + 0.14),
    materials.stone,
    0,
    0.17,
    HOUSE_MIDDLE_Z,
  ).receiveShadow = true;
  for (let k = 0; k < 7; k++) {
    const x = (k - 3) * (w / 7);
    if (k % 2)
      add(group, gBox(0.3, 0.15, 0.06), materials.stone, x, 0.22, HOUSE_FRONT_Z + 0.08, false);
    else add(group, gBox(0.38, 0.19, 0.06), materials.stoneD, x, 0.13, HOUSE_FRONT_Z + 0.08, false);
  }

  for (const x of [-w / 2, w / 2]) {
    for (const z of [HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2, HOUSE_FRONT_Z])
      add(group, gBox(0.16, h, 0.16), materials.beam, x, h / 2, z);
  }
  for (const y of beams) {
    // the beams receive the wall's shadow, or their tops would shine on the dark side
    for (const z of [HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2, HOUSE_FRONT_Z]) {
      add(group, gBox(w, 0.12, 0.07), materials.beam, 0, y, z).receiveShadow = true;
    }
    for (const x of [-w / 2, w / 2]) {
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
  for (const side of [-1, 1]) {
    add(
      group,
      gBox(0.12, h, 0.06),
      materials.beam,
      side * (w / 6),
      h / 2,
      HOUSE_MIDDLE_Z - HOUSE_DEPTH / 2,
      false,
    );
    for (const x of [-w / 2, w / 2]) {
      add(
        group,
        gBox(0.06, h, 0.12),
        materials.beam,
        x,
        h / 2,
        HOUSE_MIDDLE_Z + side * 0.47,
        false,
      );
    }
    const brace = add(
      group,
      gBox(0.1, 0.86, 0.05),
      materials.beam,
      side * (w / 2 - 0.32),
      0.86,
      HOUSE_FRONT_Z,
    );
    brace.rotation.z = side * 0.6;
  }
}

function addRoof(group: Group, materials: WorkerHouseMats, w: number, h: number): void {
  prismRoof(
    group,
    HOUSE_DEPTH + 0.55,
    w + 0.5,
    ROOF_HEIGHT,
    materials.roof,
    h + ROOF_HEIGHT / 3,
  ).position.z = HOUSE_MIDDLE_Z;
  const ridge = add(
    group,
    gCyl(0.07, 0.07, w + 0.62, 8),
    materials.ridge,
    0,
    h + ROOF_HEIGHT,
    HOUSE_MIDDLE_Z,
  );
  ridge.rotation.z = Math.PI / 2;
  const half = (HOUSE_DEPTH + 0.55) / 2;
  tileGable(
    addGroup(group, [0, h, HOUSE_MIDDLE_Z]),
    2 * half,
    w + 0.5,
    ROOF_HEIGHT,
    materials.tiles,
  );
  for (const side of [-1, 1]) {
    add(
      group,
      gBox(w + 0.5, 0.09, 0.06),
      materials.beam,
      0,
      h + 0.01,
      HOUSE_MIDDLE_Z + side * half,
      false,
    );
  }
  // plastered gables with a round window
  const gable = prismRoof(
    group,
    HOUSE_DEPTH - 0.25,
    w + 0.51,
    0.86,
    materials.plaster,
    h + 0.05 + 0.86 / 3,
  );
  gable.position.z = HOUSE_MIDDLE_Z;
  gable.castShadow = false;
  for (const side of [-1, 1]) {
    const x = side * (w / 2 + 0.26);
    add(
      group,
      gTorus(0.2, 0.04, 18),
      materials.beam,
      x,
      h + 0.5,
      HOUSE_MIDDLE_Z,
      false,
    ).rotation.y = Math.PI / 2;
    add(
      group,
      gCyl(0.17, 0.17, 0.03, 18),
      materials.glass,
      x,
      h + 0.5,
      HOUSE_MIDDLE_Z,
      false,
    ).rotation.z = Math.PI / 2;
  }
}

/** Adds the door with its step, under a small porch. */
function addDoor(group: Group, materials: WorkerHouseMats): void {
  const { wood, brass } = mats();
  add(group, gBox(0.94, 1.52, 0.2), materials.beam, 0, 0.88, HOUSE_FRONT_Z);
  add(group, gBox(0.78, 1.4, 0.22), wood, 0, 0.82, HOUSE_FRONT_Z + 0.01);
  for (const x of [-0.13, 0.13]) {
    add(group, gBox(0.025, 1.34, 0.02), materials.beam, x, 0.82, HOUSE_FRONT_Z + 0.12, false);
  }
  add(group, gIco(0.045, 1), brass, 0.28, 0.8, HOUSE_FRONT_Z + 0.15, false);
  add(group, gBox(1.3, 0.12, 0.55), materials.stone, 0, 0.06, HOUSE_FRONT_Z + 0.36);

  const awning = add(group, gBox(1.6, 0.06, 0.8), materials.accent, 0, 1.93, HOUSE_FRONT_Z + 0.4);
  awning.rotation.x = 0.28;
  for (const z of [-0.13, 0.13])
    add(awning, gBox(1.62, 0.03, 0.05), materials.ridge, 0, 0.03, z, false);
  add(awning, gBox(1.66, 0.1, 0.05), materials.beam, 0, -0.01, 0.4, false);
  for (const x of [-0.72, 0.72])
    add(group, gBox(0.1, 1.8, 0.1), materials.beam, x, 0.9, HOUSE_FRONT_Z + 0.72);
  // the lantern hangs on the porch's post, clear of the shutters
  addWorkerLantern(group, materials, -0.72, 1.45, HOUSE_FRONT_Z + 0.76);
}

/** Adds the sign on the porch, with one star for each level. */
function addLevelSign(group: Group, materials: WorkerHouseMats, lvl: number): void {
  const sign = addGroup(group, [0.78, 1.5, HOUSE_FRONT_Z + 0.8]);
  const star = stdMat(0xe9c46a, { metalness: 0.5, emissive: 0x5a4000 });
  add(sign, gBox(0.58, 0.3, 0.05), stdMat(0xc99a5e));
  add(sign, gBox(0.5, 0.03, 0.03), materials.iron, 0, 0.3, 0, false);
  for (const x of [-0.2, 0.2])
    add(sign, gCyl(0.012, 0.012, 0.16, 5), materials.iron, x, 0.22, 0, false);
  const spacing = lvl <= 3 ? 0.14 : 0.095;
  for (let k = 0; k < lvl; k++) {
    add(sign, gIco(0.045), star, (k - (lvl - 1) / 2) * spacing, 0, 0.035, false);
  }
}

function addFirewood(group: Group, materials: WorkerHouseMats, x: number): void {
  for (const [dx, y] of [
    [-0.11, 0.1],
    [0.11, 0.1],
    [0, 0.29],
  ] as const) {
    add(group, gCyl(0.105, 0.105, 0.8, 9), materials.bark, x + dx, y, -0.4, false).rotation.x =
      Math.PI / 2;
    add(group, gCyl(0.075, 0.075, 0.82, 9), materials.cut, x + dx, y, -0.4, false).rotation.x =
      Math.PI / 2;
  }
}

/** Adds the chimney on the rear slope of the roof. */
function addChimney(group: Group, materials: WorkerHouseMats, x: number, h: number): void {
  add(group, gBox(0.5, 1.25, 0.5), materials.stone, x, h + 1, HOUSE_MIDDLE_Z - 0.75);
  add(group, gBox(0.62, 0.12, 0.62), materials.stoneD, x, h + 1.66, HOUSE_MIDDLE_Z - 0.75);
}

function addWeatherVane(group: Group, x: number, y: number): void {
  const { red, iron } = mats();
  add(group, gCyl(0.018, 0.018, 0.7, 6), iron, x, y + 0.35, HOUSE_MIDDLE_Z, false);
  add(group, gBox(0.42, 0.03, 0.02), red, x, y + 0.58, HOUSE_MIDDLE_Z, false);
  add(group, gCone(0.07, 0.14, 4), red, x + 0.26, y + 0.58, HOUSE_MIDDLE_Z, false).rotation.z =
    -Math.PI / 2;
  add(group, gBox(0.14, 0.13, 0.02), red, x - 0.2, y + 0.6, HOUSE_MIDDLE_Z, false);
}

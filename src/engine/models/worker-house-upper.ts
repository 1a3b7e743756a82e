/*
 * Adds the upper storey's details to a house whose walls already reach full height: a floor beam,
 * windows and timbering, then a balcony from level 5 and a bell tower with two lanterns at level
 * 6. Parts go straight into the caller's group, with heights counted from the top of the lower
 * floor; only the tower has its own local space.
 */
import type { Group } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { mats } from './palette';
import {
  addWallLantern,
  addWindowWithShutters,
  HOUSE_DEPTH,
  HOUSE_FRONT_Z,
  HOUSE_MIDDLE_Z,
  type WorkerHouseMaterials,
} from './worker-house-parts';

/**
 * Adds the upper floor that the workers' house has from level 4 on. `lowerHeight` and `upperHeight` are the heights of
 * the two floors, in metres.
 */
export function workerHouseUpper(
  group: Group,
  materials: WorkerHouseMaterials,
  level: number,
  width: number,
  lowerHeight: number,
  upperHeight: number,
): void {
  const y = lowerHeight + 0.86;
  add(
    group,
    gBox(width + 0.3, 0.14, HOUSE_DEPTH + 0.3),
    materials.beam,
    0,
    lowerHeight,
    HOUSE_MIDDLE_Z,
  );

  const windowX = width / 2 - 0.78;
  for (const x of [-windowX, windowX])
    addWindowWithShutters(group, materials, x, y, HOUSE_FRONT_Z + 0.02, level >= 5);
  add(
    group,
    gBox(0.12, upperHeight, 0.06),
    materials.beam,
    0,
    lowerHeight + upperHeight / 2,
    HOUSE_FRONT_Z,
  );
  for (const tilt of [-1, 1]) {
    // The two tilted beams cross at mid-height. Each reaches about 0.47 sideways, while at width 4
    // the shutters begin 0.69 from the middle, so they don't touch.
    add(
      group,
      gBox(0.09, 1.6, 0.05),
      materials.beam,
      0,
      lowerHeight + upperHeight / 2,
      HOUSE_FRONT_Z,
    ).rotation.z = tilt * 0.62;
  }
  for (const x of [-width / 2, width / 2]) {
    add(group, gBox(0.1, 0.72, 0.62), materials.beam, x, y, HOUSE_MIDDLE_Z);
    // Frame, glass and bars are 0.1, 0.12 and 0.14 thick around the same wall plane, so each
    // stands 0.01 further out than the one before and stays visible.
    add(group, gBox(0.12, 0.6, 0.5), materials.glass, x, y, HOUSE_MIDDLE_Z, false);
    add(group, gBox(0.14, 0.6, 0.04), materials.beam, x, y, HOUSE_MIDDLE_Z, false);
    add(group, gBox(0.14, 0.04, 0.5), materials.beam, x, y, HOUSE_MIDDLE_Z, false);
  }

  if (level >= 5) addBalcony(group, materials, 0.7 * width, lowerHeight);
  if (level >= 6) {
    addBellTower(group, materials, lowerHeight + upperHeight);
    for (const x of [-1, 1])
      addWallLantern(group, materials, x * (width / 2 - 0.3), lowerHeight + 1.1, HOUSE_FRONT_Z);
  }
}

function addBalcony(
  group: Group,
  materials: WorkerHouseMaterials,
  width: number,
  lowerHeight: number,
): void {
  // The floor spans from the front wall to this edge; the railing stands just inside it and the
  // flower boxes hang outside.
  const edgeZ = HOUSE_FRONT_Z + 0.72;
  const petals = [0xe8505a, 0xf2c230, 0xffffff].map((colour) => stdMat(colour));
  add(group, gBox(width, 0.1, 0.72), materials.beam, 0, lowerHeight + 0.06, HOUSE_FRONT_Z + 0.36);
  add(group, gBox(width, 0.07, 0.07), materials.beam, 0, lowerHeight + 0.7, edgeZ - 0.04);
  for (const x of [-1, 1]) {
    add(
      group,
      gBox(0.07, 0.07, 0.7),
      materials.beam,
      x * (width / 2 - 0.035),
      lowerHeight + 0.7,
      HOUSE_FRONT_Z + 0.36,
    );
  }
  for (let i = 0; i < 9; i++) {
    // Taking off the post's 0.07 lines up the end balusters with the side rails: at width 2.8 both
    // are at x 1.365.
    const x = (i / 8 - 0.5) * (width - 0.07);
    add(group, gBox(0.05, 0.6, 0.05), materials.beam, x, lowerHeight + 0.4, edgeZ - 0.04, false);
  }
  for (const x of [-width / 4, width / 4]) {
    add(
      group,
      gBox(0.6, 0.14, 0.18),
      materials.flowerBox,
      x,
      lowerHeight + 0.58,
      edgeZ + 0.09,
      false,
    );
    for (const [i, petal] of petals.entries()) {
      const flowerX = x + (i - 1) * 0.18;
      add(group, gIco(0.085), mats().leaf, flowerX, lowerHeight + 0.67, edgeZ + 0.09, false);
      add(group, gIco(0.065, 1), petal, flowerX, lowerHeight + 0.76, edgeZ + 0.11, false);
    }
  }
}

/** Adds a tower on the middle of the ridge, with a golden bell and a weather vane. */
function addBellTower(group: Group, materials: WorkerHouseMaterials, wallHeight: number): void {
  const gold = stdMat(0xf2c230, { metalness: 0.5, roughness: 0.4, emissive: 0x4a3200 });
  // The base box starts 0.8 above the walls. The roof is still about 0.94 high at the box's front
  // and back faces, so the box sinks into the slopes without a gap.
  const tower = addGroup(group, [0, wallHeight + 1.05, HOUSE_MIDDLE_Z]);
  add(tower, gBox(0.62, 0.5, 0.62), materials.plaster);
  add(tower, gBox(0.7, 0.06, 0.7), materials.beam, 0, 0.27, 0, false);
  for (const x of [-0.26, 0.26]) {
    for (const z of [-0.26, 0.26])
      add(tower, gBox(0.08, 0.5, 0.08), materials.beam, x, 0.53, z, false);
  }
  add(tower, gCyl(0.07, 0.15, 0.2, 10), gold, 0, 0.56, 0, false);
  add(tower, gCyl(0.17, 0.17, 0.03, 10), gold, 0, 0.46, 0, false);
  add(tower, gIco(0.035, 1), gold, 0, 0.43, 0, false);
  // A four-sided cone has its corners on the axes; an eighth of a turn lines up its sides with the
  // square tower.
  add(tower, gCone(0.62, 0.5, 4), materials.roof, 0, 1.02).rotation.y = Math.PI / 4;

  add(tower, gCyl(0.016, 0.016, 0.6, 6), gold, 0, 1.5, 0, false);
  add(tower, gIco(0.065, 1), gold, 0, 1.34, 0, false);
  add(tower, gBox(0.4, 0.03, 0.02), gold, 0, 1.66, 0, false);
  add(tower, gCone(0.06, 0.13, 4), gold, 0.25, 1.66, 0, false).rotation.z = -Math.PI / 2;
  add(tower, gBox(0.13, 0.12, 0.02), gold, -0.19, 1.68, 0, false);
}

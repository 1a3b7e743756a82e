import { Group } from 'three';
import { add, stdMat } from '../core/meshes';
import { gBox, gCyl } from '../core/shapes';
import { mergeModel } from '../models/merge';
import { mats } from '../models/palette';
import { SEA } from './sea';

/** Builds the pier. Its +z axis points out to sea. */
export function buildPier(): Group {
  const pier = new Group();
  const middleDistance = (SEA.pierStart + SEA.pierEnd) / 2;
  pier.position.set(
    middleDistance * Math.cos(SEA.pierAngle),
    0,
    middleDistance * Math.sin(SEA.pierAngle),
  );
  pier.rotation.y = SEA.boat.yaw;
  const { plank, darkWood } = mats();
  const oldWood = stdMat(0x8a5e34);
  for (let boardIndex = 0; boardIndex < 18; boardIndex++) {
    const board = add(
      pier,
      gBox(2.3, 0.09, 0.48),
      boardIndex % 3 ? plank : oldWood,
      0,
      0.05,
      -4.7 + 0.55 * boardIndex,
    );
    board.receiveShadow = true;
  }
  for (const side of [-1, 1]) {
    for (let postIndex = 0; postIndex < 4; postIndex++) {
      add(
        pier,
        gCyl(0.11, 0.13, 2.6, 7),
        darkWood,
        1.05 * side,
        -1.25,
        -4.5 + 2.6 * postIndex,
        false,
      );
      add(
        pier,
        gCyl(0.05, 0.05, 0.6, 6),
        darkWood,
        1.1 * side,
        0.36,
        -3.8 + 2.6 * postIndex,
        false,
      );
    }
    add(pier, gBox(0.08, 0.08, 8.5), darkWood, 1.1 * side, 0.66, 0.4, false);
  }
  return mergeModel(pier);
}

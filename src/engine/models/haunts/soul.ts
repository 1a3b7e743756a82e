/*
 * Builds a floating ghost: a folded sheet with two stubby arms and a dark face. The sheet is a
 * lathe shape whose lower part is pushed into folds, and it hangs with the arms and the face in
 * `floatingPart`, above the ground. The rig has no legs.
 */
import { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, latheGeometry, moveVertices, sharedGeometry } from '../../core/shapes';
import { blRig } from '../merge';
import type { AnimalRig } from '../rigs';
import { createHauntMaterial, hauntMaterials } from './parts';

/** Number of folds around the ghost's sheet. */
const FOLD_COUNT = 7;

const ghostSheetGeometry = () =>
  sharedGeometry('lençol', () => {
    const outline = [
      [0.46, 0.24],
      [0.47, 0.36],
      [0.44, 0.52],
      [0.385, 0.74],
      [0.365, 0.92],
      [0.33, 1.08],
      [0.25, 1.22],
      [0.13, 1.3],
      [0.001, 1.325],
    ] as const;
    // Six columns per fold let the vertices hit both the ridges and the valleys of the cosine. The
    // fold count must be whole, or the sheet would not close.
    const cloth = moveVertices(latheGeometry(outline, 6 * FOLD_COUNT), (point) => {
      // Runs from 1 at the hem to 0 at y = 0.84 and above, so the shoulders stay smooth. On a
      // ridge, the hem widens from 0.46 to about 0.51 and drops from 0.24 to 0.11.
      const lowness = Math.max(0, 1 - (point.y - 0.24) / 0.6);
      const fold = Math.cos(FOLD_COUNT * Math.atan2(point.x, point.z));
      const widening = 1 + 0.11 * lowness * fold;
      point.x *= widening;
      point.z *= widening;
      point.y -= 0.13 * lowness ** 3 * fold;
    });
    cloth.computeVertexNormals();
    return cloth;
  });

/** Returns the `alma penada`, a lost soul: it looks like a ghost under a white sheet. */
export const buildLostSoul = (): AnimalRig =>
  blRig('alma penada', (): AnimalRig => {
    const { dark } = hauntMaterials();
    const sheetMaterial = createHauntMaterial(0xf4f6ff, {
      transparent: true,
      opacity: 0.9,
      emissive: 0x3a4a7a,
      emissiveIntensity: 1,
    });
    const root = new Group();
    const body = addGroup(root);
    // This height and `floatY` in the returned rig are the same number and must stay equal.
    const floatingPart = addGroup(body, [0, 0.35, 0]);
    add(floatingPart, ghostSheetGeometry(), sheetMaterial);
    for (const side of [1, -1]) {
      const arm = add(floatingPart, ball(0.13, 12, 10), sheetMaterial, 0.42 * side, 0.78, 0.08);
      arm.scale.set(1, 1.25, 1.1);
      arm.rotation.z = 0.5 * side;
    }

    // The head group holds just the face. Turning it moves eyes and mouth across the sheet, which
    // stays still.
    const head = addGroup(floatingPart, [0, 0.98, 0]);
    for (const side of [1, -1]) {
      const eye = add(head, ball(0.065, 12, 10), dark, 0.125 * side, 0.06, 0.315, false);
      eye.scale.set(0.85, 1.5, 0.45);
      eye.rotation.z = 0.22 * side;
    }
    add(head, ball(0.06, 12, 10), dark, 0, -0.13, 0.352, false).scale.set(0.85, 1.2, 0.4);
    return {
      root,
      body,
      head,
      legs: [],
      floatingPart,
      floatY: 0.35,
      skinMaterial: sheetMaterial,
    };
  });

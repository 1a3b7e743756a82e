/*
 * Builds the figure of an upright wolf in three tones of fur. Torso, mane and neck sit directly in
 * `body`, while head, tail, arms and legs are groups placed at their joints, so they can swing
 * separately. Parts overlap on purpose, which hides the gaps when a joint turns. The builder
 * passes through `blRig`, and the returned rig gives the main fur as its skin; the light and dark
 * fur are separate materials.
 */
import { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gCone, gCyl } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { blRig } from '../merge';
import type { AnimalRig } from '../rigs';
import { addClaws, createHauntMaterial, hauntMaterials } from './parts';

export const buildWerewolf = (): AnimalRig =>
  blRig('lobisomem', (): AnimalRig => {
    const materials = hauntMaterials();
    const fur = createHauntMaterial(0x4a3e36);
    const lightFur = createHauntMaterial(0x8a7a6a);
    const darkFur = createHauntMaterial(0x2c2420);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.64, 0.72, 0.46, 0.18), fur, 0, 1.15, 0);
    add(body, roundedBox(0.5, 0.3, 0.38, 0.12), fur, 0, 0.82, 0);
    const chest = add(body, ball(0.26, 14, 10), lightFur, 0, 1.2, 0.13, false);
    chest.scale.set(0.9, 1.15, 0.55);
    // the mane: a ball with tufts that stand away from it
    add(body, ball(0.4, 16, 12), darkFur, 0, 1.44, -0.05).scale.set(1.08, 0.72, 0.85);
    for (let i = 0; i < 9; i++) {
      const angle = (i / 9) * 2 * Math.PI;
      const sin = Math.sin(angle);
      const cos = Math.cos(angle);
      // Leaves the front of the mane open for the head. Of nine tufts, 40 degrees apart, those at
      // 0, 40 and 320 degrees are skipped, as their cosines are 1 and 0.77; six remain.
      if (cos > 0.7) continue;
      // Turning the group by the same angle makes its +z axis point away from the neck, so one
      // tilt of 2.5 points every tuft outward and down.
      const tuft = addGroup(body, [0.34 * sin, 1.42, 0.27 * cos - 0.05], [0, angle, 0]);
      add(tuft, gCone(0.1, 0.34, 5), i % 2 ? darkFur : fur, 0, -0.06, 0.05).rotation.x = 2.5;
    }
    for (const [y, z] of [
      [1.28, -0.29],
      [1.08, -0.27],
      [0.9, -0.23],
    ] as const) {
      add(body, gCone(0.09, 0.24, 5), darkFur, 0, y, z, false).rotation.x = -2.1;
    }

    const head = addGroup(body, [0, 1.66, 0.22]);
    add(head, roundedBox(0.38, 0.32, 0.34, 0.12), fur);
    add(head, roundedBox(0.21, 0.15, 0.3, 0.06), lightFur, 0, -0.04, 0.25);
    // The lower jaw ends at z = 0.34, the muzzle at 0.4. The fangs hang in this overhang, at
    // 0.345, and so stay visible in front of the jaw.
    add(head, roundedBox(0.17, 0.06, 0.25, 0.025), darkFur, 0, -0.135, 0.215, false);
    add(head, ball(0.052, 10, 8), materials.dark, 0, 0.025, 0.4, false).scale.set(1.2, 0.8, 0.8);
    for (const side of [1, -1]) {
      const eye = add(head, ball(0.042, 10, 8), materials.wolfEye, 0.1 * side, 0.065, 0.16, false);
      eye.scale.set(1.3, 0.72, 0.6);
      eye.rotation.z = 0.4 * side;
      const brow = add(
        head,
        roundedBox(0.15, 0.05, 0.08, 0.02),
        darkFur,
        0.1 * side,
        0.118,
        0.155,
        false,
      );
      brow.rotation.z = 0.38 * side;
      // The ear's group starts at the skull and leans outward, carrying the pale inner cone along
      // with the outer one.
      const ear = addGroup(head, [0.13 * side, 0.15, -0.04], [-0.15, 0, -0.28 * side]);
      add(ear, gCone(0.085, 0.26, 5), fur, 0, 0.1, 0).scale.z = 0.6;
      add(ear, gCone(0.05, 0.18, 5), lightFur, 0, 0.08, 0.03, false).scale.z = 0.4;
      add(
        head,
        gCone(0.022, 0.09, 5),
        materials.claw,
        0.07 * side,
        -0.14,
        0.345,
        false,
      ).rotation.x = Math.PI;
      // tufts of fur on the cheeks
      const furTuft = add(head, gCone(0.09, 0.24, 5), lightFur, 0.19 * side, -0.09, 0.04, false);
      furTuft.rotation.z = 2.3 * -side;
    }

    const tail = addGroup(body, [0, 0.95, -0.3]);
    // The tilt points the tail back and down. The offset brings the cone's wide end close to the
    // group's origin, so the tail swings from its root, where the dark ball covers the joint.
    add(tail, gCone(0.13, 0.62, 7), fur, 0, -0.12, -0.22).rotation.x = -2.15;
    add(tail, ball(0.1, 8, 6), darkFur, 0, 0.02, -0.02, false);

    const arms = [1, -1].map((side) => {
      const shoulder = addGroup(body, [0.4 * side, 1.42, 0.05], [-0.35, 0, 0.15 * side]);
      add(shoulder, ball(0.16, 12, 10), fur);
      add(shoulder, roundedBox(0.17, 0.62, 0.17, 0.07), fur, 0, -0.28, 0);
      add(shoulder, roundedBox(0.2, 0.24, 0.2, 0.08), darkFur, 0, -0.5, 0);
      add(shoulder, gCone(0.09, 0.2, 5), darkFur, 0, -0.3, -0.1, false).rotation.x = -2.6;
      addClaws(shoulder, -0.68, 0.06, 0.2, materials.claw);
      return shoulder;
    });
    const legs = [1, -1].map((side) => {
      const hip = addGroup(body, [0.2 * side, 0.78, 0]);
      // The thigh's lower end tilts forward and the shin's backward, which gives the bent hind leg
      // of a dog. The foot's underside is 0.72 + 0.06 = 0.78 below the hip, equal to the hip's
      // height, so it meets the ground.
      add(hip, roundedBox(0.25, 0.44, 0.3, 0.1), fur, 0, -0.14, 0.03).rotation.x = -0.35;
      add(hip, roundedBox(0.15, 0.4, 0.16, 0.06), fur, 0, -0.47, -0.05).rotation.x = 0.3;
      add(hip, roundedBox(0.2, 0.12, 0.34, 0.05), darkFur, 0, -0.72, 0.05);
      for (const x of [-0.06, 0, 0.06]) {
        add(hip, gCone(0.022, 0.09, 5), materials.claw, x, -0.745, 0.24, false).rotation.x =
          Math.PI / 2;
      }
      return hip;
    });
    // The neck tilts forward to bridge torso and head. It belongs to the body, so it stays put
    // when the head turns.
    add(body, gCyl(0.2, 0.24, 0.12, 10), fur, 0, 1.55, 0.08).rotation.x = 0.6;
    return { root, body, head, legs, arms, tail, lean: 0.12, skinMaterial: fur };
  });

/*
 * Assembles the figure of a dried-up corpse from boxes, balls, cones and cylinders. The builder is
 * handed to `blRig` with the key `corpo-seco` and returns its groups as a rig. `root` holds
 * `body`, which carries head, arms and legs as groups of their own, so that turning such a group
 * swings the part about its joint. Positions within a limb are therefore relative to that joint.
 */
import { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCone, gCyl } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { blRig } from '../merge';
import type { AnimalRig } from '../rigs';
import { addClaws, createHauntMaterial, hauntMaterials } from './parts';

/** Returns the `corpo-seco`: a dead man, dried up until his skin looks like bark. */
export const buildDryCorpse = (): AnimalRig =>
  blRig('corpo-seco', (): AnimalRig => {
    const materials = hauntMaterials();
    const barkMaterial = createHauntMaterial(0x7a6a55, { flatShading: true });
    const darkBarkMaterial = createHauntMaterial(0x54473a, { flatShading: true });
    const ragMaterial = createHauntMaterial(0x4a4a44);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.42, 0.78, 0.28, 0.1), barkMaterial, 0, 1.22, 0);
    // The ribs get narrower downwards: 0.4, 0.37 and 0.34. Their front lies at z = 0.162, ahead of
    // the chest at 0.14, while their back at -0.138 stays hidden inside it.
    [1.42, 1.28, 1.14].forEach((y, i) => {
      add(body, roundedBox(0.4 - 0.03 * i, 0.05, 0.3, 0.02), darkBarkMaterial, 0, y, 0.012, false);
    });
    add(body, gBox(0.045, 0.4, 0.02), darkBarkMaterial, 0, 1.27, 0.155, false);
    add(body, roundedBox(0.5, 0.34, 0.32, 0.06), ragMaterial, 0, 0.92, 0);
    for (const [x, z, length] of [
      [-0.16, 0.12, 0.3],
      [0.03, 0.14, 0.22],
      [0.18, 0.1, 0.34],
      [0, -0.13, 0.3],
    ] as const) {
      // Subtracting half the length puts the upper end of the strips at y = 0.78, inside the rag,
      // whatever their length: 0.3 gives a centre at 0.63 and a tip at 0.48.
      const strip = add(body, gCone(0.09, length, 4), ragMaterial, x, 0.78 - length / 2, z, false);
      strip.rotation.x = Math.PI;
      strip.scale.z = 0.35;
    }
    // a twig with leaves grows on the shoulder
    const twig = addGroup(body, [0.17, 1.56, -0.06], [-0.3, 0, -0.5]);
    add(twig, gCone(0.03, 0.34, 5), darkBarkMaterial, 0, 0.17, 0);
    // The branch starts 0.16 up the twig and leans toward -x. Its tip ends near (-0.13, 0.285),
    // where the second leaf sits.
    const branch = addGroup(twig, [0, 0.16, 0], [0, 0, 0.8]);
    add(branch, gCone(0.018, 0.18, 4), darkBarkMaterial, 0, 0.09, 0, false);
    for (const [x, y] of [
      [0.04, 0.3],
      [-0.14, 0.27],
    ] as const) {
      add(twig, ball(0.05, 8, 6), createHauntMaterial(0x6f8f3a), x, y, 0, false).scale.set(
        1,
        0.6,
        0.35,
      );
    }

    const head = addGroup(body, [0, 1.8, 0.03]);
    add(head, gCyl(0.07, 0.09, 0.2, 7), darkBarkMaterial, 0, -0.2, -0.02);
    add(head, roundedBox(0.3, 0.36, 0.3, 0.1), barkMaterial);
    add(head, roundedBox(0.2, 0.1, 0.2, 0.04), barkMaterial, 0, -0.18, 0.06, false);
    for (const side of [1, -1]) {
      add(head, ball(0.066, 10, 8), materials.dark, 0.075 * side, 0.035, 0.135, false).scale.set(
        1,
        1.1,
        0.5,
      );
      add(head, ball(0.032, 8, 6), materials.wispGlow, 0.072 * side, 0.03, 0.16, false);
      // The sign of `side` raises the outer end of both brows, which gives a frown.
      add(
        head,
        gBox(0.11, 0.03, 0.05),
        darkBarkMaterial,
        0.075 * side,
        0.105,
        0.145,
        false,
      ).rotation.z = 0.3 * side;
    }
    add(head, gBox(0.17, 0.05, 0.03), materials.dark, 0, -0.115, 0.15, false);
    for (const x of [-0.05, 0.005, 0.055]) {
      add(head, gBox(0.018, 0.03, 0.02), materials.claw, x, -0.1, 0.165, false);
    }
    for (const [x, z, turn] of [
      [-0.15, -0.03, -0.12],
      [-0.07, -0.15, -0.05],
      [0.06, -0.15, 0.06],
      [0.15, -0.04, 0.14],
    ] as const) {
      // The turn about z takes effect before the half turn about x. A negative turn at x = -0.15
      // thus moves the tip to about -0.13, so the strands lean inward.
      const strand = add(head, gCone(0.035, 0.4, 5), materials.dark, x, -0.07, z, false);
      strand.rotation.set(Math.PI, 0, turn);
    }
    add(head, ball(0.15, 10, 6), materials.dark, 0, 0.115, -0.045, false).scale.set(
      1.1,
      0.55,
      0.95,
    );

    // The negative turn about x swings the hanging arms forward, toward +z. As with the legs, the
    // limb on the +x side comes first in the array.
    const arms = [1, -1].map((side) => {
      const shoulder = addGroup(body, [0.27 * side, 1.55, 0.02], [-0.55, 0, 0]);
      add(shoulder, ball(0.085, 8, 6), barkMaterial);
      add(shoulder, gCyl(0.05, 0.04, 0.42, 6), barkMaterial, 0, -0.2, 0);
      add(shoulder, ball(0.055, 7, 5), darkBarkMaterial, 0, -0.42, 0, false);
      add(shoulder, gCyl(0.045, 0.05, 0.4, 6), barkMaterial, 0, -0.62, 0);
      addClaws(shoulder, -0.9, 0.045, 0.19, materials.claw);
      return shoulder;
    });
    // The soles must reach the ground: the foot's underside is 0.785 + 0.035 = 0.82 below the hip,
    // which is exactly the hip's height. Change both together.
    const legs = [1, -1].map((side) => {
      const hip = addGroup(body, [0.12 * side, 0.82, 0]);
      add(hip, roundedBox(0.12, 0.82, 0.12, 0.04), barkMaterial, 0, -0.39, 0);
      add(hip, ball(0.08, 8, 6), darkBarkMaterial, 0, -0.4, 0.02, false);
      add(hip, roundedBox(0.15, 0.07, 0.28, 0.03), darkBarkMaterial, 0, -0.785, 0.06);
      return hip;
    });
    return { root, body, head, legs, arms, lean: 0.15, skinMaterial: barkMaterial };
  });

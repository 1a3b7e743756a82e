/*
 * Builds hen and rooster from the same white body, wings, head and legs, and branches on isMale
 * for the collar, tail, comb and wattle. The flag also goes into the model key, which keeps the
 * two rigs apart. Head and legs are groups inside body, so they follow it and can still turn about
 * their own origins.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCone, gCyl } from '../core/shapes';
import { animalMats, animalModelKey, cuteEye } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Returns a hen, or a rooster with a high comb, a golden collar and a tail of long dark feathers. */
export const buildChicken = (isMale = false): AnimalRig =>
  blRig(animalModelKey('galinha', isMale), (): AnimalRig => {
    const materials = animalMats();
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.28), materials.white, 0, 0.42, 0).scale.set(1, 0.9, 1.15);
    // the breast, which connects body and head
    add(body, ball(0.17), materials.white, 0, 0.54, 0.16).scale.set(0.95, 1.1, 0.95);
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.15, 16, 12), materials.white, 0.25 * side, 0.44, -0.03);
      wing.scale.set(0.42, 0.82, 1.3);
      wing.rotation.set(-0.25, 0, 0.12 * side);
    }
    if (isMale) {
      const collar = add(body, ball(0.2), smooth(0xe0902a), 0, 0.6, 0.17);
      collar.scale.set(0.98, 0.72, 0.95);
      const green = smooth(0x2f6b5a);
      // The five plumes fan out from the middle: i = 2 gives x = 0.14, a height of 0.7 - 0.12 =
      // 0.58 and a sideways tilt of -0.56, which leans the tip outward. The negative x rotation
      // leans them all backward.
      for (const i of [-2, -1, 0, 1, 2]) {
        const plume = add(body, gCone(0.075, 0.46, 10), green, 0.07 * i, 0.7 - 0.03 * i * i, -0.38);
        plume.rotation.set(-0.75, 0, -0.28 * i);
        plume.scale.x = 0.6;
      }
    } else {
      for (const [x, height] of [
        [-0.09, 0.58],
        [0, 0.63],
        [0.09, 0.58],
      ] as const) {
        const feather = add(body, gCone(0.08, 0.26, 10), materials.white, x, height, -0.32);
        // The tilt comes from x itself, so the outer feathers lean away from the middle one by
        // 0.225 radians and that one stays straight.
        feather.rotation.set(-0.65, 0, -2.5 * x);
      }
    }

    // the head is a group of its own, because it moves back and forth while the hen walks
    const head = addGroup(body, [0, 0.68, 0.24]);
    add(head, ball(0.15), materials.white);
    for (const [y, z, radius] of [
      [0.15, 0.07, 0.045],
      [0.17, 0, 0.055],
      [0.145, -0.07, 0.042],
    ] as const) {
      const combBump = add(
        head,
        ball(radius, 12, 10),
        materials.red,
        0,
        isMale ? y + 0.03 : y,
        z,
        false,
      );
      combBump.scale.set(0.7, 1, 1);
      // This replaces the hen's scale rather than multiplying it, so the rooster's middle bump
      // reaches 0.055 * 1.9, about 0.10, above its centre.
      if (isMale) combBump.scale.set(1, 1.9, 1.35);
    }
    // A cone points up by default; the quarter turn about x aims the beak at +z, the way the bird
    // faces.
    add(head, gCone(0.045, 0.12, 10), materials.orange, 0, -0.005, 0.185, false).rotation.x =
      Math.PI / 2;
    const wattle = add(head, ball(0.036, 12, 10), materials.red, 0, -0.075, 0.15, false);
    wattle.scale.set(0.8, 1.35, 0.8);
    if (isMale) wattle.scale.set(1.3, 2.4, 1.1);
    for (const side of [1, -1]) cuteEye(head, 0.085 * side, 0.035, 0.1, 0.026, side);

    const legs = [1, -1].map((side) => {
      // The group's origin is the point the leg turns about, halfway up the shank. The foot's
      // underside ends just above y = 0, so lowering the group would sink it into the ground.
      const leg = addGroup(body, [0.09 * side, 0.12, 0]);
      add(leg, gCyl(0.025, 0.022, 0.22, 8), materials.orange);
      add(leg, ball(0.055, 12, 8), materials.orange, 0, -0.1, 0.03, false).scale.set(
        0.95,
        0.3,
        1.35,
      );
      return leg;
    });
    return { root, body, head, legs };
  });

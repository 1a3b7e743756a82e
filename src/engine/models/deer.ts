/*
 * Builds a deer facing +z out of scaled balls, cylinders and cones, inside a builder function
 * handed to `blRig` under a key that differs for bucks. The groups are nested root, body, neck,
 * head, so turning the neck carries the head, ears and antlers with it. Positions inside a group
 * are relative to its pivot, and the returned rig names the groups that can be moved.
 */
import { Group, type MeshStandardMaterial } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCone, gCyl } from '../core/shapes';
import { addFourLegs, animalMats, cuteEye } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/**
 * The parts of a deer's model that can change. `neck` is lowered to graze; `furMaterials` flash when the deer is hit.
 */
export type DeerRig = AnimalRig & { neck: Group; furMaterials: MeshStandardMaterial[] };

/** Returns a wild deer; a buck has antlers. */
export const buildDeer = (isBuck: boolean): DeerRig =>
  blRig(`veado ${isBuck}`, (): DeerRig => {
    const materials = animalMats();
    const fur = smooth(0xa86f3a);
    const lightFur = smooth(0xf0dcb8);
    const hoofMaterial = smooth(0x4a3020);
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.4, 24, 16), fur, 0, 1, 0).scale.set(0.78, 0.75, 1.5);
    add(body, ball(0.36), lightFur, 0, 0.9, 0.02, false).scale.set(0.74, 0.7, 1.4);
    add(body, ball(0.2), fur, 0, 1.09, 0.42).scale.set(0.95, 1.02, 0.95);
    for (const [x, z] of [
      [0.11, 0.16],
      [-0.12, 0.05],
      [0.12, -0.12],
      [-0.1, -0.27],
    ] as const) {
      // Puts each spot on the back's surface: the body ball's radii are 0.4 * 0.78 = 0.312, 0.3
      // and 0.6 around y = 1. For x = 0.11, z = 0.16 this gives y ≈ 1.27. A spot outside that
      // ellipse would make the root NaN, so change these numbers together with the body's scale.
      const y = 1 + 0.3 * Math.sqrt(1 - (x / 0.312) ** 2 - (z / 0.6) ** 2);
      add(body, ball(0.036, 10, 8), lightFur, x, y - 0.012, z, false).scale.set(1, 0.6, 1.2);
    }
    add(body, ball(0.09, 14, 10), materials.white, 0, 1.12, -0.6, false).scale.set(0.85, 1.2, 0.8);

    const neck = addGroup(body, [0, 1.15, 0.5]);
    add(neck, gCyl(0.1, 0.14, 0.62, 16), fur, 0, 0.25, 0.08).rotation.x = 0.35;
    add(neck, ball(0.142, 16, 12), fur, 0, -0.03, -0.02);
    const throat = add(neck, ball(0.08, 14, 12), lightFur, 0, 0.3, 0.19, false);
    throat.scale.set(0.85, 2.5, 0.6);
    throat.rotation.x = 0.35;

    const head = addGroup(neck, [0, 0.58, 0.2]);
    add(head, ball(0.17), fur, 0, 0, 0.05).scale.set(1.05, 0.98, 1.4);
    add(head, ball(0.1, 16, 12), lightFur, 0, -0.055, 0.25, false).scale.set(0.9, 0.78, 1.1);
    add(head, ball(0.036, 12, 10), materials.black, 0, -0.015, 0.352, false).scale.set(
      1.15,
      0.8,
      0.8,
    );
    for (const side of [1, -1]) {
      cuteEye(head, 0.12 * side, 0.05, 0.2, 0.035, side);
      const ear = addGroup(head, [0.1 * side, 0.12, -0.04], [0, 0, -0.7 * side]);
      add(ear, ball(0.13, 14, 12), fur, 0, 0.11, 0).scale.set(0.5, 1.1, 0.3);
      add(ear, ball(0.09, 12, 10), materials.pink, 0, 0.11, 0.022, false).scale.set(
        0.45,
        1.1,
        0.25,
      );
      if (isBuck) head.add(createAntler(side, materials.horn));
    }

    const legs = addFourLegs(body, [0.17, 0.78, 0.42], (hip) => {
      add(hip, ball(0.12, 14, 10), fur, 0, 0.05, 0).scale.set(0.72, 2, 1.15);
      add(hip, gCyl(0.065, 0.045, 0.72, 10), fur, 0, -0.36, 0);
      // The hoof ends 0.735 + 0.045 = 0.78 below the hip, which equals the hip height passed
      // above, so change both together.
      add(hip, gCyl(0.05, 0.06, 0.09, 10), hoofMaterial, 0, -0.735, 0.008, false);
    });
    // Body, neck, head, ears and legs share this one fur material; the light fur and hooves have
    // their own and stay out of the list.
    return { root, body, neck, head, legs, furMaterials: [fur] };
  });

function createAntler(side: number, horn: MeshStandardMaterial): Group {
  const beam = new Group();
  beam.position.set(0.09 * side, 0.16, -0.04);
  beam.rotation.z = -0.35 * side;
  add(beam, gCyl(0.01, 0.036, 0.46, 8), horn, 0, 0.23, 0);
  for (const [y, length] of [
    [0.15, 0.23],
    [0.29, 0.17],
  ] as const) {
    const tine = addGroup(beam, [0, y, 0], [0.75, 0, -0.35 * side]);
    // Half the length lifts the cone so that its base, not its middle, sits on the beam.
    add(tine, gCone(0.027, length, 8), horn, 0, length / 2, 0);
  }
  return beam;
}

/*
 * Builds a duck facing +z from simple shapes, inside a builder function handed to `blRig`. The
 * head and both legs are groups of their own under the body, so they can turn separately, while
 * the neck is a plain mesh that stays with the body. The sex changes the model key, the head and
 * neck colour, and the collar.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCone, gCyl, torusGeometry } from '../core/shapes';
import { animalMats, animalModelKey, cuteEye } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Returns a duck; a drake has a green head and a white collar. */
export const buildDuck = (isMale = false): AnimalRig =>
  blRig(animalModelKey('pato', isMale), (): AnimalRig => {
    const materials = animalMats();
    const footMaterial = smooth(0xf08a20);
    const headMaterial = isMale ? smooth(0x2f7a4a) : materials.white;
    const root = new Group();
    const body = addGroup(root);

    add(body, ball(0.25, 18, 12), materials.white, 0, 0.38, 0).scale.set(1, 0.75, 1.45);
    const tail = add(body, gCone(0.1, 0.24, 10), materials.white, 0, 0.5, -0.36);
    tail.rotation.x = -0.9;
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.16, 14, 10), materials.cream, 0.21 * side, 0.42, -0.06);
      wing.scale.set(0.35, 0.7, 1.5);
      wing.rotation.x = 0.18;
    }
    const neck = add(body, gCyl(0.075, 0.11, 0.32, 12), headMaterial, 0, 0.62, 0.24);
    neck.rotation.x = -0.08;
    // The torus is turned to lie flat around the neck. At y = 0.56 the neck's radius is about
    // 0.099, so a ring of radius 0.1 shows roughly its outer half.
    if (isMale)
      add(body, torusGeometry(0.1, 0.022, 20), materials.white, 0, 0.56, 0.245).rotation.x =
        Math.PI / 2;

    const head = addGroup(body, [0, 0.78, 0.24]);
    add(head, ball(0.135, 16, 12), headMaterial, 0, 0.02, 0.01);
    const bill = add(head, ball(0.09, 12, 8), materials.orange, 0, -0.02, 0.16, false);
    bill.scale.set(0.95, 0.32, 1.25);
    for (const side of [1, -1]) cuteEye(head, 0.085 * side, 0.055, 0.09, 0.025, side);

    const legs = [1, -1].map((side) => {
      const leg = addGroup(body, [0.09 * side, 0.12, 0]);
      add(leg, gCyl(0.025, 0.022, 0.22, 8), footMaterial);
      // a webbed foot: a flat wedge that opens forward
      const web = add(leg, gCone(0.09, 0.16, 3), footMaterial, 0, -0.105, 0.05, false);
      // Scaling comes before rotation, so the cone's local z, which ends up vertical, is what gets
      // thin; the turn then points the tip backward.
      web.scale.z = 0.22;
      web.rotation.x = -Math.PI / 2;
      return leg;
    });
    return { root, body, head, legs };
  });

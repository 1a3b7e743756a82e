/*
 * Builds a quail that faces +z, at the size of a hen, inside a group that shrinks it. The head and
 * the two legs are groups within `body`, so they can turn separately. The sex is part of the key
 * given to `blRig`, because the male has extra parts on its head.
 */
import { Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, gCone, gCyl } from '../core/shapes';
import { animalMats, animalModelKey, cuteEye } from './animal-parts';
import { blRig } from './merge';
import { smooth } from './palette';
import type { AnimalRig } from './rigs';

/** Dark speckles on the back: position (x, y, z) in metres. */
const SPECKLES = [
  [0.12, 0.62, -0.06],
  [-0.1, 0.64, 0.02],
  [0.02, 0.63, -0.16],
  [0.19, 0.53, -0.14],
  [-0.18, 0.55, -0.12],
  [-0.04, 0.57, -0.26],
] as const;

/**
 * Returns a quail; the male has a dark throat and pale brows. It is built as large as a hen, so that the hen's walk
 * fits, and then scaled down.
 */
export const buildQuail = (isMale = false): AnimalRig =>
  blRig(animalModelKey('codorna', isMale), (): AnimalRig => {
    const materials = animalMats();
    const brown = smooth(0x8a6440);
    const breastMaterial = smooth(0xe9d8b4);
    const dark = smooth(0x4a3422);
    const root = new Group();
    // The scale is on a group between `root` and `body`. Both keep a scale of 1, so moving `body`
    // by 0.1 moves the bird by 0.062 m, while `root` is placed in full metres.
    const body = addGroup(addGroup(root, undefined, undefined, 0.62));

    add(body, ball(0.28, 16, 12), brown, 0, 0.4, 0).scale.set(1, 0.92, 1.15);
    add(body, ball(0.2, 14, 10), breastMaterial, 0, 0.37, 0.14, false).scale.set(1, 1, 0.95);
    for (const [x, y, z] of SPECKLES) {
      add(body, ball(0.035, 8, 6), dark, x, y, z, false).scale.y = 0.5;
    }
    for (const side of [1, -1]) {
      const wing = add(body, ball(0.16, 12, 10), dark, 0.24 * side, 0.42, -0.05);
      wing.scale.set(0.4, 0.75, 1.3);
      add(body, ball(0.13, 10, 8), brown, 0.27 * side, 0.45, -0.01, false).scale.set(0.4, 0.6, 1.1);
    }
    // The cone's tip points backward and slightly down, since 1.9 radians is a little more than a
    // quarter turn.
    add(body, gCone(0.1, 0.2, 8), dark, 0, 0.42, -0.35).rotation.x = -1.9;

    const head = addGroup(body, [0, 0.64, 0.24]);
    add(head, ball(0.14, 14, 10), brown);
    // The dark cap reaches 0.055 + 0.09 = 0.145 above the middle of the head, just beyond the
    // head's own 0.14; a smaller one would vanish inside it.
    add(head, ball(0.12, 12, 8), dark, 0, 0.055, -0.02, false).scale.set(0.85, 0.75, 1);
    add(head, ball(0.08, 10, 8), breastMaterial, 0, -0.05, 0.07, false);
    add(head, gCone(0.03, 0.09, 8), dark, 0, -0.005, 0.16, false).rotation.x = Math.PI / 2;
    if (isMale) {
      const browMaterial = smooth(0xf3e6c4);
      // Slightly larger than the pale throat, and a little lower and further forward, so the dark
      // colour shows in front of it.
      add(head, ball(0.088, 12, 8), smooth(0x3a2a1c), 0, -0.06, 0.075, false);
      for (const side of [1, -1]) {
        const streak = add(head, ball(0.05, 10, 8), browMaterial, 0.1 * side, 0.085, 0.045, false);
        streak.scale.set(0.45, 0.36, 2);
        streak.rotation.y = 0.45 * side;
      }
    }
    for (const side of [1, -1]) cuteEye(head, 0.08 * side, 0.03, 0.095, 0.028, side);

    // The leg at +x comes first, as `AnimalRig` requires. The foot's underside is 0.115 below the
    // hip, which is at 0.12, so it ends just above the ground.
    const legs = [1, -1].map((side) => {
      const leg = addGroup(body, [0.09 * side, 0.12, 0]);
      add(leg, gCyl(0.02, 0.02, 0.22, 6), materials.pink);
      add(leg, ball(0.05, 8, 6), materials.pink, 0, -0.1, 0.03, false).scale.set(1, 0.3, 1.4);
      return leg;
    });
    return { root, body, head, legs };
  });

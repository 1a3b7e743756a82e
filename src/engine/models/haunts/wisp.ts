/*
 * Models a floating flame with a face by nesting groups: body holds floatingPart, which carries
 * both flames, the sparks and the head, so moving floatingPart lifts the whole fire while body
 * stays at the ground. The outer flame and the core share one bent lathe shape and differ in scale
 * and material.
 */
import { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, latheGeometry, moveVertices, sharedGeometry } from '../../core/shapes';
import { blRig } from '../merge';
import type { AnimalRig } from '../rigs';
import { createHauntMaterial, hauntMaterials } from './parts';

/** Returns a drop-shaped flame whose tip curls over. */
const flameGeometry = () =>
  sharedGeometry('fogo-fátuo', () => {
    const outline = [
      [0.001, -0.26],
      [0.13, -0.225],
      [0.225, -0.13],
      [0.26, 0],
      [0.235, 0.12],
      [0.17, 0.25],
      [0.09, 0.4],
      [0.035, 0.53],
      [0.001, 0.6],
    ] as const;
    const flame = moveVertices(latheGeometry(outline, 18), (point) => {
      // Points up to y = 0.05 stay put, so the round belly keeps its shape. Above that the sine
      // pushes x to the positive side and turns negative beyond a height of about 0.48: the tip at
      // y = 0.6 gets 0.55, and moves by about -0.08 in x and -0.14 in z.
      const heightAboveMiddle = Math.max(0, point.y - 0.05);
      point.x += 0.35 * heightAboveMiddle * Math.sin(6.5 * heightAboveMiddle);
      point.z -= 0.45 * heightAboveMiddle * heightAboveMiddle;
    });
    flame.computeVertexNormals();
    return flame;
  });

/** Returns the will-o'-the-wisp: a small floating fire with a face. */
export const buildWisp = (): AnimalRig =>
  blRig('fogo-fátuo', (): AnimalRig => {
    const { dark } = hauntMaterials();
    const fireMaterial = createHauntMaterial(0x2f9f8c, {
      transparent: true,
      opacity: 0.72,
      emissive: 0x1aa888,
      emissiveIntensity: 1.3,
    });
    const coreMaterial = createHauntMaterial(0xd8fff2, {
      emissive: 0x7affd6,
      emissiveIntensity: 0.75,
    });
    const root = new Group();
    const body = addGroup(root);
    const floatingPart = addGroup(body, [0, 0.55, 0]);
    add(floatingPart, flameGeometry(), fireMaterial, 0, 0, 0, false);
    // Scaled and lowered, the core spans y from about -0.21 to 0.31, inside the outer flame's
    // -0.26 to 0.6.
    add(floatingPart, flameGeometry(), coreMaterial, 0, -0.05, 0.01, false).scale.set(
      0.66,
      0.6,
      0.66,
    );
    for (const [x, y, z, size] of [
      [0.3, 0.1, -0.05, 0.06],
      [-0.27, 0.26, -0.1, 0.045],
      [0.16, 0.42, -0.2, 0.035],
    ] as const) {
      add(floatingPart, ball(size, 8, 6), fireMaterial, x, y, z, false).scale.y = 1.4;
    }

    const head = addGroup(floatingPart, [0, 0.02, 0]);
    // At z = 0.225 the eyes lie in front of the core, whose surface ends near z = 0.18; further
    // back it would swallow them.
    for (const side of [1, -1]) {
      const eye = add(head, ball(0.048, 10, 8), dark, 0.09 * side, 0, 0.225, false);
      eye.scale.set(0.8, 1.35, 0.5);
      eye.rotation.z = -0.25 * side;
    }
    add(head, ball(0.03, 8, 6), dark, 0, -0.095, 0.235, false).scale.set(1.5, 0.8, 0.4);
    // floatY repeats the height at which floatingPart was placed, so the two numbers must change
    // together.
    return {
      root,
      body,
      head,
      legs: [],
      floatingPart,
      floatY: 0.55,
      skinMaterial: fireMaterial,
    };
  });

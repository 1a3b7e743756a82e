/*
 * Builds the figure of a scarecrow with a sack for a head, straw in its openings and a crooked
 * hat. The hat's geometry is turned on a lathe, then bent vertex by vertex, and is stored under
 * its own key. The rig's builder stacks shirt, sleeves and pole directly in `body`, whereas the
 * head and the two legs are groups that can turn about their own origins. The hat and the straw at
 * the neck belong to the head and follow its turns.
 */
import { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import {
  ball,
  gBox,
  gCone,
  gCyl,
  latheGeometry,
  moveVertices,
  sharedGeometry,
} from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import { blRig } from '../merge';
import type { AnimalRig } from '../rigs';
import { addStraw, createHauntMaterial, hauntMaterials } from './parts';

/** Returns an old hat with a sagging brim and a bent tip. */
const oldHatGeometry = () =>
  sharedGeometry('chapéu assombrado', () => {
    // Pairs of radius and height, from the rim up to the tip. The rim lies lowest, so the brim
    // sags.
    const outline = [
      [0.42, -0.05],
      [0.4, -0.01],
      [0.24, 0.02],
      [0.22, 0.08],
      [0.17, 0.24],
      [0.08, 0.36],
      [0.001, 0.42],
    ] as const;
    const hat = moveVertices(latheGeometry(outline, 16), (point) => {
      // The radius tells brim from crown. Beyond 0.3, the rim rises and dips by up to 0.05, twice
      // per round. Higher up, the crown shifts toward +x with the square of its height above 0.1:
      // at the tip, 0.9 * 0.32 ** 2 is about 0.09. The rings between stay round.
      const radius = Math.hypot(point.x, point.z);
      if (radius > 0.3) point.y += 0.05 * Math.sin(2 * Math.atan2(point.z, point.x) + 0.6);
      else if (point.y > 0.1) point.x += 0.9 * (point.y - 0.1) ** 2;
    });
    // Moving the vertices leaves the lathe's normals outdated, so the shading needs new ones.
    hat.computeVertexNormals();
    return hat;
  });

/** Returns the haunted scarecrow, which has climbed off its pole. */
export const buildHauntedScarecrow = (): AnimalRig =>
  blRig('espantalho assombrado', (): AnimalRig => {
    const materials = hauntMaterials();
    const shirtMaterial = createHauntMaterial(0xb8432f);
    const plaidMaterial = createHauntMaterial(0x7a2a20);
    const jeansMaterial = createHauntMaterial(0x5a6a8a);
    const sackMaterial = createHauntMaterial(0xcaa86a);
    const wood = createHauntMaterial(0x7a5632);
    const root = new Group();
    const body = addGroup(root);

    add(body, roundedBox(0.56, 0.62, 0.34, 0.09), shirtMaterial, 0, 1.03, 0);
    for (const y of [0.86, 1.03, 1.2]) {
      add(body, roundedBox(0.57, 0.045, 0.35, 0.02), plaidMaterial, 0, y, 0, false);
    }
    // These stripes are 0.355 deep, the horizontal ones 0.35 and the shirt 0.34. The small steps
    // keep the surfaces from coinciding, which would make them flicker.
    for (const x of [-0.15, 0.15])
      add(body, gBox(0.045, 0.52, 0.355), plaidMaterial, x, 1.03, 0, false);
    const patch = add(
      body,
      gBox(0.15, 0.14, 0.02),
      createHauntMaterial(0x5f8f4a),
      0.03,
      0.94,
      0.178,
      false,
    );
    patch.rotation.z = 0.2;
    // a rope as a belt
    add(body, roundedBox(0.5, 0.05, 0.32, 0.02), materials.darkStraw, 0, 0.73, 0, false);
    addStraw(body, [0.02, 0.73, 0.17], [-0.3, 0, 0], 3, 0.16);

    // the horizontal pole is still in the sleeves
    add(body, gCyl(0.045, 0.045, 1.3, 8), wood, 0, 1.22, 0).rotation.z = Math.PI / 2;
    for (const side of [1, -1]) {
      const sleeve = add(body, gCyl(0.1, 0.085, 0.34, 10), shirtMaterial, 0.4 * side, 1.21, 0);
      // Opposite quarter turns keep the sleeve's wider end, of radius 0.1, at the body on both
      // sides. The cuff has equal radii, so one direction does for both.
      sleeve.rotation.z = (side * Math.PI) / 2;
      const cuff = add(
        body,
        gCyl(0.11, 0.11, 0.05, 10),
        plaidMaterial,
        0.56 * side,
        1.21,
        0,
        false,
      );
      cuff.rotation.z = Math.PI / 2;
      // The bundle's -y axis ends up pointing outward and slightly down, so the straw sticks out
      // of the cuff around the pole.
      addStraw(body, [0.57 * side, 1.21, 0], [0, 0, (side * Math.PI) / 2 - 0.35 * side], 6, 0.26);
      addStraw(body, [0.4 * side, 1.14, 0.02], [0, 0, 0.2 * side], 3, 0.2);
    }

    const head = addGroup(body, [0, 1.62, 0], [0, 0, 0]);
    add(head, ball(0.27, 16, 12), sackMaterial).scale.set(1, 1.06, 0.96);
    for (const side of [1, -1]) {
      add(head, ball(0.078, 10, 8), materials.dark, 0.105 * side, 0.03, 0.215, false).scale.z = 0.5;
      const eye = add(head, ball(0.052, 10, 8), materials.ember, 0.1 * side, 0.025, 0.24, false);
      eye.scale.set(1.15, 0.75, 0.6);
      eye.rotation.z = 0.45 * side;
      const brow = add(
        head,
        gBox(0.13, 0.025, 0.03),
        materials.dark,
        0.1 * side,
        0.098,
        0.235,
        false,
      );
      brow.rotation.z = 0.4 * side;
    }
    // a mouth of five stitches along a crooked seam
    add(head, gBox(0.2, 0.014, 0.02), materials.dark, 0, -0.108, 0.238, false).rotation.z = 0.06;
    // The outer stitches step back to follow the round sack: z is 0.24 in the middle and 0.216 at
    // either end. Their rise of 0.003 per step matches the slant of the seam.
    for (let i = -2; i <= 2; i++) {
      const surfaceZ = 0.24 - 0.006 * i * i;
      add(
        head,
        gBox(0.014, 0.062, 0.02),
        materials.dark,
        0.045 * i,
        -0.108 + 0.003 * i,
        surfaceZ,
        false,
      );
    }
    const hat = addGroup(head, [0.01, 0.17, -0.02], [-0.1, 0.4, -0.12]);
    add(hat, oldHatGeometry(), materials.straw);
    add(hat, gCyl(0.212, 0.232, 0.06, 16), createHauntMaterial(0x8a3a2a), 0, 0.06, 0, false);
    // The straw at the neck straddles the top of the shirt, at 1.62 - 0.28 = 1.34 above the
    // ground.
    for (let i = 0; i < 6; i++) {
      const angle = (i / 6) * 2 * Math.PI + 0.5;
      const x = 0.17 * Math.sin(angle);
      const z = 0.17 * Math.cos(angle);
      add(head, gCone(0.035, 0.17, 4), materials.darkStraw, x, -0.28, z, false).rotation.x =
        Math.PI;
    }

    const legs = [1, -1].map((side) => {
      const hip = addGroup(body, [0.13 * side, 0.72, 0]);
      add(hip, roundedBox(0.17, 0.7, 0.17, 0.05), jeansMaterial, 0, -0.33, 0);
      add(
        hip,
        roundedBox(0.19, 0.05, 0.19, 0.02),
        createHauntMaterial(0x46546f),
        0,
        -0.6,
        0,
        false,
      );
      // The longest stalks are tilted by 0.35, so they reach about 0.16 down, to 0.72 below the
      // hip: just the ground.
      addStraw(hip, [0, -0.56, 0], [0, 0, 0], 6, 0.17);
      return hip;
    });
    // The rig names no `arms`, because the sleeves are fixed to the body and move with it.
    return { root, body, head, legs, skinMaterial: shirtMaterial };
  });

/*
 * Builds a well from the ground up: a stone ring holding water, a winch with a bucket, and a
 * gabled roof on a timber frame. Apart from the bucket's parts and the shingles, which sit in a
 * parent's own space, the parts share one group's coordinates, so their heights and offsets depend
 * on one another. The roof colour is the only input, and it is part of the key given to blRig.
 */
import { BackSide, Group } from 'three';
import { add, addGroup } from '../core/meshes';
import { ball, discGeo, gBox, gCyl, pipeGeometry, torusGeometry } from '../core/shapes';
import { blRig } from './merge';
import { mats, smooth } from './palette';

/** How steep the roof is, in radians. */
const ROOF_SLOPE = 0.62;

/** Returns the well; the colour of its roof shows its level. */
export const buildWell = (roofColor: number) =>
  blRig(`poco ${roofColor}`, () => {
    const group = new Group();
    const wood = smooth(0x8a5a33);
    const darkWood = smooth(0x6b4426);
    const rope = smooth(0xc9a46a);

    // the wall
    add(group, pipeGeometry(0.9, 1, 0.8, 28), smooth(0xa8a296), 0, 0.4).receiveShadow = true;
    add(
      group,
      pipeGeometry(0.77, 0.77, 0.8, 28),
      smooth(0x5e594f, { side: BackSide }),
      0,
      0.4,
      0,
      false,
    );
    add(group, torusGeometry(0.86, 0.1, 28), smooth(0x8f897d), 0, 0.82).rotation.x = Math.PI / 2;
    const stoneMaterials = [0xb9b3a6, 0x9a9488, 0xada390].map((c) =>
      smooth(c, { roughness: 0.95 }),
    );
    for (let i = 0; i < 14; i++) {
      const angle = (i / 14) * Math.PI * 2;
      const y = i % 2 ? 0.55 : 0.25;
      // The wall narrows from 1 at the ground to 0.9 at height 0.8, or 0.125 per metre. Starting
      // from 0.985 keeps the stones' centres 0.015 inside that surface: about 0.954 at y 0.25 and
      // 0.916 at y 0.55.
      const radius = 0.985 - 0.125 * y;
      const stoneMaterial = stoneMaterials[i % 3] as typeof wood;
      const bump = add(
        group,
        ball(0.15, 10, 7),
        stoneMaterial,
        Math.sin(angle) * radius,
        y,
        Math.cos(angle) * radius,
        false,
      );
      // Turning by the same angle points the local z axis outwards, so the 0.4 scale below
      // flattens the stone against the wall.
      bump.rotation.y = angle;
      bump.scale.set(1.2 + 0.2 * (i % 3), 0.85, 0.4);
    }

    // the water
    const waterMaterial = smooth(0x4598cc, { roughness: 0.1, metalness: 0.15 });
    const water = add(group, discGeo(), waterMaterial, 0, 0.5, 0, false);
    water.scale.setScalar(0.77);
    water.receiveShadow = true;
    const glintMaterial = smooth(0xbfe6fb, {
      transparent: true,
      opacity: 0.55,
      depthWrite: false,
    });
    // Lies 0.01 above the water, because two discs in the same plane would flicker.
    const glint = add(group, discGeo(), glintMaterial, -0.28, 0.51, 0.34, false);
    glint.scale.set(0.26, 1, 0.08);
    glint.rotation.y = 0.6;

    // the winch
    const axle = add(group, gCyl(0.05, 0.05, 1.96, 10), darkWood, 0.06, 1.88, 0, false);
    axle.rotation.z = Math.PI / 2;
    for (let i = -3; i <= 3; i++) {
      add(group, torusGeometry(0.075, 0.035, 14), rope, i * 0.06, 1.88, 0, false).rotation.y =
        Math.PI / 2;
    }
    add(group, gBox(0.05, 0.36, 0.07), darkWood, 1.03, 1.75, 0, false);
    const grip = add(group, gCyl(0.035, 0.035, 0.22, 8), wood, 1.13, 1.61, 0, false);
    grip.rotation.z = Math.PI / 2;

    // the bucket
    add(group, gCyl(0.018, 0.018, 0.36, 6), rope, 0, 1.7, 0.07, false);
    // The rope ends at y 1.52 and the handle reaches about 1.57, so moving the bucket means
    // changing the rope as well.
    const bucket = addGroup(group, [0, 1.25, 0.07], [0, 0.5, 0]);
    add(bucket, gCyl(0.19, 0.14, 0.28, 14), wood, 0, 0, 0, false);
    add(bucket, gCyl(0.186, 0.178, 0.04, 14), darkWood, 0, 0.07, 0, false);
    add(bucket, gCyl(0.164, 0.156, 0.04, 14), darkWood, 0, -0.07, 0, false);
    add(bucket, discGeo(), waterMaterial, 0, 0.142, 0, false).scale.setScalar(0.16);
    add(bucket, torusGeometry(0.17, 0.014, 14, Math.PI), mats().iron, 0, 0.12, 0, false).scale.y =
      1.15;

    // the roof on its frame
    for (const side of [-1, 1]) {
      add(group, gBox(0.13, 1.5, 0.15), wood, side * 0.82, 1.53);
      add(group, gBox(0.13, 0.1, 1.8), darkWood, side * 0.76, 2.33, 0, false);
      for (const end of [-1, 1]) {
        const brace = add(
          group,
          gBox(0.07, 0.6, 0.07),
          darkWood,
          side * 0.8,
          2.1,
          end * 0.24,
          false,
        );
        brace.rotation.x = end * 0.8;
      }
    }
    add(group, gBox(1.6, 0.1, 0.1), darkWood, 0, 2.33, 0, false);
    add(group, gBox(0.1, 0.55, 0.1), darkWood, 0, 2.62, 0, false);
    const roofMaterial = smooth(roofColor);
    for (const side of [1, -1]) {
      const halfRoof = add(group, gBox(0.95, 0.07, 2.15), roofMaterial, side * 0.4, 2.68);
      // The tilt lowers the outer edge and brings the inner one to about x 0.013, y 2.96, where
      // the ridge pole covers the gap between the halves.
      halfRoof.rotation.z = -side * ROOF_SLOPE;
      // three rows of shingles, each overlapping the next
      for (let row = 0; row < 3; row++) {
        // Steps of 0.31 with shingles 0.34 wide leave an overlap of 0.03.
        const x = side * (0.31 * row - 0.3);
        const shingles = add(halfRoof, gBox(0.34, 0.04, 2.19), roofMaterial, x, 0.05, 0, false);
        shingles.rotation.z = side * 0.1;
      }
    }
    const ridge = add(group, gCyl(0.055, 0.055, 2.3, 10), darkWood, 0, 2.97, 0, false);
    ridge.rotation.x = Math.PI / 2;
    // Both roof halves and their shingles share this one material, so changing it recolours the
    // whole roof.
    return { group, roof: roofMaterial };
  });

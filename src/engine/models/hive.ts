/*
 * Assembles the beekeeping models from simple shapes: hive, bee, honey jar and syrup bottle. Parts
 * that a caller has to reach later, such as the feed groups and the wings, are returned beside
 * their group, while the two containers come back as a plain group. The bottle reuses the bee
 * model as its decoration.
 */
import { Group } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { ball, gBox, gCyl } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';

/**
 * Builds a beehive. The group `food` on its lid contains a model for each kind of bee feed: `syrupJar`, and `flower`, a
 * sunflower. The caller shows the one that was put in.
 */
export function hiveModel() {
  const group = new Group();
  const { darkWood, wood, white } = mats();
  add(group, gBox(0.95, 0.2, 0.95), darkWood, 0, 0.1);
  // This is the underside of the next box and starts at the top of the base. The heights carry it
  // from 0.2 to 0.62, 0.98 and 1.28. The lid at 1.33 and the food at 1.37 are fixed numbers, so a
  // change to a box height must be carried over to them.
  let y = 0.2;
  for (const [height, mat] of [
    [0.42, white],
    [0.36, wood],
    [0.3, white],
  ] as const) {
    // Each box is 0.03 shorter than its share of the stack, and the wider dark strip covers most
    // of the gap that this leaves at its top.
    add(group, gBox(0.8, height - 0.03, 0.8), mat, 0, y + height / 2);
    add(group, gBox(0.86, 0.05, 0.86), darkWood, 0, y + height - 0.02);
    for (const side of [-1, 1]) {
      add(group, gBox(0.04, 0.07, 0.24), darkWood, 0.42 * side, y + height * 0.55, 0, false);
    }
    y += height;
  }
  add(group, gBox(0.92, 0.08, 0.92), smooth(0x4f8a3a), 0, 1.33);
  // The entrance is centred just beyond the front wall at z = 0.4, so its face stands 0.015 proud
  // of the wall instead of vanishing in it.
  add(group, gBox(0.34, 0.06, 0.02), smooth(0x2a1c12), 0, 0.27, 0.405, false);
  add(group, gBox(0.5, 0.04, 0.18), wood, 0, 0.21, 0.5);

  const food = addGroup(group, [0.2, 1.37, 0.2]);
  const syrupJar = addGroup(food);
  const syrup = stdMat(0xf3d27a, { transparent: true, opacity: 0.8, roughness: 0.2 });
  add(syrupJar, gCyl(0.12, 0.12, 0.22, 12), syrup, 0, 0.11);
  add(syrupJar, gCyl(0.13, 0.13, 0.05, 12), smooth(0xb5392c), 0, 0.24);
  const flower = addGroup(food);
  const petals = smooth(0xf6c21c);
  for (let i = 0; i < 10; i++) {
    const angle = (i / 10) * Math.PI * 2;
    const petal = add(
      flower,
      ball(0.06, 8, 6),
      petals,
      Math.cos(angle) * 0.13,
      0.05,
      Math.sin(angle) * 0.13,
    );
    petal.scale.set(1.3, 0.35, 0.8);
    // A positive turn about y swings +x toward -z, so the angle is negated to point each petal's
    // long axis away from the centre. The inner ends reach in to 0.052 and hide under the disc of
    // radius 0.09.
    petal.rotation.y = -angle;
  }
  add(flower, gCyl(0.09, 0.09, 0.05, 12), smooth(0x6b4422), 0, 0.06);
  return mergeModel({ group, food, syrupJar, flower });
}

/** Builds a bee that faces +z. */
export function buildBee() {
  const group = new Group();
  const yellow = smooth(0xf2b822);
  const dark = smooth(0x2a2018);
  add(group, ball(0.09, 10, 8), yellow, 0, 0, 0, false).scale.z = 1.35;
  // The band is 0.002 wider than the body's radius so that it shows, and the turn lays its axis
  // along the bee's length.
  add(group, gCyl(0.092, 0.092, 0.03, 10), dark, 0, 0, -0.02, false).rotation.x = Math.PI / 2;
  add(group, ball(0.055, 8, 6), dark, 0, 0, 0.12, false);
  const wingMaterial = stdMat(0xffffff, { transparent: true, opacity: 0.6 });
  const wings = [-1, 1].map((side) => {
    // The hinge sits at the wing's root and the blade is shifted outward from it, so turning the
    // hinge flaps the wing instead of spinning it about its middle. The first entry is the wing at
    // -x.
    const hinge = addGroup(group, [0.03 * side, 0.07, 0]);
    const wingBlade = add(hinge, ball(0.07, 8, 6), wingMaterial, 0.07 * side, 0, 0, false);
    wingBlade.scale.set(1.2, 0.12, 0.7);
    return hinge;
  });
  return mergeModel({ group, wings });
}

/** Builds a jar of honey with a red lid and a pale label. */
export function honeyJar(): Group {
  const jar = new Group();
  const honey = stdMat(0xe8a317, { transparent: true, opacity: 0.92, roughness: 0.2 });
  add(jar, gCyl(0.16, 0.14, 0.3, 14), honey, 0, 0.15, 0, false);
  add(jar, gCyl(0.165, 0.165, 0.07, 14), smooth(0xc8463c), 0, 0.335, 0, false);
  // The label tapers with the jar and stays 0.007 to 0.009 outside the honey, so the two surfaces
  // never coincide.
  add(jar, gCyl(0.163, 0.153, 0.12, 14), smooth(0xfff3d2), 0, 0.15, 0, false);
  return mergeModel(jar);
}

/** Builds a bottle of syrup, the bees' feed, with a bee on it. */
export function buildSyrupBottle(): Group {
  const bottle = new Group();
  const syrup = stdMat(0xf3d27a, { transparent: true, opacity: 0.9, roughness: 0.2 });
  add(bottle, gCyl(0.2, 0.22, 0.5, 14), syrup, 0, 0.25);
  add(bottle, gCyl(0.08, 0.19, 0.16, 14), syrup, 0, 0.58);
  add(bottle, gCyl(0.09, 0.09, 0.12, 10), smooth(0x4f8a3a), 0, 0.71);
  const bee = buildBee().group;
  bee.scale.setScalar(1.3);
  // The glass has a radius of about 0.21 at this height, so the bee's centre lies just outside it.
  // The negative x rotation turns its head upward, as if it were climbing.
  bee.position.set(0, 0.28, 0.24);
  bee.rotation.set(-0.9, 0.5, 0);
  bottle.add(bee);
  return bottle;
}

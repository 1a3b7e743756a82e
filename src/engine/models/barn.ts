/*
 * Builds the barn from simple shapes in two main groups: `body` for the walls, millstones and
 * interior, and `tower` for the windmill. The helpers add their parts to the group they are given,
 * and those with a turning part return its group. These groups, with the flour sacks, then go
 * through `mergeModel` together with the whole model. Positions inside a helper are relative to
 * its group, so a changed height or offset often has to match values in other helpers.
 */
import { Group, type Object3D } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { ball, gBox, gCone, gCyl, pipeGeometry, torusGeometry } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';
import { addBarrel, addSack } from './props';

/** The millstone's middle, the radius of the miller's path around it, and the height of the barn's floor, in metres. */
export const MILLSTONE = { centerX: -0.7, centerZ: 0, pathRadius: 0.95, floorY: 0.29 };

/**
 * Builds the open red barn with its windmill. Two of the returned parts turn: `upperStone`, the upper millstone, and
 * `wheel`, the windmill's wheel. `sacks` holds the finished flour.
 */
export function buildBarnModel() {
  const group = new Group();
  // The stones stand at the body's own origin, so this offset alone puts them at
  // `MILLSTONE.centerX`. The body has no offset in z, which fits a `centerZ` of 0.
  const body = addGroup(group, [MILLSTONE.centerX, 0, 0]);
  addWalls(body);
  const upperStone = addMillstones(body);
  addInterior(body);
  const sacks = addGroup(body, [1.15, 0, 1.95]);
  const { brown } = mats();
  const cloth = smooth(0xe3c993);
  for (const [x, z, radius] of [
    [0, 0, 0.27],
    [-0.48, 0.1, 0.25],
    [-0.2, 0.44, 0.23],
  ] as const) {
    addSack(sacks, cloth, brown, x, z, radius);
  }
  // The tower hangs on `group`, not on `body`, so its x is measured from the model's middle. The
  // barn's base ends at x = 1, and the tower's feet start at about 1.26.
  const tower = addGroup(group, [1.65, 0, -0.2]);
  const wheel = addWindmill(tower);
  return mergeModel({ group, wheel, sacks, upperStone });
}

function addWalls(body: Object3D) {
  const { white, plank, darkWood } = mats();
  const stone = stdMat(0x9a948a);
  const red = smooth(0xb5392c, { roughness: 0.9 });
  const darkRed = smooth(0x942c22, { roughness: 0.9 });
  add(body, gBox(3.4, 0.22, 3.4), stone, 0, 0.11, 0);
  // The top lies at 0.255 + 0.035 = 0.29, which must equal `MILLSTONE.floorY`. Battens, sacks and
  // the barrel use the same 0.29.
  add(body, gBox(3.2, 0.07, 3.2), plank, 0, 0.255, 0);
  for (let i = -3; i <= 3; i++)
    add(body, gBox(0.03, 0.01, 3.2), darkWood, 0.42 * i, 0.292, 0, false);
  add(body, gBox(3.2, 2, 0.12), red, 0, 1.28, -1.54);
  for (let i = -4; i <= 4; i++) {
    add(body, gBox(0.05, 1.98, 0.02), darkRed, 0.36 * i, 1.28, -1.475, false);
    add(body, gBox(0.05, 1.98, 0.02), darkRed, 0.36 * i, 1.28, -1.605, false);
  }
  for (const side of [-1, 1]) {
    const x = 1.54 * side;
    add(body, gBox(0.12, 1.9, 0.95), red, x, 1.23, -1.07);
    add(body, gBox(0.12, 0.85, 2.25), red, x, 0.71, 0.5);
    add(body, gBox(0.16, 0.07, 2.28), white, x, 1.16, 0.5);
    for (const z of [-1.3, -0.9, -0.1, 0.5, 1.1]) {
      // The wall behind z = -0.6 is tall and the one in front of it is low. Half the height is
      // added to 0.29 below, so both kinds of batten start on the floor: 1.88 gives a middle of
      // 1.23, the same as the tall wall's.
      const height = z < -0.5 ? 1.88 : 0.84;
      for (const faceSide of [-1, 1]) {
        add(
          body,
          gBox(0.02, height, 0.05),
          darkRed,
          x + 0.065 * faceSide,
          0.29 + height / 2,
          z,
          false,
        );
      }
    }
    add(body, gBox(0.17, 2.05, 0.17), white, x, 1.3, -1.54);
    add(body, gBox(0.16, 0.95, 0.16), white, x, 0.76, 1.6);
  }
  // The positive turn about x lowers the front edge. The roof covers only z from about -1.69 to
  // -0.27, which leaves the millstones open to view from above.
  const roof = addGroup(body, [0, 2.24, -0.98], [0.2, 0, 0]);
  add(roof, gBox(3.6, 0.1, 1.45), stdMat(0x6b4a3a), 0, 0, 0);
  add(roof, gBox(3.66, 0.13, 0.08), white, 0, 0, 0.74);
  for (const side of [-1, 1]) add(roof, gBox(0.08, 0.13, 1.5), white, 1.8 * side, 0, 0);
}

/** Adds the two millstones; returns the upper one, which turns. */
function addMillstones(body: Object3D): Group {
  const { wood, darkWood, iron } = mats();
  const stone = stdMat(0xb3ada2);
  const paleStone = stdMat(0xc9c3b6);
  add(body, gCyl(0.92, 0.98, 0.22, 22), stone, 0, 0.4, 0);
  add(body, gCyl(0.64, 0.64, 0.14, 20), paleStone, 0, 0.57, 0);
  // Whatever has to turn with the stone goes into this group, whose origin is on the axis. The
  // stone's underside is at 0.63 + 0.01 = 0.64, right on top of the pale stone.
  const upperStone = addGroup(body, [0, 0.63, 0]);
  add(upperStone, gCyl(0.6, 0.6, 0.18, 20), stone, 0, 0.1, 0);
  for (let i = 0; i < 6; i++) {
    const groove = add(upperStone, gBox(0.5, 0.015, 0.04), paleStone, 0, 0.195, 0, false);
    // Each bar crosses the middle and shows on both sides, so six steps of 30° over half a turn
    // give twelve evenly spaced rays.
    groove.rotation.y = (i * Math.PI) / 6;
  }
  add(upperStone, gCyl(0.08, 0.09, 1.35, 10), darkWood, 0, 0.7, 0);
  add(upperStone, gCyl(0.12, 0.12, 0.07, 10), iron, 0, 0.36, 0, false);
  const bar = add(upperStone, gCyl(0.045, 0.045, 2, 8), wood, 0, 0.62, 0);
  // Cylinders stand along y; this lays the bar along x. Its ends are then at x = ±1, where the
  // handles are added.
  bar.rotation.z = Math.PI / 2;
  for (const side of [-1, 1]) add(upperStone, gCyl(0.05, 0.05, 0.34, 8), darkWood, side, 0.62, 0);
  return upperStone;
}

function addInterior(body: Object3D) {
  const { straw, darkWood, iron, brown, wood } = mats();
  const sackCloth = smooth(0xe8d5a8);
  for (const x of [-1.2, -0.66, -0.12]) {
    const openSack = addGroup(body, [x, 0.29, -1.2]);
    add(openSack, ball(0.22, 12, 8), sackCloth, 0, 0.2, 0).scale.y = 1.05;
    add(openSack, pipeGeometry(0.2, 0.17, 0.14, 12), sackCloth, 0, 0.42, 0);
    add(openSack, gCyl(0.17, 0.17, 0.02, 12), smooth(0xfbf4e2), 0, 0.45, 0, false);
  }
  add(body, gBox(0.7, 0.05, 0.24), wood, 1.05, 1.25, -1.34);
  for (const x of [0.85, 1.05, 1.25]) add(body, gCyl(0.07, 0.06, 0.16, 8), brown, x, 1.36, -1.34);
  // The wire runs from 1.9 to 2.2, so it ends inside the sloping roof above and 0.02 inside the
  // lamp below.
  add(body, gCyl(0.01, 0.01, 0.3, 4), iron, 0.1, 2.05, -0.85, false);
  const lampGlass = smooth(0xffd68a, { emissive: 0xffb648, emissiveIntensity: 0.7 });
  add(body, gCyl(0.07, 0.09, 0.16, 8), lampGlass, 0.1, 1.84, -0.85, false);
  for (const [x, y, z] of [
    [-1.27, 0.49, 1.28],
    [-1.25, 0.86, 1.27],
  ] as const) {
    // The x position also serves as the angle about y, so the bales are turned by -1.27 and -1.25
    // radians and don't line up exactly.
    const bale = addGroup(body, [x, y, z], [0, x, 0]);
    add(bale, gBox(0.48, 0.36, 0.34), straw, 0, 0, 0);
    for (const side of [-0.13, 0.13])
      add(bale, gBox(0.03, 0.37, 0.35), darkWood, side, 0, 0, false);
  }
  const barrel = addGroup(body, [1.18, 0.29, 1.2]);
  addBarrel(barrel, wood, iron, 0, 0, 0.23, 0.55);
}

/** Adds the windmill on its iron tower; returns the wheel, which turns about its z axis. */
function addWindmill(tower: Object3D): Group {
  const iron = smooth(0x8c979f, { metalness: 0.15, roughness: 0.6 });
  const { white } = mats();
  const red = smooth(0xb5392c);
  for (const x of [-1, 1]) {
    for (const z of [-1, 1]) {
      const leg = add(tower, gCyl(0.035, 0.05, 4.22, 6), iron, 0.24 * x, 2.1, 0.24 * z);
      // Each leg leans toward the tower's axis by 0.07 radians in both directions, so the signs
      // differ between the two axes.
      leg.rotation.set(-0.07 * z, 0, 0.07 * x);
    }
  }
  for (const y of [1.2, 2.4, 3.4]) {
    // Follows the lean of the legs: the half width shrinks by 0.07 per metre of height, from 0.316
    // at 1.2 to 0.162 at 3.4. A change to the legs' angle needs the same change here.
    const halfWidth = 0.4 - 0.07 * y;
    for (const side of [-1, 1]) {
      add(tower, gBox(halfWidth * 2 + 0.05, 0.05, 0.05), iron, 0, y, halfWidth * side);
      add(tower, gBox(0.05, 0.05, halfWidth * 2 + 0.05), iron, halfWidth * side, y, 0);
    }
  }
  add(tower, gBox(0.5, 0.06, 0.5), mats().plank, 0, 4.2, 0);
  const head = addGroup(tower, [0, 4.45, 0]);
  add(head, gBox(0.16, 0.16, 0.4), iron, 0, 0, 0);
  add(head, gCyl(0.025, 0.025, 0.8, 6), iron, 0, 0, -0.55).rotation.x = Math.PI / 2;
  add(head, gBox(0.03, 0.42, 0.5), red, 0, 0.04, -1.05);
  const wheel = addGroup(head, [0, 0, 0.28]);
  add(wheel, gCyl(0.1, 0.1, 0.12, 10), iron, 0, 0, 0).rotation.x = Math.PI / 2;
  add(wheel, gCone(0.09, 0.12, 10), red, 0, 0, 0.11).rotation.x = Math.PI / 2;
  for (let i = 0; i < 12; i++) {
    // The blade sits 0.5 out from the hub, so a group at the hub carries the turn around the
    // wheel. The blade's own rotation then only sets its pitch.
    const spoke = addGroup(wheel, [0, 0, 0], [0, 0, (i * Math.PI) / 6]);
    add(spoke, gBox(0.17, 0.62, 0.02), white, 0, 0.5, 0).rotation.y = 0.5;
  }
  add(wheel, torusGeometry(0.78, 0.018, 30), iron, 0, 0, 0, false);
  return wheel;
}

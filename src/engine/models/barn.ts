import { Group, type Object3D } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { ball, gBox, gCone, gCyl, gPipe, gTorus } from '../core/shapes';
import { mergeModel } from './merge';
import { mats, smooth } from './palette';
import { addBarrel, addSack } from './props';

/** The millstone's middle (cx, cz), the radius R of the miller's path around it, and the floor's height y. */
export const MILLSTONE = { cx: -0.7, cz: 0, R: 0.95, y: 0.29 };

/**
 * Builds the open red barn with its windmill. `spin` is the upper millstone and `wheel` the windmill's wheel, which
 * turn; `sacks` holds the finished flour.
 */
export function buildBarnModel() {
  const group = new Group();
  const body = addGroup(group, [MILLSTONE.cx, 0, 0]);
  addWalls(body);
  const spin = addMillstone(body);
  addInterior(body);
  const sacks = addGroup(body, [1.15, 0, 1.95]);
  const { stem } = mats();
  const cloth = smooth(0xe3c993);
  for (const [x, z, r] of [
    [0, 0, 0.27],
    [-0.48, 0.1, 0.25],
    [-0.2, 0.44, 0.23],
  ] as const) {
    addSack(sacks, cloth, stem, x, z, r);
  }
  const tower = addGroup(group, [1.65, 0, -0.2]);
  const wheel = addWindmill(tower);
  return mergeModel({ group, wheel, sacks, spin });
}

function addWalls(body: Object3D) {
  const { white, plank, woodD } = mats();
  const stone = stdMat(0x9a948a);
  const red = smooth(0xb5392c, { roughness: 0.9 });
  const darkRed = smooth(0x942c22, { roughness: 0.9 });
  add(body, gBox(3.4, 0.22, 3.4), stone, 0, 0.11, 0);
  add(body, gBox(3.2, 0.07, 3.2), plank, 0, 0.255, 0);
  for (let k = -3; k <= 3; k++) add(body, gBox(0.03, 0.01, 3.2), woodD, 0.42 * k, 0.292, 0, false);
  add(body, gBox(3.2, 2, 0.12), red, 0, 1.28, -1.54);
  for (let k = -4; k <= 4; k++) {
    add(body, gBox(0.05, 1.98, 0.02), darkRed, 0.36 * k, 1.28, -1.475, false);
    add(body, gBox(0.05, 1.98, 0.02), darkRed, 0.36 * k, 1.28, -1.605, false);
  }
  for (const side of [-1, 1]) {
    const x = 1.54 * side;
    add(body, gBox(0.12, 1.9, 0.95), red, x, 1.23, -1.07);
    add(body, gBox(0.12, 0.85, 2.25), red, x, 0.71, 0.5);
    add(body, gBox(0.16, 0.07, 2.28), white, x, 1.16, 0.5);
    for (const z of [-1.3, -0.9, -0.1, 0.5, 1.1]) {
      const height = z < -0.5 ? 1.88 : 0.84;
      for (const face of [-1, 1]) {
        add(body, gBox(0.02, height, 0.05), darkRed, x + 0.065 * face, 0.29 + height / 2, z, false);
      }
    }
    add(body, gBox(0.17, 2.05, 0.17), white, x, 1.3, -1.54);
    add(body, gBox(0.16, 0.95, 0.16), white, x, 0.76, 1.6);
  }
  const roof = addGroup(body, [0, 2.24, -0.98], [0.2, 0, 0]);
  add(roof, gBox(3.6, 0.1, 1.45), stdMat(0x6b4a3a), 0, 0, 0);
  add(roof, gBox(3.66, 0.13, 0.08), white, 0, 0, 0.74);
  for (const side of [-1, 1]) add(roof, gBox(0.08, 0.13, 1.5), white, 1.8 * side, 0, 0);
}

/** Adds the two millstones; returns the upper one, which turns. */
function addMillstone(body: Object3D): Group {
  const { wood, woodD, iron } = mats();
  const stone = stdMat(0xb3ada2);
  const pale = stdMat(0xc9c3b6);
  add(body, gCyl(0.92, 0.98, 0.22, 22), stone, 0, 0.4, 0);
  add(body, gCyl(0.64, 0.64, 0.14, 20), pale, 0, 0.57, 0);
  const spin = addGroup(body, [0, 0.63, 0]);
  add(spin, gCyl(0.6, 0.6, 0.18, 20), stone, 0, 0.1, 0);
  for (let k = 0; k < 6; k++) {
    const groove = add(spin, gBox(0.5, 0.015, 0.04), pale, 0, 0.195, 0, false);
    groove.rotation.y = (k * Math.PI) / 6;
  }
  add(spin, gCyl(0.08, 0.09, 1.35, 10), woodD, 0, 0.7, 0);
  add(spin, gCyl(0.12, 0.12, 0.07, 10), iron, 0, 0.36, 0, false);
  const bar = add(spin, gCyl(0.045, 0.045, 2, 8), wood, 0, 0.62, 0);
  bar.rotation.z = Math.PI / 2;
  for (const side of [-1, 1]) add(spin, gCyl(0.05, 0.05, 0.34, 8), woodD, side, 0.62, 0);
  return spin;
}

function addInterior(body: Object3D) {
  const { straw, woodD, iron, stem, wood } = mats();
  const cloth = smooth(0xe8d5a8);
  for (const x of [-1.2, -0.66, -0.12]) {
    const open = addGroup(body, [x, 0.29, -1.2]);
    add(open, ball(0.22, 12, 8), cloth, 0, 0.2, 0).scale.y = 1.05;
    add(open, gPipe(0.2, 0.17, 0.14, 12), cloth, 0, 0.42, 0);
    add(open, gCyl(0.17, 0.17, 0.02, 12), smooth(0xfbf4e2), 0, 0.45, 0, false);
  }
  add(body, gBox(0.7, 0.05, 0.24), wood, 1.05, 1.25, -1.34);
  for (const x of [0.85, 1.05, 1.25]) add(body, gCyl(0.07, 0.06, 0.16, 8), stem, x, 1.36, -1.34);
  add(body, gCyl(0.01, 0.01, 0.3, 4), iron, 0.1, 2.05, -0.85, false);
  const lamp = smooth(0xffd68a, { emissive: 0xffb648, emissiveIntensity: 0.7 });
  add(body, gCyl(0.07, 0.09, 0.16, 8), lamp, 0.1, 1.84, -0.85, false);
  for (const [x, y, z] of [
    [-1.27, 0.49, 1.28],
    [-1.25, 0.86, 1.27],
  ] as const) {
    const bale = addGroup(body, [x, y, z], [0, x, 0]);
    add(bale, gBox(0.48, 0.36, 0.34), straw, 0, 0, 0);
    for (const side of [-0.13, 0.13]) add(bale, gBox(0.03, 0.37, 0.35), woodD, side, 0, 0, false);
  }
  const keg = addGroup(body, [1.18, 0.29, 1.2]);
  addBarrel(keg, wood, iron, 0, 0, 0.23, 0.55);
}

/** Adds the windmill on its iron tower; returns the wheel, which turns about its z axis. */
function addWindmill(tower: Object3D): Group {
  const iron = smooth(0x8c979f, { metalness: 0.15, roughness: 0.6 });
  const { white } = mats();
  const red = smooth(0xb5392c);
  for (const x of [-1, 1]) {
    for (const z of [-1, 1]) {
      const leg = add(tower, gCyl(0.035, 0.05, 4.22, 6), iron, 0.24 * x, 2.1, 0.24 * z);
      leg.rotation.set(-0.07 * z, 0, 0.07 * x);
    }
  }
  for (const y of [1.2, 2.4, 3.4]) {
    const half = 0.4 - 0.07 * y;
    for (const side of [-1, 1]) {
      add(tower, gBox(half * 2 + 0.05, 0.05, 0.05), iron, 0, y, half * side);
      add(tower, gBox(0.05, 0.05, half * 2 + 0.05), iron, half * side, y, 0);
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
  for (let k = 0; k < 12; k++) {
    const spoke = addGroup(wheel, [0, 0, 0], [0, 0, (k * Math.PI) / 6]);
    add(spoke, gBox(0.17, 0.62, 0.02), white, 0, 0.5, 0).rotation.y = 0.5;
  }
  add(wheel, gTorus(0.78, 0.018, 30), iron, 0, 0, 0, false);
  return wheel;
}

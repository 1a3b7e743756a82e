import type { Group } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCyl, gTorus } from '../../core/shapes';
import { roundedBox } from '../animal-parts';
import type { RoomMats } from './colours';

/** Adds a piece of furniture around the group's origin, facing +z. */
type Maker = (g: Group, m: RoomMats, level: number) => void;

export const bed: Maker = (g, m, level) => {
  const [cloth, fold] = level > 2 ? [m.blue, m.blueD] : [m.red, m.redD];
  add(g, gBox(1.7, 0.22, 2.6), m.wood, 0, 0.28, 0);
  for (const x of [-0.78, 0.78]) {
    for (const z of [-1.24, 1.24]) add(g, gBox(0.14, 0.34, 0.14), m.woodD, x, 0.17, z);
  }
  // headboard with a rounded rail, and a low foot
  add(g, roundedBox(1.74, 0.98, 0.12, 0.05), m.wood, 0, 0.72, -1.3);
  for (const x of [-0.5, 0, 0.5]) add(g, gBox(0.4, 0.5, 0.02), m.woodL, x, 0.82, -1.23, false);
  add(g, roundedBox(1.84, 0.12, 0.18, 0.05), m.woodD, 0, 1.24, -1.3);
  add(g, roundedBox(1.74, 0.46, 0.1, 0.04), m.wood, 0, 0.42, 1.3);

  add(g, roundedBox(1.54, 0.26, 2.44, 0.1), m.sheet, 0, 0.5, 0);
  add(g, roundedBox(1.66, 0.24, 1.66, 0.1), cloth, 0, 0.56, 0.4);
  add(g, roundedBox(1.68, 0.1, 0.34, 0.05), m.cream, 0, 0.67, -0.42);
  for (const z of [0, 0.5, 1]) add(g, gBox(1.67, 0.02, 0.07), fold, 0, 0.68, z, false);
  for (const x of level > 2 ? [-0.38, 0.38] : [0]) {
    const pillow = add(g, roundedBox(level > 2 ? 0.68 : 0.95, 0.2, 0.46, 0.09), m.sheet);
    pillow.position.set(x, 0.72, -0.92);
    pillow.rotation.x = 0.22;
  }
};

function stool(g: Group, m: RoomMats, x: number, z: number) {
  const s = addGroup(g, [x, 0, z]);
  add(s, gCyl(0.22, 0.2, 0.07, 16), m.woodL, 0, 0.47, 0);
  for (const a of [0.8, 2.4, 4, 5.5]) {
    const leg = add(s, gCyl(0.028, 0.035, 0.46, 6), m.woodD, Math.cos(a) * 0.15, 0.23, 0);
    leg.position.z = Math.sin(a) * 0.15;
    leg.rotation.set(-0.14 * Math.sin(a), 0, 0.14 * Math.cos(a));
  }
}

function tableTop(g: Group, m: RoomMats, w: number, d: number) {
  add(g, roundedBox(w, 0.09, d, 0.03), m.woodL, 0, 0.8, 0);
  add(g, gBox(w - 0.16, 0.1, d - 0.16), m.wood, 0, 0.71, 0);
  for (const x of [-w / 2 + 0.12, w / 2 - 0.12]) {
    for (const z of [-d / 2 + 0.12, d / 2 - 0.12]) {
      add(g, gCyl(0.05, 0.04, 0.72, 8), m.woodD, x, 0.36, z);
    }
  }
}

function bowl(g: Group, m: RoomMats, x: number, z: number) {
  add(g, gCyl(0.2, 0.11, 0.12, 18), m.sheet, x, 0.91, z);
  for (const [dx, dz, mat] of [
    [-0.07, 0.02, m.red],
    [0.07, 0.05, m.yellow],
    [0, -0.07, m.green],
  ] as const) {
    add(g, ball(0.075, 10, 8), mat, x + dx, 0.985, z + dz, false);
  }
}

function pumpkin(g: Group, m: RoomMats, x: number, z: number) {
  for (let i = 0; i < 6; i++) {
    const a = (i / 6) * Math.PI * 2;
    const rib = add(g, ball(0.1, 10, 8), m.pumpkin, x + Math.cos(a) * 0.07, 0.94, 0);
    rib.position.z = z + Math.sin(a) * 0.07;
    rib.scale.y = 0.95;
  }
  add(g, gCyl(0.018, 0.026, 0.09, 6), m.stem, x, 1.05, z, false).rotation.z = 0.2;
}

export const table: Maker = (g, m) => {
  tableTop(g, m, 1.2, 0.8);
  bowl(g, m, -0.24, 0.05);
  pumpkin(g, m, 0.28, -0.05);
  stool(g, m, -0.9, 0.05);
  stool(g, m, 0.9, -0.05);
};

export const longTable: Maker = (g, m, level) => {
  const long = level > 3 ? 2.8 : 2.2;
  tableTop(g, m, long, 1.05);
  add(g, gBox(long * 0.82, 0.012, 0.4), m.cream, 0, 0.852, 0, false);
  for (const x of [-long * 0.41, long * 0.41]) {
    add(g, gBox(0.05, 0.014, 0.4), m.rug, x, 0.853, 0, false);
  }
  bowl(g, m, 0, 0);
  pumpkin(g, m, -long * 0.3, 0.05);
  add(g, gCyl(0.16, 0.12, 0.03, 18), m.sheet, long * 0.26, 0.87, 0.26);
  add(g, gCyl(0.06, 0.07, 0.24, 12), m.blue, long * 0.32, 0.97, -0.12);
  add(g, gCyl(0.024, 0.035, 0.1, 8), m.blue, long * 0.32, 1.13, -0.12, false);
  const seats = level > 3 ? [-0.95, 0, 0.95] : [-0.55, 0.55];
  for (const x of seats) for (const z of [-0.86, 0.86]) stool(g, m, x, z);
};

export const jars: Maker = (g, m) => {
  add(g, gBox(1.3, 0.06, 0.3), m.woodL, 0, 0, 0);
  for (const x of [-0.5, 0.5]) add(g, gBox(0.05, 0.2, 0.22), m.woodD, x, -0.12, -0.02);
  for (const [i, fill] of [m.yellow, m.red, m.green, m.cream].entries()) {
    const x = -0.45 + 0.3 * i;
    add(g, gCyl(0.1, 0.1, 0.24, 14), fill, x, 0.15, 0);
    add(g, gCyl(0.075, 0.075, 0.05, 14), m.woodD, x, 0.295, 0, false);
  }
};

export const chest: Maker = (g, m) => {
  const box = addGroup(g, undefined, [0, Math.PI / 2, 0]);
  add(box, gBox(1.2, 0.4, 0.7), m.wood, 0, 0.22, 0);
  const lid = add(box, gCyl(0.35, 0.35, 1.2, 18), m.wood, 0, 0.42, 0);
  lid.rotation.z = Math.PI / 2;
  lid.scale.x = 0.6;
  for (const x of [-0.42, 0.42]) {
    add(box, gBox(0.09, 0.42, 0.72), m.gold, x, 0.22, 0, false);
    const hoop = add(box, gCyl(0.36, 0.36, 0.09, 18), m.gold, x, 0.42, 0, false);
    hoop.rotation.z = Math.PI / 2;
    hoop.scale.x = 0.6;
  }
  add(box, roundedBox(0.2, 0.2, 0.06, 0.02), m.gold, 0, 0.38, 0.36, false);
  add(box, ball(0.03, 8, 6), m.woodD, 0, 0.37, 0.39, false);
};

export const sofa: Maker = (g, m, level) => {
  const cloth = level > 3 ? m.wine : m.teal;
  const s = addGroup(g, undefined, [0, -Math.PI / 2, 0]);
  add(s, roundedBox(2.2, 0.32, 0.9, 0.1), cloth, 0, 0.3, 0);
  add(s, roundedBox(2.2, 0.8, 0.26, 0.11), cloth, 0, 0.66, -0.36);
  for (const x of [-1, 1]) {
    add(s, roundedBox(0.28, 0.6, 0.92, 0.11), cloth, x, 0.46, 0);
    for (const z of [-0.34, 0.34]) add(s, gCyl(0.045, 0.03, 0.16, 8), m.woodD, x * 0.9, 0.07, z);
  }
  for (const x of [-0.44, 0.44]) {
    add(s, roundedBox(0.84, 0.16, 0.68, 0.07), cloth, x, 0.52, 0.08);
    const cushion = add(s, roundedBox(0.42, 0.42, 0.14, 0.07), x < 0 ? m.yellow : m.cream);
    cushion.position.set(x * 1.35, 0.78, -0.1);
    cushion.rotation.set(-0.3, 0, x * 0.3);
  }
};

export const lamp: Maker = (g, m) => {
  add(g, gCyl(0.2, 0.23, 0.05, 18), m.woodD, 0, 0.03, 0);
  add(g, gCyl(0.028, 0.028, 1.5, 8), m.gold, 0, 0.78, 0);
  add(g, gCyl(0.17, 0.29, 0.36, 20), m.shade, 0, 1.62, 0, false);
  add(g, gTorus(0.29, 0.014, 20), m.gold, 0, 1.44, 0, false).rotation.x = Math.PI / 2;
};

export const clock: Maker = (g, m) => {
  add(g, roundedBox(0.72, 0.24, 0.42, 0.04), m.woodD, 0, 0.12, 0);
  add(g, gBox(0.56, 1.4, 0.34), m.wood, 0, 0.92, 0);
  add(g, gBox(0.36, 1.06, 0.02), m.ironD, 0, 0.92, 0.175, false);
  add(g, gBox(0.02, 0.7, 0.02), m.gold, 0.03, 1.02, 0.19, false).rotation.z = 0.07;
  add(g, gCyl(0.1, 0.1, 0.025, 18), m.gold, 0.06, 0.62, 0.195, false).rotation.x = Math.PI / 2;
  add(g, roundedBox(0.7, 0.6, 0.4, 0.05), m.wood, 0, 1.92, 0);
  add(g, gCyl(0.22, 0.22, 0.03, 24), m.sheet, 0, 1.92, 0.205, false).rotation.x = Math.PI / 2;
  add(g, gTorus(0.22, 0.02, 24), m.gold, 0, 1.92, 0.215, false);
  add(g, gBox(0.025, 0.14, 0.01), m.ironD, -0.035, 1.97, 0.225, false).rotation.z = 0.6;
  add(g, gBox(0.02, 0.18, 0.01), m.ironD, 0.05, 1.98, 0.225, false).rotation.z = -0.7;
  add(g, roundedBox(0.8, 0.1, 0.46, 0.04), m.woodD, 0, 2.26, 0);
};

import { Group, type Object3D } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { mulberry32 } from '../../engine/core/random';
import { discGeo, gBox, gCone, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { blRig } from '../../engine/models/merge';
import { palette } from '../../engine/models/palette';
import type { TrapKind } from './rows';

const M = palette({
  wood: [0x8a5f38],
  tip: [0xe8cf9f],
  bark: [0x5f3f25],
  earth: [0x6d4b30, { roughness: 1 }],
  clod: [0x815b3c, { roughness: 1 }],
  hole: [0x120c08, { roughness: 1 }],
  stone: [0x9a958b],
  rope: [0xc4b27a, { roughness: 1 }],
  leaf: [0x5f9a3a],
  salt: [0xffffff, { emissive: 0x9fb6d8, emissiveIntensity: 0.35, roughness: 0.6 }],
  grey: [0xd9e2ea, { roughness: 0.9 }],
  iron: [0xb9c0c6, { metalness: 0.55, roughness: 0.35 }],
  plank: [0xa97a48],
});

/** How worn a trap looks: whole, half gone, or near its end. */
export type Worn = 0 | 1 | 2;

/** A sharpened stick that leans; a snapped one has lost its upper half. */
function stake(
  parent: Object3D,
  x: number,
  y: number,
  z: number,
  high: number,
  lean: number,
  aside = 0,
  snapped = false,
) {
  const one = addGroup(parent, [x, y, z], [lean, 0, aside]);
  if (snapped) {
    add(one, gCyl(0.06, 0.09, 0.55 * high, 7), M().wood, 0, 0.275 * high, 0);
    add(one, gCone(0.05, 0.12, 4), M().tip, 0.02, 0.55 * high + 0.04, 0, false);
    return;
  }
  add(one, gCyl(0.075, 0.09, high, 7), M().wood, 0, high / 2, 0);
  add(one, gCone(0.078, 0.26, 7), M().tip, 0, high + 0.12, 0);
}

/** Which of the front and back stakes have snapped, by how worn they are. */
const SNAPPED = [
  { front: [], back: [] },
  { front: [2, 5], back: [0, 3] },
  { front: [0, 2, 3, 5], back: [0, 1, 3, 4, 6] },
] as const;

const MODELS: Record<TrapKind, (g: Group, worn: Worn) => void> = {
  stakes: (g, worn) => {
    const { bark, rope, tip, wood } = M();
    const front: readonly number[] = SNAPPED[worn].front;
    const back: readonly number[] = SNAPPED[worn].back;
    add(g, gCyl(0.11, 0.12, 3, 8), bark, 0, 0.12, 0).rotation.z = Math.PI / 2;
    // the bar that ties them comes down at one end
    add(g, gCyl(0.05, 0.05, 3, 6), bark, 0, 0.5 - 0.06 * worn, 0).rotation.z =
      Math.PI / 2 + 0.05 * worn;
    for (let k = 0; k < 7; k++) {
      const x = -1.35 + 0.45 * k;
      stake(g, x, 0, -0.1, 0.78 + 0.06 * (k % 3), 0.62, 0, back.includes(k));
      stake(g, x + 0.16, 0, 0.1, 0.72 + 0.07 * ((k + 1) % 3), -0.62, 0, front.includes(k));
      if (front.includes(k)) {
        const fallen = addGroup(g, [x + 0.2, 0.07, 0.42], [Math.PI / 2, 0, 0.7 * k]);
        add(fallen, gCyl(0.07, 0.07, 0.2, 7), wood, 0, 0, 0);
        add(fallen, gCone(0.075, 0.24, 7), tip, 0, 0.21, 0);
      }
      add(g, gTorus(0.09, 0.03, 10), rope, x + 0.08, 0.5, 0, false).rotation.y = Math.PI / 2;
    }
  },

  net: (g, worn) => {
    const { rope, stone, leaf } = M();
    for (let k = 0; k < 9; k++) {
      const at = -0.88 + 0.22 * k;
      if (!worn || k < 2 || k > 6) {
        add(g, gBox(1.8, 0.03, 0.035), rope, 0, 0.05, at, false);
        add(g, gBox(0.035, 0.03, 1.8), rope, at, 0.065, 0, false);
        continue;
      }
      // torn in the middle: loose ends hang into the hole
      for (const side of [-1, 1]) {
        const long = 0.34 + 0.09 * ((k * (side + 2)) % 3);
        const from = 0.9 - long / 2;
        add(g, gBox(long, 0.03, 0.035), rope, side * from, 0.05, at, false).rotation.y =
          0.12 * side * (k - 4);
        add(g, gBox(0.035, 0.03, long), rope, at, 0.065, side * from, false).rotation.y =
          0.1 * side * (4 - k);
      }
    }
    const next = mulberry32(5);
    for (const x of [-0.9, 0.9]) {
      for (const z of [-0.9, 0.9]) add(g, gIco(0.15, 0), stone, x, 0.09, z).rotation.y = x + 2 * z;
    }
    for (let k = 0; k < 9; k++) {
      const one = add(
        g,
        gIco(0.09, 0),
        leaf,
        1.5 * (next() - 0.5),
        0.09,
        1.5 * (next() - 0.5),
        false,
      );
      one.scale.set(1.3, 0.2, 0.7);
      one.rotation.y = 6 * next();
    }
  },

  pit: (g, worn) => {
    const { earth, clod, hole, stone, bark } = M();
    add(g, discGeo(), hole, 0, 0.03, 0, false).scale.setScalar(0.74);
    add(g, gTorus(0.78, 0.13, 22), earth, 0, 0.05, 0).rotation.x = Math.PI / 2;
    for (let k = 0; k < 12; k++) {
      const a = (k / 12) * Math.PI * 2;
      const lump = add(
        g,
        gIco(0.13 + 0.03 * (k % 3), 0),
        clod,
        0.8 * Math.cos(a),
        0.08,
        0.8 * Math.sin(a),
      );
      lump.scale.y = 0.7;
      lump.rotation.y = k;
    }
    for (let k = 0; k < 7; k++) {
      const a = (k / 6) * Math.PI * 2;
      const r = k === 6 ? 0 : 0.42;
      stake(
        g,
        r * Math.cos(a),
        -0.35,
        r * Math.sin(a),
        0.42,
        0.12 * Math.sin(a),
        -0.12 * Math.cos(a),
        k % 3 < worn,
      );
    }
    for (const [x, z, turn] of [
      [0.1, 0.3, 0.5],
      [-0.2, -0.35, -0.4],
      [0.35, -0.1, 1.3],
    ].slice(worn && worn + 1) as [number, number, number][]) {
      const twig = add(g, gCyl(0.025, 0.03, 1.5, 5), bark, x, 0.14, z, false);
      twig.rotation.set(0, turn, Math.PI / 2);
    }
    for (const [x, z] of [
      [0.88, 0.25],
      [-0.7, 0.62],
    ] as const)
      add(g, gIco(0.14, 0), stone, x, 0.12, z);
  },

  salt: (g, worn) => {
    const { salt, grey } = M();
    const next = mulberry32(9);
    for (let k = 0; k < 9; k++) {
      if (worn === 2 && k % 3 === 1) continue;
      const patch = add(
        g,
        gCyl(0.19, 0.24, 0.03, 9),
        grey,
        -1.2 + 0.3 * k,
        0.025,
        0.05 * (next() - 0.5),
        false,
      );
      patch.scale.z = 0.75;
    }
    for (let k = 0; k < 15; k++) {
      const s = (0.1 + 0.07 * next()) * (1 - 0.22 * worn);
      if (k % 4 < worn) continue;
      const heap = add(
        g,
        gCone(s, s * 1.1, 8),
        salt,
        -1.3 + 0.186 * k,
        0.05 + s / 2,
        0.14 * (next() - 0.5),
      );
      heap.rotation.y = k;
    }
  },

  shoe: (g) => {
    const { bark, plank, stone, iron } = M();
    add(g, gCyl(0.09, 0.11, 1.7, 8), bark, 0, 0.85, 0);
    for (let k = 0; k < 6; k++) {
      const a = (k / 6) * Math.PI * 2;
      add(g, gIco(0.15, 0), stone, 0.22 * Math.cos(a), 0.08, 0.22 * Math.sin(a)).rotation.y = k;
    }
    add(g, gBox(0.56, 0.6, 0.07), plank, 0, 1.35, 0.1);
    // open at the top, so that the luck stays in it
    const arc = 1.55 * Math.PI;
    const shoe = add(g, gTorus(0.18, 0.045, 18, arc), iron, 0, 1.35, 0.17);
    shoe.rotation.z = -Math.PI / 2 - arc / 2;
    for (const s of [-1, 1]) add(g, gBox(0.1, 0.06, 0.08), iron, 0.13 * s, 1.49, 0.17, false);
    add(g, gCone(0.13, 0.18, 8), bark, 0, 1.78, 0);
  },
};

/** The model of a trap, as worn as it is. */
export const trapModel = (kind: TrapKind, worn: Worn = 0): Group =>
  blRig(`armadilha ${kind} ${worn}`, () => {
    const group = new Group();
    MODELS[kind](group, worn);
    return group;
  });

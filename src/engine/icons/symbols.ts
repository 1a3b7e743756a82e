import { ExtrudeGeometry, Shape } from 'three';
import { addGroup } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { smooth } from '../models/palette';
import type { IconRecipe } from './recipe';
import { addPart, evenAngles, horizontalTorus, plainIcon, unitSphere } from './shaping';

const buildGoldCoin = () =>
  plainIcon((group) => {
    const gold = smooth(0xffcc4d, {
      metalness: 0.1,
      roughness: 0.28,
      emissive: 0x6b4a00,
      emissiveIntensity: 0.35,
    });
    const deep = smooth(0xe9a02c);
    const coin = addGroup(group, [0, 0.5, 0], [Math.PI / 2 - 0.2, 0, 0]);
    addPart(coin, gCyl(0.5, 0.5, 0.1, 36), gold);
    addPart(coin, horizontalTorus(0.1), gold, [0, 0.05, 0], 0.45);
    addPart(coin, gCyl(0.39, 0.39, 0.03, 32), deep, [0, 0.05, 0]);
    const star = new Shape();
    evenAngles(10, Math.PI / 2).forEach((angle, i) => {
      const radius = i % 2 ? 0.13 : 0.29;
      if (i) star.lineTo(Math.cos(angle) * radius, Math.sin(angle) * radius);
      else star.moveTo(Math.cos(angle) * radius, Math.sin(angle) * radius);
    });
    const raised = new ExtrudeGeometry(star, {
      depth: 0.03,
      bevelSize: 0.015,
      bevelThickness: 0.02,
      bevelSegments: 2,
    }).rotateX(-Math.PI / 2);
    addPart(coin, raised, smooth(0xffe48a), [0, 0.07, 0]);
    for (const angle of evenAngles(18)) {
      const position = [Math.cos(angle) * 0.5, 0, Math.sin(angle) * 0.5] as const;
      addPart(coin, gBox(0.03, 0.09, 0.04), deep, position, 1, [0, -angle, 0]);
    }
  });

const buildBackpack = () =>
  plainIcon((group) => {
    const leather = smooth(0xb8743a);
    const flap = smooth(0x8a5226);
    const strap = smooth(0x5e3b22);
    const gold = smooth(0xffcc4d);
    addPart(group, unitSphere(), leather, [0, 0.42, 0], [0.46, 0.44, 0.29]);
    addPart(group, gBox(0.78, 0.5, 0.5), leather, [0, 0.3, 0]);
    addPart(group, unitSphere(), flap, [0, 0.66, 0.03], [0.47, 0.25, 0.33]);
    addPart(group, gBox(0.74, 0.2, 0.1), flap, [0, 0.58, 0.27]);
    addPart(group, gBox(0.5, 0.27, 0.13), flap, [0, 0.21, 0.28]);
    addPart(group, gBox(0.52, 0.05, 0.14), strap, [0, 0.33, 0.285]);
    addPart(group, gBox(0.13, 0.16, 0.05), gold, [0, 0.48, 0.33]);
    addPart(group, gBox(0.05, 0.07, 0.06), strap, [0, 0.48, 0.335]);
    for (const direction of [-1, 1]) {
      addPart(group, horizontalTorus(0.2), strap, [direction * 0.27, 0.42, -0.27], 0.26, [
        0,
        0,
        Math.PI / 2,
      ]);
      addPart(group, unitSphere(), flap, [direction * 0.46, 0.2, 0], [0.09, 0.15, 0.16]);
    }
    addPart(group, horizontalTorus(0.24), strap, [0, 0.9, 0], 0.13, [Math.PI / 2, 0, 0]);
  });

/** A signpost board that points to +x, or to −x if `direction` is −1. */
function arrowBoardGeometry(length: number, direction: number) {
  const outline = new Shape();
  outline.moveTo(-0.35 * direction, -0.17);
  outline.lineTo((length - 0.2) * direction, -0.17);
  outline.lineTo(length * direction, 0);
  outline.lineTo((length - 0.2) * direction, 0.17);
  outline.lineTo(-0.35 * direction, 0.17);
  return new ExtrudeGeometry(outline, { depth: 0.09, bevelSize: 0.015, bevelThickness: 0.015 });
}

const buildSignpost = () =>
  plainIcon((group) => {
    const wood = smooth(0x8a5a33, { flatShading: true });
    addPart(group, gCyl(0.075, 0.1, 1.6, 8), wood, [0, 0.8, 0]);
    addPart(group, gCone(0.12, 0.13, 8), wood, [0, 1.65, 0]);
    const nail = smooth(0x6b4a2a);
    for (const [y, color, direction, turn] of [
      [1.32, 0xffcc4d, 1, -0.1],
      [0.88, 0x7ddc6f, -1, 0.12],
    ] as const) {
      const board = addGroup(group, [0, y, 0.07], [0, turn, direction * 0.04]);
      addPart(board, arrowBoardGeometry(0.68, direction), smooth(color));
      addPart(board, unitSphere(), nail, [0, 0, 0.11], 0.035);
    }
    addPart(group, gIco(0.17, 1), smooth(0x6fae47, { flatShading: true }), [0.16, 0.09, 0.08]);
    addPart(group, gIco(0.12, 1), smooth(0x5b9638, { flatShading: true }), [-0.16, 0.06, 0.1]);
  });

const buildStove = () =>
  plainIcon((group) => {
    const iron = smooth(0x4a4440);
    const dark = smooth(0x2c2826);
    const glow = smooth(0x5a2a10, { emissive: 0xff7a2a, emissiveIntensity: 0.9 });
    addPart(group, gBox(1.2, 0.72, 0.8), iron, [0, 0.5, 0]);
    addPart(group, gBox(1.32, 0.1, 0.92), dark, [0, 0.9, 0]);
    for (const [x, z] of [
      [-0.5, -0.3],
      [0.5, -0.3],
      [-0.5, 0.3],
      [0.5, 0.3],
    ] as const) {
      addPart(group, gCyl(0.07, 0.05, 0.16, 6), dark, [x, 0.08, z]);
    }
    addPart(group, gBox(0.66, 0.46, 0.05), dark, [-0.12, 0.48, 0.4]);
    addPart(group, gBox(0.52, 0.32, 0.05), glow, [-0.12, 0.48, 0.42]);
    const flame = smooth(0xffd24a, { emissive: 0xffa62a, emissiveIntensity: 0.7 });
    for (const [x, height] of [
      [-0.28, 0.2],
      [-0.12, 0.28],
      [0.04, 0.18],
    ] as const) {
      addPart(group, gCone(0.075, height, 6), flame, [x, 0.33 + height / 2, 0.44], [1, 1, 0.4]);
    }
    addPart(group, gBox(0.06, 0.2, 0.05), smooth(0xc9a24a), [0.36, 0.5, 0.42]);
    addPart(group, gCyl(0.11, 0.11, 0.95, 10), iron, [0.4, 1.4, -0.24]);
    addPart(group, gCyl(0.16, 0.16, 0.07, 10), dark, [0.4, 1.86, -0.24]);
    addPart(group, gCyl(0.29, 0.24, 0.3, 18), smooth(0x6f7a83), [-0.24, 1.1, 0.08]);
    addPart(group, horizontalTorus(0.1), dark, [-0.24, 1.25, 0.08], 0.29);
    addPart(group, gCyl(0.25, 0.25, 0.02, 18), smooth(0xe8a23c), [-0.24, 1.25, 0.08]);
  });

const buildStall = () =>
  plainIcon((group) => {
    const wood = smooth(0xa8703e, { flatShading: true });
    const plank = smooth(0x8a5a33, { flatShading: true });
    addPart(group, gBox(3, 1, 0.9), wood, [0, 0.5, 0.1]);
    addPart(group, gBox(3.16, 0.12, 1.06), smooth(0xc98d54), [0, 1.04, 0.1]);
    for (const y of [0.34, 0.67]) addPart(group, gBox(3.02, 0.04, 0.92), plank, [0, y, 0.1]);
    for (const x of [-1.4, 1.4]) addPart(group, gBox(0.14, 2.6, 0.14), plank, [x, 1.3, -0.4]);
    const red = smooth(0xe0483c);
    const white = smooth(0xfff6e6);
    const awning = addGroup(group, [0, 2.42, 0.22], [0.36, 0, 0]);
    for (let i = 0; i < 6; i++) {
      const color = i % 2 ? white : red;
      const x = (i - 2.5) * 0.55;
      addPart(awning, gBox(0.55, 0.08, 1.6), color, [x, 0, 0]);
      const hem = [Math.PI / 2 - 0.36, 0, 0] as const;
      addPart(awning, gCyl(0.275, 0.275, 0.08, 16), color, [x, -0.03, 0.8], 1, hem);
    }
    [0xf08a24, 0xf2d04a, 0xe8762b].forEach((color, i) => {
      const heap = smooth(color);
      const x = (i - 1) * 0.92;
      for (const [dx, dy, dz] of [
        [-0.2, 0, 0.1],
        [0.2, 0, 0.1],
        [0, 0, -0.12],
        [0, 0.2, 0.04],
      ] as const) {
        addPart(group, unitSphere(), heap, [x + dx, 1.24 + dy, 0.14 + dz], 0.2);
      }
    });
  });

const buildLandForSale = () =>
  plainIcon((group) => {
    const wood = smooth(0xa8703e, { flatShading: true });
    addPart(group, gBox(2, 0.16, 2), smooth(0x6fae47), [0, 0, 0]);
    addPart(group, gBox(2, 0.2, 2), smooth(0x8a5630), [0, -0.18, 0]);
    for (let i = 0; i < 5; i++) {
      const x = (i - 2) * 0.46;
      addPart(group, gBox(0.13, 0.6, 0.12), wood, [x, 0.36, -0.86]);
      addPart(group, gCone(0.1, 0.12, 4), wood, [x, 0.72, -0.86], 1, [0, Math.PI / 4, 0]);
    }
    addPart(group, gBox(2, 0.11, 0.07), smooth(0xc98d54), [0, 0.46, -0.8]);
    addPart(group, gBox(0.1, 0.72, 0.1), wood, [-0.3, 0.42, 0.3]);
    addPart(group, gBox(0.82, 0.5, 0.08), smooth(0xfff0cc), [-0.3, 0.86, 0.36]);
    addPart(group, gBox(0.82, 0.16, 0.1), smooth(0xe0483c), [-0.3, 0.98, 0.36]);
    addPart(group, gBox(0.52, 0.07, 0.1), smooth(0x8a5a33), [-0.3, 0.76, 0.36]);
    const bush = smooth(0x5b9638, { flatShading: true });
    addPart(group, gIco(0.32, 1), bush, [0.56, 0.28, -0.2]);
    addPart(group, gIco(0.22, 1), bush, [0.74, 0.2, 0.1]);
  });

/** Icons for coins, the backpack, the map, the stove, the market and land for sale. */
export const INTERFACE_ICONS: readonly IconRecipe[] = [
  ['moeda', buildGoldCoin, [0.15, 0.3, 1]],
  ['mochila', buildBackpack, [0.6, 0.5, 1]],
  ['mapa', buildSignpost],
  ['fogao', buildStove],
  ['barraca', buildStall],
  ['terreno', buildLandForSale],
];

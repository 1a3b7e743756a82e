import { Group, type Material, type Mesh } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox, gCone, gCyl, gIco } from '../core/shapes';
import { blRig } from './merge';
import { mats } from './palette';

/**
 * Returns the market's order board, which can be read from both sides. `papers` has a sheet for each order, from left
 * to right. `pins` has two for each sheet: pin 2i on the front of sheet i, pin 2i + 1 on its back.
 */
export const buildMuralModel = () =>
  blRig('mural', () => {
    const group = new Group();
    const { wood, darkWood, tile } = mats();

    for (const x of [-1, 1]) {
      add(group, gBox(0.13, 2.3, 0.13), wood, x, 1.15);
      add(group, gIco(0.08, 1), darkWood, x, 2.02, 0.09, false);
      addBow(group, x, 1.86);
    }
    add(group, gBox(2.14, 1.4, 0.08), darkWood, 0, 1.4);
    add(group, gBox(1.94, 1.2, 0.1), stdMat(0xc9a06a, { roughness: 1 }), 0, 1.4);
    const corkDot = stdMat(0xb88a52, { roughness: 1 });
    for (let i = 0; i < 14; i++) {
      const x = -0.85 + 1.7 * (((37 * i) % 17) / 17);
      const y = 1 + 0.8 * (((53 * i) % 11) / 11);
      add(group, gCyl(0.03, 0.03, 0.104, 7), corkDot, x, y, 0, false).rotation.x = Math.PI / 2;
    }

    // the roof, narrow enough to leave the papers visible from above
    add(group, gBox(2.2, 0.1, 0.1), darkWood, 0, 2.1);
    for (const side of [-1, 1]) {
      add(group, gBox(2.7, 0.05, 0.52), tile, 0, 2.44, side * 0.22).rotation.x = side * 0.5;
    }
    const ridge = add(group, gCyl(0.05, 0.05, 2.76, 7), stdMat(0x8f3122), 0, 2.58, 0, false);
    ridge.rotation.z = Math.PI / 2;

    const papers: Group[] = [];
    const pins: Mesh[] = [];
    for (const [i, colour] of [0xfff6dc, 0xfde9a8, 0xcfe8f4].entries()) {
      const paper = addGroup(
        group,
        [(i - 1) * 0.62, i === 1 ? 1.44 : 1.36, 0],
        [0, 0, 0.07 * (i - 1)],
      );
      papers.push(paper);
      const sheetMaterial = stdMat(colour);
      pins.push(addSheetSide(paper, sheetMaterial, 0), addSheetSide(paper, sheetMaterial, Math.PI));
    }

    addFlowerPot(group);
    return { group, papers, pins };
  });

/** Adds one side of a sheet with its lines of writing; returns its pin. */
function addSheetSide(paper: Group, sheetMaterial: Material, angle: number): Mesh {
  const { red, brown: ink } = mats();
  const sheetSide = addGroup(paper, [0, 0, 0], [0, angle, 0]);
  add(sheetSide, gBox(0.5, 0.66, 0.01), sheetMaterial, 0, 0, 0.06, false);
  for (const [i, lineWidth] of [0.36, 0.3, 0.36, 0.2].entries()) {
    add(
      sheetSide,
      gBox(lineWidth, 0.025, 0.006),
      ink,
      lineWidth / 2 - 0.18,
      0.14 - i * 0.09,
      0.066,
      false,
    );
  }
  const stamp = add(sheetSide, gCyl(0.055, 0.055, 0.008, 10), red, 0.14, -0.22, 0.066, false);
  stamp.rotation.x = Math.PI / 2;
  return add(sheetSide, gIco(0.05), red, 0, 0.28, 0.09, false);
}

function addBow(group: Group, x: number, y: number): void {
  const { pink } = mats();
  for (const side of [-1, 1]) {
    const loop = add(group, gCone(0.08, 0.15, 5), pink, x + side * 0.075, y, 0.1, false);
    loop.rotation.z = side * 1.4;
    loop.scale.z = 0.5;
    const tail = add(group, gBox(0.045, 0.17, 0.02), pink, x + side * 0.045, y - 0.1, 0.08, false);
    tail.rotation.z = side * 0.35;
  }
  add(group, gIco(0.04, 1), pink, x, y, 0.11, false);
}

function addFlowerPot(group: Group): void {
  const { leaf, white, corn: yellow, pink, orange, brown } = mats();
  const pot = addGroup(group, [-1.35, 0, 0.05]);
  add(pot, gCyl(0.19, 0.13, 0.26, 10), stdMat(0xb8623a), 0, 0.13);
  add(pot, gCyl(0.16, 0.16, 0.02, 10), brown, 0, 0.265, 0, false);
  for (const [i, petal] of [pink, white, orange].entries()) {
    const angle = i * 2.1 + 0.5;
    const x = Math.sin(angle) * 0.09;
    const z = Math.cos(angle) * 0.09;
    const y = 0.46 + 0.05 * i;
    add(pot, gIco(0.1), leaf, x, 0.32, z, false);
    add(pot, gCyl(0.012, 0.012, 0.2, 4), leaf, x, y - 0.1, z, false);
    add(pot, gIco(0.07, 1), petal, x, y, z, false).scale.y = 0.7;
    add(pot, gIco(0.03), yellow, x, y + 0.045, z, false);
  }
}

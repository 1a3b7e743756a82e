/*
 * Composes decorations from small primitive meshes and adds them to a group that the caller passes
 * in, so a builder knows nothing of where in the room its piece will stand. Materials are picked
 * from the set that comes with the call. Variation comes from fixed formulas on loop counters, not
 * from random numbers, so a level gives the same shapes at each build. Thin layers are kept a few
 * millimetres apart, which makes their heights depend on one another.
 */
import type { Group, Material } from 'three';
import { add, addGroup } from '../../core/meshes';
import { ball, gBox, gCone, gCyl, torusGeometry } from '../../core/shapes';
import type { RoomMaterials } from './room-mats';

/** Adds a piece of decoration around the group's origin. Its look depends on `level`, the level of the house. */
type DecorationBuilder = (group: Group, materials: RoomMaterials, level: number) => void;

/** Adds a flat disc at height y. Discs that overlap need different heights, or they flicker. */
const addDisc = (group: Group, radius: number, mat: Material, y: number) => {
  add(group, gCyl(radius, radius, 0.02, 40), mat, 0, y, 0, false).receiveShadow = true;
};

export const rug: DecorationBuilder = (group, materials, level) => {
  const radius = level > 2 ? 2.1 : 1.4;
  addDisc(group, radius, materials.darkRug, 0.012);
  addDisc(group, radius - 0.1, materials.rug, 0.02);
  if (level > 2) addDisc(group, 1.5, materials.linen, 0.028);
  // From level 3 on, an extra linen disc lies beneath, so the two inner discs swap colours to keep
  // neighbouring rings different.
  addDisc(group, radius * 0.56, level > 2 ? materials.rug : materials.linen, 0.036);
  addDisc(group, radius * 0.5, level > 2 ? materials.linen : materials.rug, 0.042);
  for (let i = 0; i < 12; i++) {
    const angle = (i / 12) * Math.PI * 2;
    // The dots share a height with the disc of 0.56 × radius but can't touch it: on the large rug
    // they cover radii from about 1.74 to 1.88, between the linen edge at 1.5 and the rug edge at
    // 2.
    const dot = add(
      group,
      gCyl(0.07, 0.07, 0.02, 10),
      materials.yellow,
      Math.cos(angle) * radius * 0.86,
      0.036,
      0,
      false,
    );
    dot.position.z = Math.sin(angle) * radius * 0.86;
  }
};

export const mat: DecorationBuilder = (group, materials) => {
  add(group, gBox(1.4, 0.05, 0.6), materials.mat, 0, 0.04, 0, false).receiveShadow = true;
  for (const x of [-0.58, 0.58])
    add(group, gBox(0.05, 0.034, 0.56), materials.linen, x, 0.052, 0, false);
};

export const runner: DecorationBuilder = (group, materials) => {
  add(group, gBox(1.4, 0.016, 3.6), materials.darkRug, 0, 0.01, 0, false).receiveShadow = true;
  // Its top is at 0.021, 3 mm above the dark border, yet 1 mm below the lowest disc of the round
  // rug (0.012 + 0.01 = 0.022), so at equal group heights the rug covers the runner where they
  // overlap.
  add(group, gBox(1.16, 0.02, 3.4), materials.rug, 0, 0.011, 0, false).receiveShadow = true;
};

function addPot(group: Group, materials: RoomMaterials, size: number, height: number) {
  const pot = addGroup(group, undefined, undefined, size);
  add(pot, gCyl(0.2, 0.14, 0.28, 16), materials.clay, 0, 0.15, 0);
  add(pot, torusGeometry(0.2, 0.025, 18), materials.clay, 0, 0.29, 0).rotation.x = Math.PI / 2;
  // The soil ends at 0.295, just above the pot's closed top at 0.29; any lower and the clay would
  // hide it.
  add(pot, gCyl(0.18, 0.18, 0.02, 14), materials.soil, 0, 0.285, 0, false);
  for (let i = 0; i < 7; i++) {
    const stalk = addGroup(pot, [0, 0.27, 0], [0, i * 2.4, 0]);
    // The outer group turns and this inner one tilts, so each leaf leans in its own direction.
    // Leaf 0 stays upright.
    const leanGroup = addGroup(stalk, undefined, [i ? 0.35 + 0.12 * (i % 3) : 0, 0, 0]);
    const length = height * (0.62 + 0.08 * (i % 4));
    const leaf = add(
      leanGroup,
      gCone(0.085, length, 6),
      i % 2 ? materials.leaf : materials.darkLeaf,
      0,
      length / 2,
      0,
    );
    leaf.scale.z = 0.35;
  }
}

export const plant: DecorationBuilder = (group, materials) => addPot(group, materials, 1, 0.75);
export const bigPlant: DecorationBuilder = (group, materials) =>
  addPot(group, materials, 1.3, 1.05);

export const books: DecorationBuilder = (group, materials, level) => {
  const shelf = addGroup(group, undefined, [0, Math.PI / 2, 0]);
  const { red, blue, green, yellow, purple, cream } = materials;
  const covers = [red, blue, green, yellow, purple, cream];
  add(shelf, gBox(1.9, 2.3, 0.05), materials.darkWood, 0, 1.15, -0.15);
  for (const x of [-0.94, 0.94]) add(shelf, gBox(0.07, 2.3, 0.36), materials.wood, x, 1.15, 0);
  for (let row = 0; row < 5; row++) {
    const y = 0.08 + row * 0.545;
    add(shelf, gBox(1.82, 0.06, 0.36), materials.wood, 0, y, 0);
    // The fifth board is the top of the case and carries no books.
    if (row > 3) continue;
    let x = -0.86;
    // The widest book is 0.145, so one that starts just before 0.74 ends before 0.885, short of
    // the side panel's inner face at 0.905.
    for (let i = 0; x < 0.74; i++) {
      const bookWidth = 0.07 + 0.025 * ((i * 5 + row * 3) % 4);
      // Books are at most 0.44 tall, and the gap between boards is 0.485.
      const bookHeight = 0.3 + 0.035 * ((i * 7 + row * 5) % 5);
      const cover = covers[(i * 5 + row * 2) % 6] ?? red;
      // A skipped book still advances x below, which leaves a gap. In row 0, book 7 leans towards
      // the gap at 8.
      if ((i + row) % 9 !== 8) {
        const book = add(
          shelf,
          gBox(bookWidth, bookHeight, 0.24),
          cover,
          x + bookWidth / 2,
          y + 0.03 + bookHeight / 2,
          0.02,
          false,
        );
        if ((i + row * 2) % 8 === 7) book.rotation.z = -0.14;
      }
      x += bookWidth + 0.012;
    }
  }
  if (level > 3) for (const x of [-0.55, 0, 0.55]) addTrophy(shelf, materials, x);
};

function addTrophy(group: Group, materials: RoomMaterials, x: number) {
  // 2.29 is the upper face of the top board: 0.08 + 4 × 0.545 + 0.03.
  const trophy = addGroup(group, [x, 2.29, 0]);
  add(trophy, gBox(0.16, 0.06, 0.16), materials.darkWood, 0, 0.03, 0);
  add(trophy, gCyl(0.02, 0.05, 0.1, 10), materials.gold, 0, 0.11, 0);
  add(trophy, gCyl(0.1, 0.045, 0.16, 14), materials.gold, 0, 0.24, 0);
  for (const side of [1, -1])
    add(trophy, torusGeometry(0.045, 0.013, 10), materials.gold, 0.11 * side, 0.25, 0, false);
}

export const picture: DecorationBuilder = (group, materials) => {
  add(group, gBox(0.92, 0.7, 0.06), materials.darkWood, 0, 0, 0.03);
  add(group, gBox(0.78, 0.31, 0.01), materials.sky, 0, 0.125, 0.065, false);
  add(group, gBox(0.78, 0.25, 0.012), materials.meadow, 0, -0.155, 0.065, false);
  add(group, gCyl(0.055, 0.055, 0.01, 14), materials.yellow, 0.2, 0.17, 0.07, false).rotation.x =
    Math.PI / 2;
  const hill = add(group, gCyl(0.2, 0.2, 0.011, 18), materials.darkLeaf, -0.18, -0.1, 0.066, false);
  hill.rotation.x = Math.PI / 2;
  // After the quarter turn, local z is vertical, so this lowers the hill to 0.12 above its middle.
  hill.scale.z = 0.6;
};

export const chandelier: DecorationBuilder = (group, materials) => {
  add(group, gCyl(0.02, 0.02, 0.9, 6), materials.darkWood, 0, 0.5, 0, false);
  add(group, torusGeometry(0.8, 0.035, 32), materials.darkWood, 0, 0, 0, false).rotation.x =
    Math.PI / 2;
  for (const turn of [0, Math.PI / 2]) {
    add(group, gBox(1.6, 0.04, 0.04), materials.darkWood, 0, 0, 0, false).rotation.y = turn;
  }
  for (let i = 0; i < 8; i++) {
    // The half step keeps candles off the ends of the crossbars, which lie at multiples of 90°;
    // the first candle is at 22.5°.
    const angle = ((i + 0.5) / 8) * Math.PI * 2;
    const candle = addGroup(group, [Math.cos(angle) * 0.8, 0.03, Math.sin(angle) * 0.8]);
    add(candle, gCyl(0.03, 0.03, 0.14, 8), materials.cream, 0, 0.08, 0, false);
    add(candle, ball(0.035, 8, 6), materials.flame, 0, 0.2, 0, false).scale.y = 1.7;
  }
};

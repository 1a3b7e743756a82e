/*
 * Builds two stalls on a common frame: `buildStall` makes the structure with the given sign and
 * stripe materials, and each exported builder then adds its own goods. Crates and trays are tilted
 * child groups, so whatever is put into them is placed in their coordinates and tilts along. The
 * frame's measurements are shared by hand: goods on the counter rely on its top at 0.99, and the
 * posts' heights follow the awning's slope. The builders return only the group.
 */
import { Group, type Material, PlaneGeometry } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { once } from '../core/once';
import { gBox, gCone, gCyl, gIco, sharedGeometry, torusGeometry } from '../core/shapes';
import { blRig } from './merge';
import { mats } from './palette';
import { addBarrel, addSack } from './props';
import { signMat } from './signs';

/** Slope of the awning toward the front, in radians. */
const AWNING_SLOPE = 0.24;

const marketSignMaterial = once(() => signMat('MERCADO', 256, 80, '#c99a5e', '#4a2a14'));
const fishSignMaterial = once(() => signMat('PEIXARIA', 256, 80, '#8fc4e0', '#0f3250'));

/** Returns the market stall; customers stand on its +z side. */
export const buildMarketStall = (): Group =>
  blRig('barraca', () => {
    const stall = buildStall(marketSignMaterial(), mats().red);
    const lightWood = stdMat(0xb98a52);
    const { plank, darkWood, iron } = mats();
    // The crates are 0.72 apart and 0.64 wide, which leaves gaps of 0.08. The filling functions
    // expect the tilted group that `addCrate` returns, not the stall.
    addCarrots(addCrate(stall, lightWood, -1.16));
    addCorn(addCrate(stall, lightWood, -0.44));
    addPumpkins(addCrate(stall, lightWood, 0.28));
    addEggBasket(stall);
    const cloth = stdMat(0xd9b860);
    // Sacks and barrel stand on the ground before the counter, to the right of the price board at
    // x -0.75.
    addSack(stall, cloth, darkWood, 0.26, 0.68, 0.2);
    addSack(stall, cloth, darkWood, 0.7, 0.7, 0.23);
    addBarrel(stall, plank, iron, 1.22, 0.74, 0.24, 0.64);
    return stall;
  });

/** Returns the fishmonger's stall: blue, with fish on ice. */
export const buildFishStall = (): Group =>
  blRig('peixaria', () => {
    const stall = buildStall(fishSignMaterial(), stdMat(0x2f86c0));
    const ice = stdMat(0xe3f4fb, { roughness: 0.3 });
    const tin = stdMat(0x6f8fa3);
    for (const [i, x] of [-1.1, -0.3, 0.5].entries()) {
      // The tilt lowers the front edge to about 1.0, just above the counter's top at 0.99; a
      // steeper tilt at this height would push the tray into the counter.
      const tray = addGroup(stall, [x, 1.08, 0.08], [0.24, 0, 0]);
      add(tray, gBox(0.76, 0.04, 0.52), tin);
      add(tray, gBox(0.72, 0.08, 0.48), ice, 0, 0.04);
      // `i + j` starts each tray with another colour: kinds 0, 1, 2 in the first and 1, 2, 3 in
      // the second. `j - 1` runs from -1 to 1, so the fish are spread and fanned out around the
      // middle one.
      for (let j = 0; j < 3; j++) addFish(tray, i + j, (j - 1) * 0.23, (j - 1) * 0.3);
    }
    for (const [x, radius] of [
      [0.25, 0.2],
      [0.85, 0.24],
    ] as const) {
      add(stall, gCyl(radius, 0.8 * radius, 0.34, 12), tin, x, 0.17, 0.72);
      // The ice reaches from 0.335 to 0.355 and thus looks out slightly over the tub's rim at
      // 0.34.
      add(stall, gCyl(0.9 * radius, 0.9 * radius, 0.02, 12), ice, x, 0.345, 0.72, false);
    }
    return stall;
  });

/**
 * `addFish` picks from these by the remainder of `kind` divided by 3, so a change in their number
 * must be made there too.
 */
const FISH_COLOURS = [0xc9d3dc, 0xf0a040, 0x7f9db3];

function addFish(tray: Group, kind: number, x: number, turn: number): void {
  // The body is long in x; the quarter turn lays it along the tray's depth, with the head at the
  // back. At 0.11 the fish is sunk about 0.03 into the ice, whose surface is at 0.08.
  const fish = addGroup(tray, [x, 0.11, 0], [0, Math.PI / 2 + turn, 0]);
  const skin = stdMat(FISH_COLOURS[kind % 3] as number, { roughness: 0.4, flatShading: false });
  add(fish, gIco(0.1, 2), skin, 0, 0, 0, false).scale.set(1.9, 0.6, 0.8);
  const tail = add(fish, gCone(0.09, 0.12, 3), stdMat(0x5a7f97), -0.21, 0, 0, false);
  tail.rotation.z = -Math.PI / 2;
  // Scale is applied before rotation, so this shortens the tail along the fish. Its tip then lies
  // at -0.18, just inside the body, which ends at -0.19.
  tail.scale.y = 0.5;
  add(fish, gIco(0.016, 0), mats().darkWood, 0.12, 0.04, 0.04, false);
}

/** Builds what both stalls have: counter, posts, awning, sign, scales, price board and lantern. */
function buildStall(signMaterial: Material, stripeMaterial: Material): Group {
  const stall = new Group();
  const { plank, darkWood, corn, white } = mats();
  const lightWood = stdMat(0xb98a52);

  // the counter
  add(stall, gBox(3, 0.92, 0.9), plank, 0, 0.46);
  // Spans 0.92 to 0.99. Basket and scales are placed at exactly 0.99, so a change here has to be
  // repeated there.
  add(stall, gBox(3.2, 0.07, 1.06), lightWood, 0, 0.955);
  add(stall, gBox(3.06, 0.12, 0.96), darkWood, 0, 0.06, 0, false);
  for (const faceZ of [-0.45, 0.45]) {
    // Nine thin strips from x -1.332 to 1.332 on both long faces make the box look like boards.
    for (let i = -4; i <= 4; i++) {
      add(stall, gBox(0.025, 0.8, 0.02), darkWood, i * 0.333, 0.52, faceZ, false);
    }
  }

  // posts and beams
  for (const x of [-1.45, 1.45]) {
    // Both heights follow the awning: its underside is at about 2.65 above the back posts and 2.42
    // above the front ones. The knobs, 0.14 higher than the posts, sit on top of the cloth.
    for (const [z, height] of [
      [-0.45, 2.65],
      [0.5, 2.4],
    ] as const) {
      add(stall, gBox(0.12, height, 0.12), darkWood, x, height / 2, z);
      add(stall, gIco(0.09, 1), corn, x, height + 0.14, z, false);
    }
  }
  add(stall, gBox(2.9, 0.09, 0.08), darkWood, 0, 2.1, -0.45);
  add(stall, gBox(2.9, 0.09, 0.08), darkWood, 0, 1.9, 0.5);
  addAwning(stall, stripeMaterial);

  // the sign, readable from both sides
  for (const x of [-0.65, 0.65]) add(stall, gBox(0.07, 0.4, 0.07), darkWood, x, 2.7, 0, false);
  add(stall, gBox(1.7, 0.46, 0.08), darkWood, 0, 3);
  const signFace = sharedGeometry('marketSign', () => new PlaneGeometry(1.6, 0.38));
  // A plane is visible from one side only, hence a second one turned by half a turn, which also
  // keeps its text readable. Both lie 0.005 outside the board, because coinciding surfaces would
  // flicker.
  add(stall, signFace, signMaterial, 0, 3, 0.045, false);
  add(stall, signFace, signMaterial, 0, 3, -0.045, false).rotation.y = Math.PI;

  addScales(stall);

  // the price board in front of the counter
  const priceBoard = addGroup(stall, [-0.75, 0.4, 0.56], [-0.16, 0, 0]);
  add(priceBoard, gBox(0.6, 0.78, 0.04), lightWood, 0, 0, -0.01, false);
  add(priceBoard, gBox(0.5, 0.68, 0.04), stdMat(0x2f3a33));
  for (const [i, lineWidth] of [0.36, 0.24, 0.3].entries()) {
    add(
      priceBoard,
      gBox(lineWidth, 0.035, 0.01),
      white,
      lineWidth / 2 - 0.18,
      0.17 - i * 0.16,
      0.02,
      false,
    );
  }
  addLantern(stall);
  return stall;
}

/** Adds the awning: eight stripes, alternately coloured and white, with a scalloped edge and pennants. */
function addAwning(stall: Group, stripeMaterial: Material): void {
  const { white, corn, cap } = mats();
  const awning = addGroup(stall, [0, 2.55, 0.08], [AWNING_SLOPE, 0, 0]);
  // the edges are turned back by the awning's slope, so that the fringe hangs straight down
  const addEdge = (z: number) => addGroup(awning, [0, 0, z], [-AWNING_SLOPE, 0, 0]);
  // The edges sit at half the awning's depth of 1.7.
  const frontEdge = addEdge(0.85);
  const backEdge = addEdge(-0.85);
  for (let i = 0; i < 8; i++) {
    const stripe = i % 2 ? white : stripeMaterial;
    // Centres run from -1.4 to 1.4, so stripes 0.4 wide join without gaps from -1.6 to 1.6.
    const x = i * 0.4 - 1.4;
    add(awning, gBox(0.4, 0.05, 1.7), stripe, x);
    add(frontEdge, gBox(0.4, 0.15, 0.03), stripe, x, -0.05);
    const scallop = add(frontEdge, gCyl(0.2, 0.2, 0.03, 14), stripe, x, -0.125, 0, false);
    scallop.rotation.x = Math.PI / 2;
    // After the quarter turn the cylinder's local z is vertical, so this flattens the disc to 0.09
    // above and below its centre. The lower half shows beneath the strip, which ends at -0.125.
    scallop.scale.z = 0.45;
    add(backEdge, gBox(0.4, 0.15, 0.03), stripe, x, -0.05, 0, false);
  }
  for (const [i, x] of [-1.2, -0.4, 0.4, 1.2].entries()) {
    // These positions are joints between stripes, where the scallops are shallowest. The half turn
    // below points the tip down, and the small z scale makes the cone a flat cloth.
    const pennant = add(frontEdge, gCone(0.16, 0.3, 4), i % 2 ? cap : corn, x, -0.31, -0.02, false);
    pennant.rotation.x = Math.PI;
    pennant.scale.z = 0.12;
  }
}

/** Adds an open crate on the counter, tilted toward the customers. */
function addCrate(stall: Group, boardMaterial: Material, x: number): Group {
  const crate = addGroup(stall, [x, 1.08, 0.06], [0.24, 0, 0]);
  add(crate, gBox(0.6, 0.04, 0.5), boardMaterial);
  // Each pass adds one long and one short wall, on opposite sides in the two passes.
  for (const side of [-1, 1]) {
    add(crate, gBox(0.64, 0.17, 0.035), boardMaterial, 0, 0.07, side * 0.25);
    add(crate, gBox(0.035, 0.17, 0.5), boardMaterial, side * 0.3, 0.07);
  }
  return crate;
}

function addCarrots(crate: Group): void {
  const { carrot, leaf } = mats();
  // Four carrots form the lower layer; three lie above the gaps between them.
  for (const [x, y] of [
    [-0.21, 0.09],
    [-0.07, 0.09],
    [0.07, 0.09],
    [0.21, 0.09],
    [-0.14, 0.18],
    [0, 0.19],
    [0.14, 0.18],
  ] as const) {
    // The quarter turn points the tips toward the customers, while the leaves point to the back.
    add(crate, gCone(0.065, 0.32, 7), carrot, x, y, 0.06, false).rotation.x = Math.PI / 2;
    add(crate, gCone(0.05, 0.16, 4), leaf, x, y + 0.03, -0.16, false).rotation.x = -1.2;
  }
}

function addCorn(crate: Group): void {
  const { corn, stalk } = mats();
  for (let i = 0; i < 5; i++) {
    const x = i * 0.115 - 0.23;
    // The cobs are 0.115 apart but up to 0.12 thick, so every second one is raised by 0.05.
    const y = i % 2 ? 0.17 : 0.12;
    add(crate, gCyl(0.035, 0.06, 0.34, 7), corn, x, y, 0.05, false).rotation.x = Math.PI / 2;
    // The husk encloses the cob's thick end, which the same quarter turn has put at the back.
    add(crate, gCone(0.085, 0.26, 5), stalk, x, y - 0.01, -0.08, false).rotation.x = Math.PI / 2;
  }
}

function addPumpkins(crate: Group): void {
  const { pumpkin, brown: stem } = mats();
  for (const [x, z] of [
    [-0.15, 0.08],
    [0.15, 0.09],
    [0.01, -0.11],
  ] as const) {
    // Flattened to a half height of about 0.117, the pumpkin ends near 0.257, so the stem, which
    // starts at 0.24, is rooted in it.
    add(crate, gIco(0.15, 1), pumpkin, x, 0.14, z, false).scale.y = 0.78;
    add(crate, gCyl(0.018, 0.026, 0.08, 5), stem, x, 0.28, z, false);
  }
}

function addEggBasket(stall: Group): void {
  const { straw, egg } = mats();
  const basket = addGroup(stall, [0.83, 0.99, 0.16], [0, 0.4, 0]);
  add(basket, gCyl(0.19, 0.14, 0.14, 12), straw, 0, 0.07, 0, false);
  add(basket, torusGeometry(0.185, 0.02, 16), straw, 0, 0.14, 0, false).rotation.x = Math.PI / 2;
  // An arc of pi is a half ring; it stands upright over the rim as the handle, stretched to about
  // 0.23.
  add(basket, torusGeometry(0.18, 0.016, 12, Math.PI), straw, 0, 0.13, 0, false).scale.y = 1.3;
  for (const [x, z] of [
    [-0.07, 0.03],
    [0.07, 0.05],
    [0, -0.07],
  ] as const) {
    add(basket, gIco(0.068, 1), egg, x, 0.17, z, false).scale.y = 1.3;
  }
}

function addScales(stall: Group): void {
  const { iron, brass } = mats();
  const scales = addGroup(stall, [1.26, 0.99, 0.1]);
  add(scales, gCyl(0.09, 0.11, 0.04, 12), iron, 0, 0.02, 0, false);
  add(scales, gCyl(0.015, 0.022, 0.42, 7), brass, 0, 0.24, 0, false);
  add(scales, gIco(0.03, 1), brass, 0, 0.47, 0, false);
  add(scales, gBox(0.42, 0.022, 0.022), brass, 0, 0.44, 0, false).rotation.z = 0.1;
  for (const side of [-1, 1]) {
    // Matches the beam's tilt: at 0.2 from the middle, 0.1 radians raise the right end and lower
    // the left one by about 0.02. Change both together, or the pans come off the beam.
    const y = 0.44 + side * 0.02;
    // The flattened cone stands for the cords: its tip is at the beam and its base 0.2 lower, at
    // the pan.
    add(scales, gCone(0.085, 0.2, 3), iron, side * 0.2, y - 0.1, 0, false).scale.z = 0.1;
    add(scales, gCyl(0.1, 0.06, 0.035, 12), brass, side * 0.2, y - 0.21, 0, false);
  }
}

/** Adds the lantern, which hangs from the front beam. */
function addLantern(stall: Group): void {
  const { darkWood } = mats();
  // The origin is at the short arm, which reaches back into the front beam at z 0.5. The other
  // parts hang below it, each overlapping the next a little so that no gap shows.
  const lamp = addGroup(stall, [-1.15, 1.86, 0.58]);
  const glass = stdMat(0xffe2a0, { emissive: 0xffb24a, emissiveIntensity: 0.7 });
  add(lamp, gBox(0.04, 0.04, 0.14), darkWood, 0, 0, -0.03, false);
  add(lamp, gCyl(0.01, 0.01, 0.12, 5), darkWood, 0, -0.06, 0, false);
  add(lamp, gCone(0.12, 0.09, 6), darkWood, 0, -0.15, 0, false);
  add(lamp, gCyl(0.085, 0.07, 0.17, 6), glass, 0, -0.27, 0, false);
  add(lamp, gCyl(0.09, 0.09, 0.03, 6), darkWood, 0, -0.365, 0, false);
}

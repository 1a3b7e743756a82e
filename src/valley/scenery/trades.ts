import type { Matrix4 } from 'three';
import { localToWorld, pointAbove } from '../../engine/core/points';
import { gBox, gCone, gCyl, gIco, gTorus } from '../../engine/core/shapes';
import { rockShape } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import { doorPosition } from '../shape';

// The villagers' workplaces: each person stands at a bench, with their goods beside it. Coordinates are in metres from
// where the person stands: x to their left, z to the front.

const WOOD = 0x9a6a3c;
const DARK_WOOD = 0x6b4426;
const PALE_WOOD = 0xb98a52;
const IRON = 0x4a4c50;

/** Returns functions that add pieces in the coordinates of the person who lives in this house. */
function createPlacer({ P, G, r, solid }: Site, house: number) {
  const door = doorPosition(house);
  const { yaw } = door;
  const base = ilhaMat(door.x, 0, door.z, 1, 1, 1, 0, yaw);
  const list = (glow: boolean) => (glow ? G : P);
  return {
    r,
    box: (w: number, h: number, d: number, colour: number, ...at: Parameters<typeof ilhaMat>) =>
      ilhaPut(P, gBox(w, h, d), colour, ilhaMat(...at), base),
    put: (
      shape: Parameters<typeof ilhaPut>[1],
      colour: number,
      at: Matrix4,
      frame?: Matrix4,
      glow = false,
    ) => ilhaPut(list(glow), shape, colour, at, frame ? base.clone().multiply(frame) : base),
    beam: (
      colour: number,
      wide: number,
      ...ends: readonly [number, number, number, number, number, number]
    ) => ilhaBeam(P, gCyl(1, 1, 1, 6), colour, ...ends, wide, base),
    block: (x: number, z: number, radius: number) => {
      const at = localToWorld(door, yaw, x, z);
      solid(at.x, at.z, radius);
    },
  };
}
type Placer = ReturnType<typeof createPlacer>;

/** Adds a table with four legs. */
function addTable({ box }: Placer, x: number, z: number, w: number, d: number, high: number): void {
  box(w, 0.07, d, PALE_WOOD, x, high, z);
  box(w - 0.12, 0.1, d - 0.1, WOOD, x, high - 0.08, z);
  for (const dx of [-1, 1]) {
    for (const dz of [-1, 1]) {
      const lx = x + dx * (w / 2 - 0.08);
      const lz = z + dz * (d / 2 - 0.07);
      box(0.09, high, 0.09, DARK_WOOD, lx, high / 2, lz);
    }
  }
}

/** Adds an open crate, tilted to the front. Returns its frame of reference, for the goods inside. */
function addCrate({ put }: Placer, x: number, y: number, z: number, tilt = 0.3, turn = 0): Matrix4 {
  const frame = ilhaMat(x, y, z, 1, 1, 1, tilt, turn);
  put(gBox(0.66, 0.04, 0.46), WOOD, ilhaMat(0, 0, 0), frame);
  for (const side of [-1, 1]) {
    for (const high of [0.06, 0.16]) {
      put(gBox(0.7, 0.075, 0.03), PALE_WOOD, ilhaMat(0, high, 0.23 * side), frame);
      put(gBox(0.03, 0.075, 0.46), WOOD, ilhaMat(0.335 * side, high, 0), frame);
    }
  }
  return frame;
}

/** Fills a crate with round goods: two rows, and some on top. */
function addHeap(
  { put, r }: Placer,
  frame: Matrix4,
  colours: readonly number[],
  size = 0.085,
): void {
  const across = Math.round(0.6 / (2 * size));
  for (let n = 0; n < 3 * across; n++) {
    const row = Math.floor(n / across);
    const k = n % across;
    const x = (k + 0.5 - across / 2) * 2 * size + 0.02 * (r() - 0.5);
    const y = 0.13 + 0.05 * r() + (row === 1 ? 0.05 : 0);
    const colour = colours[(n * 7 + k) % colours.length] as number;
    put(gIco(1, 1), colour, ilhaMat(x, y, 0.15 * (row - 1), size, 0.92 * size, size), frame);
  }
}

const FISH_COLOURS = [0xb9c8d2, 0xe8964a, 0x7f9db3, 0xd8b45a];

/** Adds a fish that lies on its side and faces +x of its frame. */
function addFish({ put }: Placer, kind: number, size: number, frame: Matrix4): void {
  const skin = FISH_COLOURS[kind % 4] as number;
  put(gIco(1, 1), skin, ilhaMat(0, 0, 0, 0.21 * size, 0.055 * size, 0.09 * size), frame);
  put(
    gIco(1, 1),
    0xf2ead8,
    ilhaMat(0.01, 0.004, 0.035 * size, 0.16 * size, 0.052 * size, 0.06 * size),
    frame,
  );
  const tail = ilhaMat(-0.24 * size, 0, 0, size, size, 0.3 * size, Math.PI / 2, 0, -Math.PI / 2);
  put(gCone(0.1, 0.14, 4), 0x5a7f97, tail, frame);
  put(gIco(0.016, 0), 0x22262a, ilhaMat(0.14 * size, 0.045 * size, -0.02, size), frame);
}

/** The fisherman's table, with fish on ice. Beside it are his rod, his net and fish that hang to dry. */
function addFishStall(site: Site): void {
  const placer = createPlacer(site, 1);
  const { box, put, beam, block, r } = placer;
  addTable(placer, 0, 0.74, 1.3, 0.52, 0.86);
  box(0.78, 0.05, 0.46, 0x6f8fa3, 0.22, 0.92, 0.76);
  for (let k = 0; k < 16; k++) {
    const x = 0.22 + 0.7 * (r() - 0.5);
    const z = 0.76 + 0.38 * (r() - 0.5);
    put(
      gBox(0.11, 0.06, 0.1),
      k % 3 ? 0xe3f4fb : 0xc8e8f5,
      ilhaMat(x, 0.95, z, 1, 1, 1, r(), 6 * r(), r()),
    );
  }
  for (let k = 0; k < 4; k++) {
    addFish(
      placer,
      k,
      1,
      ilhaMat(0.22 + 0.19 * (k - 1.5), 1.02, 0.76, 1, 1, 1, 0, 1.3 + 0.25 * (k % 3)),
    );
  }
  box(0.4, 0.04, 0.34, 0xd8b07a, -0.4, 0.915, 0.7);
  addFish(placer, 1, 1.05, ilhaMat(-0.4, 0.98, 0.74, 1, 1, 1, 0, 0.2));

  // the rack with the fish that dry, and with the net
  const x0 = -2.5;
  const x1 = -0.98;
  const z = 0.15;
  for (const x of [x0, x1]) {
    beam(DARK_WOOD, 0.05, x, 0, z - 0.22, x, 1.95, z);
    beam(DARK_WOOD, 0.05, x, 0, z + 0.22, x, 1.95, z);
  }
  beam(WOOD, 0.04, x0 - 0.15, 1.88, z, x1 + 0.15, 1.88, z);
  for (let k = 0; k < 3; k++) {
    const at = ilhaMat(x1 - 0.16 - 0.25 * k, 1.53, z + 0.02, 1, 1, 1, 0, 0.3 * k, Math.PI / 2);
    addFish(placer, k + 2, 1.1, at);
  }
  const wide = 0.72;
  for (let k = 0; k <= 6; k++) {
    for (const way of [-1, 1]) {
      const from = x0 + 0.05 + (wide * k) / 6;
      const to = Math.min(x0 + 0.05 + wide, Math.max(x0 + 0.05, from + 0.42 * way));
      const low = 1.86 - (1.25 * Math.abs(to - from)) / 0.42;
      if (low < 1.8) beam(0xd8c79a, 0.011, from, 1.86, z + 0.03, to, low, z + 0.08);
    }
  }
  for (let k = 0; k < 5; k++)
    put(gIco(0.05, 1), 0xe0582f, ilhaMat(x0 + 0.09 + 0.16 * k, 1.87, z + 0.05));
  beam(WOOD, 0.022, -0.86, 0, 0.5, -1.15, 2.7, 0.02);
  put(gIco(0.04, 1), 0xe5394a, ilhaMat(-1.15, 2.7, 0.02));

  // the day's catch in a crate, and a bucket
  const basket = addCrate(placer, -1.45, 0.14, 0.86, 0.42, 0.25);
  put(gBox(0.6, 0.1, 0.4), 0xe3f4fb, ilhaMat(0, 0.06, 0), basket);
  for (let k = 0; k < 4; k++) {
    addFish(
      placer,
      3 * k,
      0.95,
      basket.clone().multiply(ilhaMat(0.14 * (k - 1.5), 0.15, 0, 1, 1, 1, 0, 1.4 + 0.2 * (k % 2))),
    );
  }
  put(gCyl(0.2, 0.15, 0.34, 12), 0x6f8fa3, ilhaMat(-2.2, 0.17, 0.82));
  put(gCyl(0.17, 0.17, 0.02, 12), 0x4aa6cf, ilhaMat(-2.2, 0.33, 0.82));
  for (const x of [-0.36, 0.36]) block(x, 0.7, 0.3);
  for (const x of [-1.2, -1.75, -2.3]) block(x, 0.4, 0.45);
}

/** The greengrocer's crates in two tiers under a striped awning, and the table at which she sorts fruit. */
function addFruitStall(site: Site): void {
  const placer = createPlacer(site, 3);
  const { box, put, beam, block, r } = placer;
  const mid = -1.75;
  for (const x of [-0.78, 0.78]) {
    beam(DARK_WOOD, 0.05, mid + x, 0, -0.32, mid + x, 2.3, -0.32);
    beam(DARK_WOOD, 0.05, mid + x, 0, 0.62, mid + x, 1.95, 0.62);
  }
  for (let k = 0; k < 7; k++) {
    const x = mid + 0.27 * (k - 3);
    const colour = k % 2 ? 0xf7f0e0 : 0xd9713a;
    box(0.27, 0.04, 1.3, colour, x, 2.14, 0.2, 1, 1, 1, 0.34);
    put(gCyl(0.135, 0.135, 0.03, 10), colour, ilhaMat(x, 1.9, 0.82, 1, 1, 0.9, Math.PI / 2));
  }
  box(1.62, 0.5, 0.4, WOOD, mid, 0.25, -0.02);
  box(1.62, 0.06, 0.46, PALE_WOOD, mid, 0.52, -0.02);
  const goods = [
    [0xf08a24, 0xf59a34],
    [0xd8392f, 0xe2503a, 0x9ac04a],
    [0x7cb342, 0x8cc152],
    [0xf2d04a, 0xf0c030],
  ] as const;
  goods.forEach((colours, n) => {
    const upper = n < 2;
    const x = mid + (n % 2 ? 0.38 : -0.38);
    addHeap(
      placer,
      addCrate(placer, x, upper ? 0.68 : 0.24, upper ? 0.02 : 0.56, 0.5),
      colours,
      0.075 + 0.012 * (n % 2),
    );
  });
  // pumpkins and a melon in front, and bananas that hang from the beam
  for (const [x, z, size, colour] of [
    [-2.75, 0.5, 0.24, 0xe8762b],
    [-2.72, 0.02, 0.19, 0xe08a34],
    [-0.86, 0.98, 0.17, 0x4f8f3c],
  ] as const) {
    for (let k = 0; k < 6; k++) {
      const angle = (Math.PI * k) / 3;
      const at = ilhaMat(
        x + 0.4 * size * Math.cos(angle),
        0.75 * size,
        z + 0.4 * size * Math.sin(angle),
        0.66 * size,
        0.78 * size,
        0.66 * size,
      );
      put(gIco(1, 1), colour, at);
    }
    put(gCyl(0.02, 0.03, 0.09, 5), 0x6b4a2f, ilhaMat(x, 1.55 * size, z));
  }
  for (let k = 0; k < 9; k++) {
    const angle = 0.7 * k;
    const at = ilhaMat(
      mid + 0.55 + 0.07 * Math.cos(angle),
      1.72 - 0.045 * k,
      0.62 + 0.07 * Math.sin(angle),
      1,
      1,
      1,
      0.5,
      angle,
    );
    put(gCyl(0.028, 0.035, 0.2, 5), k % 3 ? 0xf2cf3c : 0xdcc23a, at);
  }
  // the table with the crate that she sorts
  addTable(placer, 0, 0.74, 0.95, 0.5, 0.74);
  addHeap(placer, addCrate(placer, 0, 0.8, 0.74, 0), [0xe5503a, 0xf0a030, 0xd8392f], 0.085);
  put(gCyl(0.2, 0.15, 0.16, 12), 0xe8c872, ilhaMat(0.62, 0.08, 0.95));
  for (let k = 0; k < 5; k++) {
    put(
      gIco(0.065, 1),
      0xf6ead2,
      ilhaMat(
        0.62 + 0.09 * Math.cos(1.3 * k),
        0.17,
        0.95 + 0.09 * Math.sin(1.3 * k),
        1,
        1.25,
        1,
        r(),
      ),
    );
  }
  for (const x of [-0.22, 0.22]) block(x, 0.72, 0.3);
  for (const x of [-1.15, -1.75, -2.35]) block(x, 0.25, 0.55);
}

/** Top of the cook's stove pipe, in metres from where she stands. */
const PIPE_TOP = [0.56, 2.05, 0.86] as const;
/** Top of the cook's pot, in metres from where she stands. */
const POT_TOP = [-0.12, 1.3, 0.74] as const;

/** The cook's outdoor stove with a fire, a steaming pot, firewood, and a table with bowls. */
function addStove(site: Site): void {
  const placer = createPlacer(site, 0);
  const { box, put, beam, block, r } = placer;
  box(1.5, 0.74, 0.62, 0xd8a27c, 0, 0.37, 0.78);
  box(1.6, 0.14, 0.7, 0xb9775a, 0, 0.07, 0.78);
  box(1.6, 0.08, 0.7, 0xb9775a, 0, 0.78, 0.78);
  box(1.1, 0.03, 0.5, IRON, -0.16, 0.83, 0.78);
  // the opening with the fire
  box(0.56, 0.4, 0.03, 0x3a2a22, -0.2, 0.4, 1.09);
  for (let k = 0; k < 5; k++) {
    const x = -0.36 + 0.08 * k;
    const high = 0.2 + 0.08 * (k % 2);
    put(
      gCone(0.06, 1, 5),
      k % 2 ? 0xffd27a : 0xff8a2a,
      ilhaMat(x, 0.23 + high / 2, 1.1, 1, high, 0.5),
      undefined,
      true,
    );
  }
  for (const side of [-1, 1]) box(0.09, 0.46, 0.07, 0xb9775a, -0.2 + 0.33 * side, 0.4, 1.1);
  box(0.75, 0.09, 0.07, 0xb9775a, -0.2, 0.65, 1.1);
  const [px, top, pz] = PIPE_TOP;
  put(gCyl(0.085, 0.095, 1.25, 10), IRON, ilhaMat(px, 1.42, pz));
  put(gCone(0.17, 0.12, 10), IRON, ilhaMat(px, top + 0.12, pz));
  // the big pot and a pan
  put(gCyl(0.27, 0.22, 0.3, 14), 0x8a3a2a, ilhaMat(POT_TOP[0], 0.99, POT_TOP[2]));
  put(gCyl(0.24, 0.24, 0.02, 14), 0xe0953a, ilhaMat(POT_TOP[0], 1.13, POT_TOP[2]));
  put(
    gTorus(0.265, 0.022, 16),
    0x6f2c20,
    ilhaMat(POT_TOP[0], 1.14, POT_TOP[2], 1, 1, 1, Math.PI / 2),
  );
  for (let k = 0; k < 6; k++) {
    const colour = [0xd8392f, 0x6fae3e, 0xf6ead2][k % 3] as number;
    put(
      gIco(0.045, 0),
      colour,
      ilhaMat(POT_TOP[0] + 0.14 * Math.cos(k), 1.14, POT_TOP[2] + 0.14 * Math.sin(k)),
    );
  }
  put(gCyl(0.14, 0.12, 0.07, 12), IRON, ilhaMat(-0.55, 0.88, 0.86));
  // firewood
  for (let k = 0; k < 6; k++) {
    const at = ilhaMat(
      1.05 + 0.17 * (k % 3) - 0.08 * Math.floor(k / 3),
      0.09 + 0.15 * Math.floor(k / 3),
      1,
      1,
      1,
      1,
      Math.PI / 2,
      0.1 * r(),
    );
    put(gCyl(0.085, 0.085, 0.55, 7), k % 2 ? 0x8a5a33 : 0xa07850, at);
  }
  // bowls, bread and pepper on a table
  addTable(placer, 1.75, 0.1, 1.15, 0.62, 0.78);
  box(0.5, 0.012, 0.64, 0xd9503f, 1.75, 0.82, 0.1);
  for (const [x, z, colour] of [
    [1.4, 0.2, 0xe0953a],
    [1.66, -0.02, 0x8cc152],
    [1.92, 0.2, 0xd8392f],
  ] as const) {
    put(gCyl(0.125, 0.07, 0.1, 12), 0xf2e6d0, ilhaMat(x, 0.87, z));
    put(gCyl(0.11, 0.11, 0.02, 12), colour, ilhaMat(x, 0.91, z));
  }
  for (const x of [2.1, 2.24]) put(gIco(0.1, 1), 0xd99a4a, ilhaMat(x, 0.88, 0, 0.8, 0.7, 1.5));
  beam(WOOD, 0.012, 1.4, 0.88, 0.2, 1.28, 1.12, 0.32);
  for (const x of [-0.45, 0, 0.45]) block(x, 0.74, 0.32);
  for (const x of [1.4, 2]) block(x, 0.15, 0.42);
}

/** Colours of the gems on the jeweller's cloth. */
const GEM_COLOURS = [0x9a5ae0, 0x2fb26a, 0x3f7fe8, 0xe0445a, 0xf2c230] as const;
const gemPosition = (k: number) =>
  [-0.08 + 0.13 * k, 0.985, 0.78 + 0.07 * (k % 2 ? 1 : -1)] as const;

/**
 * The jeweller's bench, with gems on a dark cloth, a lamp and a small anvil. Beside it is a glass case with finished
 * rings.
 */
function addJewelBench(site: Site): void {
  const placer = createPlacer(site, 4);
  const { box, put, beam, block } = placer;
  addTable(placer, 0, 0.76, 1.35, 0.56, 0.88);
  box(0.86, 0.02, 0.46, 0x46286a, 0.22, 0.925, 0.76);
  GEM_COLOURS.forEach((colour, k) => {
    const [x, y, z] = gemPosition(k);
    put(gCone(0.058, 0.06, 6), colour, ilhaMat(x, y - 0.02, z, 1, -1, 1));
    put(gCyl(0.036, 0.058, 0.03, 6), colour, ilhaMat(x, y + 0.025, z));
    put(gCyl(0.03, 0.03, 0.006, 6), 0xffffff, ilhaMat(x + 0.01, y + 0.043, z), undefined, true);
  });
  // the anvil and the lamp
  put(gCyl(0.09, 0.12, 0.1, 8), DARK_WOOD, ilhaMat(-0.36, 0.96, 0.72));
  box(0.2, 0.06, 0.1, IRON, -0.36, 1.03, 0.72);
  put(gTorus(0.045, 0.014, 12), 0xf2c94a, ilhaMat(-0.36, 1.07, 0.72, 1, 1, 1, Math.PI / 2));
  beam(IRON, 0.016, -0.6, 0.9, 0.94, -0.6, 1.42, 0.94);
  beam(IRON, 0.016, -0.6, 1.42, 0.94, -0.44, 1.5, 0.84);
  put(gCone(0.11, 0.12, 10), 0xc9a23a, ilhaMat(-0.42, 1.47, 0.83, 1, 1, 1, 0.3, 0, 0.4));
  put(gIco(0.05, 1), 0xfff0c0, ilhaMat(-0.41, 1.42, 0.82), undefined, true);
  // the glass case
  const x = -1.75;
  box(1.1, 0.72, 0.55, 0x7a4a2a, x, 0.36, 0.1);
  box(1.18, 0.06, 0.62, 0x9a6a3c, x, 0.75, 0.1);
  box(1.04, 0.05, 0.46, 0x46286a, x, 0.82, 0.12, 1, 1, 1, 0.35);
  for (const dx of [-0.56, 0.56]) box(0.03, 0.26, 0.56, 0xc9a23a, x + dx, 0.88, 0.1);
  box(1.14, 0.03, 0.03, 0xc9a23a, x, 1.01, -0.17);
  box(1.14, 0.03, 0.03, 0xc9a23a, x, 0.8, 0.38);
  for (let k = 0; k < 4; k++) {
    const gx = x - 0.36 + 0.24 * k;
    put(gTorus(0.065, 0.014, 12), 0xf2c94a, ilhaMat(gx, 0.88, 0.12, 1, 1, 1, Math.PI / 2 + 0.35));
    put(gIco(0.04, 0), GEM_COLOURS[(k + 2) % 5] as number, ilhaMat(gx, 0.88, 0.19));
  }
  // raw gems in a basket
  put(gCyl(0.24, 0.18, 0.24, 12), 0xc9a46a, ilhaMat(-2.62, 0.12, 0.3));
  for (let k = 0; k < 6; k++) {
    const at = [-2.62 + 0.12 * Math.cos(k), 0.27, 0.3 + 0.12 * Math.sin(k)] as const;
    put(
      k % 2 ? gIco(0.09, 0) : rockShape(),
      k % 2 ? (GEM_COLOURS[k % 5] as number) : 0x8a867e,
      ilhaMat(...at, k % 2 ? 1 : 0.1),
    );
  }
  for (const dx of [-0.38, 0.38]) block(dx, 0.72, 0.3);
  for (const dx of [-1.45, -2.05]) block(dx, 0.12, 0.42);
}

/** The boy's ball, his dog's bowl and kennel, and a box with material for kites. */
function addPlayground(site: Site): void {
  const placer = createPlacer(site, 2);
  const { box, put, beam, block } = placer;
  put(gIco(0.2, 2), 0xf4f0e6, ilhaMat(-0.75, 0.2, 0.7));
  for (let k = 0; k < 7; k++) {
    const angle = 2.4 * k;
    const up = k % 3 ? 0.08 * (k % 3) : -0.05;
    const out = Math.sqrt(0.2 ** 2 - up ** 2);
    put(
      gIco(0.07, 1),
      0xd2493f,
      ilhaMat(
        -0.75 + 0.78 * out * Math.cos(angle),
        0.2 + 0.78 * up,
        0.7 + 0.78 * out * Math.sin(angle),
      ),
    );
  }
  const x = 1.75;
  box(0.95, 0.62, 0.85, 0xc98a52, x, 0.36, -0.05);
  box(0.46, 0.46, 0.04, 0x3a2a22, x, 0.3, 0.375);
  put(gCyl(0.23, 0.23, 0.04, 14), 0x3a2a22, ilhaMat(x, 0.52, 0.375, 1, 1, 1, Math.PI / 2));
  for (const side of [-1, 1]) {
    for (let k = 0; k < 3; k++) {
      const at = ilhaMat(
        x + side * (0.12 + 0.19 * k),
        1.02 - 0.135 * k,
        -0.02,
        1,
        1,
        1,
        0,
        0,
        -0.62 * side,
      );
      put(gBox(0.26, 0.05, 1.06), k % 2 ? 0x4f9a5f : 0x438a54, at);
    }
  }
  box(0.5, 0.3, 0.8, 0xc98a52, x, 0.7, -0.05, 1, 1, 1, 0, 0, Math.PI / 4);
  put(gCyl(0.15, 0.2, 0.1, 12), 0x3f7fd9, ilhaMat(x - 0.62, 0.05, 0.62));
  put(gCyl(0.13, 0.13, 0.02, 12), 0x8a5a33, ilhaMat(x - 0.62, 0.1, 0.62));
  for (const [end, colour] of [
    [0.5, 0xe0445a],
    [0.62, 0x3f7fd9],
  ] as const) {
    beam(PALE_WOOD, 0.014, x + end, 0.02, 0.62, x + end + 0.12, 0.95, 0.42);
    put(
      gBox(0.34, 0.34, 0.012),
      colour,
      ilhaMat(x + end + 0.1, 0.5, 0.52, 1, 1, 1, -0.2, 0, Math.PI / 4 + 0.1),
    );
  }
  block(x, 0, 0.62);
}

/** Builds the workplaces of all villagers. */
export function addWorkplaces(site: Site): void {
  for (const place of [addStove, addFishStall, addPlayground, addFruitStall, addJewelBench])
    place(site);
}

const toValleyPosition = (house: number, [x, y, z]: readonly [number, number, number]) => {
  const door = doorPosition(house);
  return pointAbove(localToWorld(door, door.yaw, x, z), y);
};

/** Where smoke and steam rise at the cook's stove. */
export const STOVE_OUTLETS = [toValleyPosition(0, PIPE_TOP), toValleyPosition(0, POT_TOP)] as const;
/** Positions and colours of the jeweller's gems, which sparkle. */
export const SPARKLING_GEMS = GEM_COLOURS.map((colour, k) => ({
  ...toValleyPosition(4, gemPosition(k)),
  colour,
}));

import { type Group, type Material, Shape, ShapeGeometry } from 'three';
import { add, addGroup } from '../core/meshes';
import { mulberry32 } from '../core/random';
import { gBox, gCyl, gTorus, sharedGeometry } from '../core/shapes';
import { mats, PLANT_SETTINGS, palette } from './palette';
import { animalHouseExtra } from './pens';

const M = palette({
  earth: [0xa9844f, { roughness: 1 }],
  worn: [0x9b7745, { roughness: 1 }],
  mud: [0x6f4d31, { roughness: 0.55 }],
  wet: [0x553823, { roughness: 0.3 }],
  bed: [0xd3b162, { roughness: 1 }],
  hollow: [0xb08a45, { roughness: 1 }],
  meadow: [0x7bb044, { roughness: 1, ...PLANT_SETTINGS }],
  sand: [0xcdb27c, { roughness: 1 }],
});

/** Height in metres between two layers of ground, so that they don't flicker. */
const LAYER_HEIGHT = 0.008;

/** Returns a flat patch of about w × d metres with an uneven edge; the same seed gives the same edge. */
const patchShape = (w: number, d: number, seed: number) =>
  sharedGeometry(`chão${w},${d},${seed}`, () => {
    const next = mulberry32(seed);
    const rim = new Shape();
    for (let k = 0; k < 36; k++) {
      const turn = (k / 36) * Math.PI * 2;
      const cos = Math.cos(turn);
      const sin = Math.sin(turn);
      // between a round and a square, so that it fills the corners of a pen
      const radius = (1 - 0.07 * next()) / (cos ** 4 + sin ** 4) ** 0.25;
      rim[k ? 'lineTo' : 'moveTo']((w / 2) * radius * cos, (d / 2) * radius * sin);
    }
    return new ShapeGeometry(rim).rotateX(-Math.PI / 2);
  });

/** A pen's group, with the width and depth in metres inside its fence. */
interface Yard {
  group: Group;
  w: number;
  d: number;
}

/** Adds a layer of ground; layer 1 is the lowest. */
function addLayer(
  yard: Yard,
  layer: 1 | 2 | 3,
  mat: Material,
  w = yard.w,
  d = yard.d,
  x = 0,
  z = 0,
) {
  const sheet = add(yard.group, patchShape(w, d, layer), mat, x, layer * LAYER_HEIGHT, z, false);
  sheet.receiveShadow = true;
}

/** Scatters n stalks of straw over the yard. */
function scatterStraw({ group, w, d }: Yard, n: number) {
  const next = mulberry32(n);
  for (let k = 0; k < n; k++) {
    const x = (next() - 0.5) * (w - 0.6);
    const z = (next() - 0.5) * (d - 0.6);
    const stalk = add(group, gBox(0.3, 0.02, 0.035), mats().straw, x, 0.045, z, false);
    stalk.rotation.y = next() * Math.PI;
  }
}

/** Adds a round nest of straw at the back fence, x metres from the left. */
function addNest({ group, w, d }: Yard, x: number) {
  const at = [x - w / 2, 0.4 - d / 2] as const;
  const ring = add(group, gTorus(0.21, 0.1, 14), M().bed, at[0], 0.07, at[1]);
  ring.rotation.x = Math.PI / 2;
  add(group, gCyl(0.2, 0.2, 0.05, 12), M().hollow, at[0], 0.06, at[1], false);
}

/** Adds a bale of hay at the back fence, x metres from the left. */
function addBale({ group, w, d }: Yard, x: number, turn = 0, y = 0) {
  const { straw, band } = mats();
  const hay = addGroup(group, [x - w / 2, y, 0.3 - d / 2], [0, turn, 0]);
  add(hay, gBox(0.8, 0.42, 0.44), straw, 0, 0.21);
  for (const at of [-0.2, 0.2]) add(hay, gBox(0.04, 0.43, 0.45), band, at, 0.21, 0, false);
}

// The ground of each kind of pen, and what lies on it. Animals keep 0.6 m away from the fence, so tall things stand
// there.
const GROUND_BUILDERS: Record<string, (yard: Yard) => void> = {
  galinheiro: (yard) => {
    addLayer(yard, 1, M().earth);
    addLayer(yard, 2, M().worn, 0.5 * yard.w, 0.45 * yard.d, -0.3, 0.2);
    scatterStraw(yard, 16);
    for (const x of [0.45, 1.1, 1.75]) addNest(yard, x);
  },
  codornario: (yard) => {
    addLayer(yard, 1, M().sand);
    scatterStraw(yard, 9);
    addNest(yard, 0.45);
  },
  estabulo: (yard) => {
    addLayer(yard, 1, M().earth);
    addLayer(yard, 2, M().bed, 0.62 * yard.w, 0.5 * yard.d, -0.4, -0.4);
    scatterStraw(yard, 24);
    addBale(yard, 0.55);
    addBale(yard, 1.45, 0.08);
    addBale(yard, 1, -0.05, 0.42);
  },
  chiqueiro: (yard) => {
    addLayer(yard, 1, M().earth);
    addLayer(yard, 2, M().mud, 0.58 * yard.w, 0.55 * yard.d, -0.5, -0.1);
    addLayer(yard, 3, M().wet, 0.34 * yard.w, 0.3 * yard.d, -0.6, -0.2);
    scatterStraw(yard, 6);
  },
  aprisco: (yard) => {
    addLayer(yard, 1, M().meadow);
    addLayer(yard, 2, M().earth, 1.9, 1.1, yard.w / 2 - 1.2, yard.d / 2 - 0.9);
    scatterStraw(yard, 8);
    addBale(yard, 0.55, 0.06);
  },
  lago_patos: (yard) => {
    addLayer(yard, 1, M().meadow);
    addLayer(yard, 2, M().sand, 3.9, 3.7, -1.2, 0.35);
  },
  coelheira: (yard) => {
    addLayer(yard, 1, M().meadow);
    addLayer(yard, 2, M().bed, 1.9, 1.2, yard.w / 2 - 1, 0.55 - yard.d / 2 + 0.4);
    scatterStraw(yard, 8);
  },
  peruzeiro: (yard) => {
    addLayer(yard, 1, M().earth);
    addLayer(yard, 2, M().sand, 0.6 * yard.w, 0.5 * yard.d, -0.4, 0.3);
    scatterStraw(yard, 12);
  },
  cabril: (yard) => {
    addLayer(yard, 1, M().meadow);
    addLayer(yard, 2, M().worn, 0.66 * yard.w, 0.56 * yard.d, 0.3, -0.2);
    scatterStraw(yard, 10);
    addBale(yard, 0.55, -0.05);
  },
};

animalHouseExtra.after((_, type, group, w, d) => {
  if (Object.hasOwn(GROUND_BUILDERS, type))
    GROUND_BUILDERS[type]?.({ group, w: w - 0.3, d: d - 0.3 });
});

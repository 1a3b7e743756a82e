import { type Group, type Material, Shape, ShapeGeometry } from 'three';
import { add, addGroup } from '../core/meshes';
import { mulberry32 } from '../core/random';
import { gBox, gCyl, sharedGeometry, torusGeometry } from '../core/shapes';
import { mats, PLANT_MATERIAL_SETTINGS, sharedMaterials } from './palette';
import { animalHouseExtra } from './pens';

const groundMaterials = sharedMaterials({
  earth: [0xa9844f, { roughness: 1 }],
  trampled: [0x9b7745, { roughness: 1 }],
  mud: [0x6f4d31, { roughness: 0.55 }],
  puddle: [0x553823, { roughness: 0.3 }],
  bedding: [0xd3b162, { roughness: 1 }],
  nestHollow: [0xb08a45, { roughness: 1 }],
  meadow: [0x7bb044, { roughness: 1, ...PLANT_MATERIAL_SETTINGS }],
  sand: [0xcdb27c, { roughness: 1 }],
});

/** Distance in metres between two layers of ground. At the same height, they would flicker. */
const LAYER_HEIGHT = 0.008;

/** Returns a flat patch with an uneven edge, about as large as given; the same seed gives the same edge. */
const groundPatchGeometry = (width: number, depth: number, seed: number) =>
  sharedGeometry(`chão${width},${depth},${seed}`, () => {
    const random = mulberry32(seed);
    const outline = new Shape();
    for (let i = 0; i < 36; i++) {
      const angle = (i / 36) * Math.PI * 2;
      const cos = Math.cos(angle);
      const sin = Math.sin(angle);
      // the outline is between a circle and a square, so that the patch fills the corners of a pen
      const radius = (1 - 0.07 * random()) / (cos ** 4 + sin ** 4) ** 0.25;
      outline[i ? 'lineTo' : 'moveTo']((width / 2) * radius * cos, (depth / 2) * radius * sin);
    }
    return new ShapeGeometry(outline).rotateX(-Math.PI / 2);
  });

/** The ground inside a pen's fence: the pen's group, and the ground's width and depth in metres. */
interface Yard {
  group: Group;
  width: number;
  depth: number;
}

/** Adds a layer of ground; layer 1 is the lowest. */
function addLayer(
  yard: Yard,
  layer: 1 | 2 | 3,
  mat: Material,
  width = yard.width,
  depth = yard.depth,
  x = 0,
  z = 0,
) {
  const ground = add(
    yard.group,
    groundPatchGeometry(width, depth, layer),
    mat,
    x,
    layer * LAYER_HEIGHT,
    z,
    false,
  );
  ground.receiveShadow = true;
}

/** Scatters `count` stalks of straw over the yard. */
function scatterStraw({ group, width, depth }: Yard, count: number) {
  const random = mulberry32(count);
  for (let i = 0; i < count; i++) {
    const x = (random() - 0.5) * (width - 0.6);
    const z = (random() - 0.5) * (depth - 0.6);
    const stalk = add(group, gBox(0.3, 0.02, 0.035), mats().straw, x, 0.045, z, false);
    stalk.rotation.y = random() * Math.PI;
  }
}

/** Adds a round nest of straw at the back fence, x metres from the left. */
function addNest({ group, width, depth }: Yard, x: number) {
  const position = [x - width / 2, 0.4 - depth / 2] as const;
  const ring = add(
    group,
    torusGeometry(0.21, 0.1, 14),
    groundMaterials().bedding,
    position[0],
    0.07,
    position[1],
  );
  ring.rotation.x = Math.PI / 2;
  add(
    group,
    gCyl(0.2, 0.2, 0.05, 12),
    groundMaterials().nestHollow,
    position[0],
    0.06,
    position[1],
    false,
  );
}

/** Adds a bale of hay at the back fence, x metres from the left. */
function addBale({ group, width, depth }: Yard, x: number, angle = 0, y = 0) {
  const { straw, band } = mats();
  const hay = addGroup(group, [x - width / 2, y, 0.3 - depth / 2], [0, angle, 0]);
  add(hay, gBox(0.8, 0.42, 0.44), straw, 0, 0.21);
  for (const bandX of [-0.2, 0.2]) add(hay, gBox(0.04, 0.43, 0.45), band, bandX, 0.21, 0, false);
}

// The ground of each kind of pen, and what lies on it. Tall things stand at the fence, because animals keep 0.6 m away
// from it.
const GROUND_BUILDERS: Record<string, (yard: Yard) => void> = {
  galinheiro: (yard) => {
    addLayer(yard, 1, groundMaterials().earth);
    addLayer(yard, 2, groundMaterials().trampled, 0.5 * yard.width, 0.45 * yard.depth, -0.3, 0.2);
    scatterStraw(yard, 16);
    for (const x of [0.45, 1.1, 1.75]) addNest(yard, x);
  },
  codornario: (yard) => {
    addLayer(yard, 1, groundMaterials().sand);
    scatterStraw(yard, 9);
    addNest(yard, 0.45);
  },
  estabulo: (yard) => {
    addLayer(yard, 1, groundMaterials().earth);
    addLayer(yard, 2, groundMaterials().bedding, 0.62 * yard.width, 0.5 * yard.depth, -0.4, -0.4);
    scatterStraw(yard, 24);
    addBale(yard, 0.55);
    addBale(yard, 1.45, 0.08);
    addBale(yard, 1, -0.05, 0.42);
  },
  chiqueiro: (yard) => {
    addLayer(yard, 1, groundMaterials().earth);
    addLayer(yard, 2, groundMaterials().mud, 0.58 * yard.width, 0.55 * yard.depth, -0.5, -0.1);
    addLayer(yard, 3, groundMaterials().puddle, 0.34 * yard.width, 0.3 * yard.depth, -0.6, -0.2);
    scatterStraw(yard, 6);
  },
  aprisco: (yard) => {
    addLayer(yard, 1, groundMaterials().meadow);
    addLayer(
      yard,
      2,
      groundMaterials().earth,
      1.9,
      1.1,
      yard.width / 2 - 1.2,
      yard.depth / 2 - 0.9,
    );
    scatterStraw(yard, 8);
    addBale(yard, 0.55, 0.06);
  },
  lago_patos: (yard) => {
    addLayer(yard, 1, groundMaterials().meadow);
    addLayer(yard, 2, groundMaterials().sand, 3.9, 3.7, -1.2, 0.35);
  },
  coelheira: (yard) => {
    addLayer(yard, 1, groundMaterials().meadow);
    addLayer(
      yard,
      2,
      groundMaterials().bedding,
      1.9,
      1.2,
      yard.width / 2 - 1,
      0.55 - yard.depth / 2 + 0.4,
    );
    scatterStraw(yard, 8);
  },
  peruzeiro: (yard) => {
    addLayer(yard, 1, groundMaterials().earth);
    addLayer(yard, 2, groundMaterials().sand, 0.6 * yard.width, 0.5 * yard.depth, -0.4, 0.3);
    scatterStraw(yard, 12);
  },
  cabril: (yard) => {
    addLayer(yard, 1, groundMaterials().meadow);
    addLayer(yard, 2, groundMaterials().trampled, 0.66 * yard.width, 0.56 * yard.depth, 0.3, -0.2);
    scatterStraw(yard, 10);
    addBale(yard, 0.55, -0.05);
  },
};

animalHouseExtra.after((_result, type, group, width, depth) => {
  if (Object.hasOwn(GROUND_BUILDERS, type))
    GROUND_BUILDERS[type]?.({ group, width: width - 0.3, depth: depth - 0.3 });
});

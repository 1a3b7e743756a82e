import { Group, SphereGeometry } from 'three';
import { add, addGroup } from '../core/meshes';
import { gCone, gCyl, gIco, latheGeometry, moveVertices, sharedGeometry } from '../core/shapes';
import { CROPS, type CropKey } from '../world/crop-kinds';
import { leafRing } from './crop-leaves';
import { blRig } from './merge';
import { cropMats, mats } from './palette';
import { MOTION_CODES } from './sway';

declare module '../world/crop-kinds' {
  interface CropDef {
    /** adds the plant's parts at growth stage 1, 2 or 3; a crop without this function stays a sprout */
    addPlantParts?: (plant: Group, stage: number) => void;
  }
}

// Growth stages: 0 sprout, which is the same for every crop; 1 young; 2 grown; 3 ripe. The camera looks down from high
// above onto dark soil, so leaves are broad and don't cover the fruit.

/** Returns the value for a growth stage from 1 to 3. */
const valueAtStage = (stage: number, young: number, grown: number, ripe: number) =>
  stage === 1 ? young : stage === 2 ? grown : ripe;

function addSproutParts(plant: Group) {
  const { leaf, stalk: lightLeaf } = mats();
  add(plant, gCone(0.06, 0.26, 4), leaf, 0, 0.13, 0, false);
  // leaves that are large and light enough to be seen on a phone
  leafRing(plant, 4, 0.34, 0.11, 0.85, lightLeaf, { y: 0.12, firstLeafAngle: 0.6 });
}

function addCarrotParts(plant: Group, stage: number) {
  const { leaf, darkLeaf, stalk: lightLeaf, carrot } = mats();
  if (stage === 1) return leafRing(plant, 5, 0.36, 0.045, 0.55, leaf);
  if (stage === 2) {
    leafRing(plant, 7, 0.52, 0.05, 0.7, leaf);
    return leafRing(plant, 4, 0.46, 0.045, 0.3, lightLeaf, { firstLeafAngle: 0.4 });
  }
  // the carrot points down, slightly tilted, with its upper half above the soil
  const carrotGroup = addGroup(plant, [0, 0, 0], [0.12, 0, 0.16]);
  add(carrotGroup, gCone(0.19, 0.56, 9), carrot, 0, 0.02).rotation.x = Math.PI;
  add(carrotGroup, gCyl(0.11, 0.19, 0.06, 9), carrot, 0, 0.33);
  leafRing(carrotGroup, 6, 0.5, 0.05, 0.62, darkLeaf, { y: 0.34 });
  leafRing(carrotGroup, 4, 0.46, 0.045, 0.25, leaf, { y: 0.34, firstLeafAngle: 0.5 });
}

function addCornParts(plant: Group, stage: number) {
  const { stalk, leaf, darkLeaf, corn } = mats();
  const height = valueAtStage(stage, 0.6, 1.1, 1.5);
  add(plant, gCyl(0.035, 0.05, height, 6), stalk, 0, height / 2);
  const leafLength = valueAtStage(stage, 0.42, 0.62, 0.7);
  // pairs of opposite leaves, each pair turned a little from the one below
  for (let i = 0; i < valueAtStage(stage, 2, 3, 4); i++) {
    const y = height * (0.12 + 0.24 * i);
    leafRing(plant, 2, leafLength - 0.05 * i, 0.06, 0.9, i % 2 ? darkLeaf : leaf, {
      y,
      firstLeafAngle: 0.9 * i,
    });
  }
  if (stage < 3) return leafRing(plant, 3, 0.22, 0.04, 0.4, stalk, { y: height - 0.04 });
  for (const [turn, y] of [
    [0.5, 0.72],
    [0.5 + Math.PI, 0.9],
  ] as const) {
    const ear = addGroup(plant, [0, y, 0]);
    ear.rotation.set(0.7, turn, 0, 'YXZ');
    add(ear, gCyl(0.085, 0.11, 0.32, 8), corn, 0, 0.28);
    add(ear, gCone(0.085, 0.13, 8), corn, 0, 0.505);
    leafRing(ear, 3, 0.3, 0.055, 0.45, stalk, {
      y: 0.06,
      firstLeafAngle: 0.5 + Math.PI,
      distance: 0.06,
    });
  }
  leafRing(plant, 6, 0.34, 0.035, 0.6, corn, { y: height - 0.03 });
}

/** Returns a pumpkin: a flattened ball with eight grooves. */
const pumpkinGeometry = () =>
  sharedGeometry('pumpkin', () =>
    moveVertices(new SphereGeometry(0.42, 32, 10), (point) => {
      const factor = 1 - 0.11 * Math.cos(4 * Math.atan2(point.x, point.z)) ** 6;
      point.set(point.x * factor, point.y * 0.72, point.z * factor);
    }),
  );

function addPumpkinParts(plant: Group, stage: number) {
  const { pumpkin, brown: stem, leaf, darkLeaf, orange } = mats();
  if (stage === 1) return leafRing(plant, 4, 0.3, 0.12, 1, leaf);
  if (stage === 2) {
    leafRing(plant, 5, 0.5, 0.17, 1.05, leaf);
    leafRing(plant, 3, 0.34, 0.13, 0.7, darkLeaf, { y: 0.05, firstLeafAngle: 0.6 });
    return leafRing(plant, 5, 0.17, 0.05, 0.75, orange, { y: 0.26 });
  }
  add(plant, pumpkinGeometry(), pumpkin, 0, 0.3);
  add(plant, gCyl(0.035, 0.06, 0.18, 5), stem, 0, 0.64).rotation.z = 0.25;
  leafRing(plant, 4, 0.38, 0.15, 0.95, leaf, { distance: 0.3, firstLeafAngle: 0.4 });
}

/** Returns a strawberry with its leafy end at the bottom and its tip at the top. */
const strawberryGeometry = () =>
  sharedGeometry('strawberry', () => {
    const outline = [
      [0, -0.1],
      [0.08, -0.09],
      [0.115, -0.03],
      [0.09, 0.06],
      [0.045, 0.13],
      [0, 0.15],
    ] as const;
    return latheGeometry(outline, 9);
  });

function addStrawberryParts(plant: Group, stage: number) {
  const { leaf, darkLeaf, stalk } = mats();
  const { whitePetal, yellowPetal, strawberry } = cropMats();
  if (stage === 1) return leafRing(plant, 4, 0.26, 0.085, 0.95, darkLeaf);
  leafRing(plant, 6, 0.36, 0.1, 1, darkLeaf);
  leafRing(plant, 4, 0.26, 0.085, 0.6, leaf, { y: 0.05, firstLeafAngle: 0.4 });
  if (stage === 2) {
    for (const angle of [0, 2.1, 4.2]) {
      const x = Math.sin(angle) * 0.2;
      const z = Math.cos(angle) * 0.2;
      add(plant, gIco(0.085, 1), whitePetal, x, 0.26, z, false).scale.y = 0.5;
      add(plant, gIco(0.04), yellowPetal, x, 0.3, z, false);
    }
    return;
  }
  for (const angle of [0.3, 1.9, 3.4, 5]) {
    // the strawberries hang over the leaves, with their tips outward and down
    const fruit = addGroup(plant, [Math.sin(angle) * 0.22, 0.27, Math.cos(angle) * 0.22]);
    fruit.rotation.set(1.9, angle, 0, 'YXZ');
    add(fruit, strawberryGeometry(), strawberry);
    leafRing(fruit, 5, 0.13, 0.035, 1, stalk, { y: -0.1 });
  }
}

function addTomatoParts(plant: Group, stage: number) {
  const { stalk, leaf, darkLeaf } = mats();
  const { stick, tomato, greenTomato } = cropMats();
  const height = valueAtStage(stage, 0.45, 0.85, 1);
  add(plant, gCyl(0.025, 0.03, height + 0.2, 5), stick, 0.1, (height + 0.2) / 2);
  add(plant, gCyl(0.035, 0.045, height, 6), stalk, 0, height / 2);
  leafRing(plant, 4, 0.2 + height * 0.2, 0.085, 1, leaf, { y: height * 0.15 });
  if (stage === 1)
    return leafRing(plant, 3, 0.24, 0.07, 0.7, leaf, { y: height * 0.75, firstLeafAngle: 0.5 });
  leafRing(plant, 4, height * 0.4, 0.09, 0.95, darkLeaf, { y: height * 0.5, firstLeafAngle: 0.7 });
  leafRing(plant, 4, height * 0.3, 0.08, 0.7, leaf, { y: height * 0.85 });
  const fruit = gIco(valueAtStage(stage, 0, 0.08, 0.125), 1);
  const skin = stage === 3 ? tomato : greenTomato;
  for (const [x, y, z] of [
    [0.15, 0.58, 0.08],
    [-0.16, 0.72, 0.1],
    [0.06, 0.88, -0.17],
    [0.02, 0.42, 0.2],
    [-0.12, 0.5, -0.16],
  ] as const) {
    add(plant, fruit, skin, x, height * y, z);
  }
}

function addSunflowerParts(plant: Group, stage: number) {
  const { stalk, leaf, darkLeaf } = mats();
  const { disc: sunflowerDisc, sun: sunflowerPetal, yellowPetal } = cropMats();
  const height = valueAtStage(stage, 0.5, 1.1, 1.55);
  add(plant, gCyl(0.04, 0.06, height, 6), stalk, 0, height / 2);
  // pairs of broad leaves, each pair at right angles to the one below
  for (let i = 0; i < stage; i++) {
    const y = height * (0.2 + 0.22 * i);
    leafRing(plant, 2, 0.3 + 0.04 * stage, 0.12, 0.95, i % 2 ? darkLeaf : leaf, {
      y,
      firstLeafAngle: 1.5 * i,
    });
  }
  if (stage === 1) return leafRing(plant, 4, 0.2, 0.06, 0.5, leaf, { y: height - 0.04 });
  if (stage === 2) {
    add(plant, gIco(0.12, 1), leaf, 0, height + 0.05);
    leafRing(plant, 6, 0.2, 0.045, 0.3, yellowPetal, { y: height + 0.06, distance: 0.05 });
    return;
  }

  // the flower is tilted up, so that the camera sees its face from every side
  const flower = addGroup(plant, [0, height, 0.06], [0.5, 0, 0]);
  add(flower, gCyl(0.19, 0.15, 0.08, 14), sunflowerDisc);
  add(flower, gCyl(0.1, 0.1, 0.03, 10), mats().brown, 0, 0.035, 0, false);
  leafRing(flower, 13, 0.26, 0.055, 1.15, sunflowerPetal, { distance: 0.14 });
  leafRing(flower, 7, 0.2, 0.06, 1.35, darkLeaf, { y: -0.04, distance: 0.1, firstLeafAngle: 0.2 });
}

function addCassavaParts(plant: Group, stage: number) {
  const { leaf, darkLeaf } = mats();
  const { stick, root, rootInside } = cropMats();
  const height = valueAtStage(stage, 0.5, 0.9, 1.15);
  // the canes spread from one spot, so that their leaves don't overlap
  for (const [i, [x, z, lean]] of (
    [
      [0, 0, 0],
      [0.07, 0.05, -0.2],
      [-0.06, 0.05, 0.2],
    ] as const
  ).entries()) {
    const cane = addGroup(plant, [x, 0, z], [i ? 0.1 : -0.15, 0, lean]);
    const caneHeight = height * (1 - 0.12 * i);
    add(cane, gCyl(0.022, 0.03, caneHeight, 5), stick, 0, caneHeight / 2);
    leafRing(cane, 7, 0.2 + 0.1 * height, 0.04, 1.05, i ? leaf : darkLeaf, {
      y: caneHeight - 0.02,
      firstLeafAngle: i,
    });
  }
  if (stage < 3) return;
  for (const angle of [0.4, 2.5, 4.4]) {
    // the thick end of each root points to the stem; it is cut off there, so that its white inside shows
    const tuber = addGroup(plant, [Math.sin(angle) * 0.26, 0.1, Math.cos(angle) * 0.26]);
    tuber.rotation.set(Math.PI / 2 - 0.15, angle + 0.5, 0, 'YXZ');
    add(tuber, gCyl(0.05, 0.085, 0.36, 7), root);
    add(tuber, gCone(0.05, 0.09, 7), root, 0, 0.225);
    add(tuber, gCyl(0.07, 0.07, 0.02, 7), rootInside, 0, -0.18, 0, false);
  }
}

/** Balls that form a coffee bush's leaves: relative radius and middle (x, y, z), both scaled by the bush's size. */
const COFFEE_FOLIAGE = [
  [1, 0, 1.5, 0],
  [0.75, 0.42, 1.1, 0.18],
  [0.75, -0.39, 1.15, -0.15],
  [0.7, 0.06, 1.9, -0.09],
] as const;

function addCoffeeParts(plant: Group, stage: number) {
  const { bush, cherry, greenCherry } = cropMats();
  const bushSize = valueAtStage(stage, 0.22, 0.34, 0.42);
  add(plant, gCyl(0.03, 0.04, 1.4 * bushSize, 5), mats().brown, 0, 0.7 * bushSize);
  for (const [size, x, y, z] of COFFEE_FOLIAGE) {
    add(
      plant,
      gIco(0.55 * bushSize * size, 1),
      bush,
      x * bushSize,
      y * bushSize,
      z * bushSize,
    ).scale.y = 0.85;
  }
  if (stage === 1) return;
  const [fruit, skin] = stage === 3 ? [gIco(0.062, 1), cherry] : [gIco(0.045, 1), greenCherry];
  for (const [foliageIndex, direction, elevation] of COFFEE_CHERRIES) {
    const [size, x, y, z] = COFFEE_FOLIAGE[foliageIndex];
    const radius = 0.55 * size;
    const outward = radius * Math.cos(elevation);
    const dx = outward * Math.sin(direction);
    const dy = 0.85 * radius * Math.sin(elevation);
    const dz = outward * Math.cos(direction);
    add(plant, fruit, skin, bushSize * (x + dx), bushSize * (y + dy), bushSize * (z + dz), false);
  }
}

/** Coffee cherries: index of their ball in `COFFEE_FOLIAGE`, then direction and elevation on that ball, in radians. */
const COFFEE_CHERRIES = [
  [0, 0.2, 0.3],
  [0, -0.9, 0.1],
  [0, 3.3, 0.3],
  [1, 0.6, 0.6],
  [1, 1.6, 0.2],
  [1, 2.6, 0.5],
  [2, -0.7, 0.5],
  [2, -1.7, 0.3],
  [2, -2.7, 0.6],
  [3, 0.4, 0.5],
  [3, 2.2, 0.4],
  [3, 4.4, 0.6],
] as const;

CROPS.cenoura.addPlantParts = addCarrotParts;
CROPS.milho.addPlantParts = addCornParts;
CROPS.abobora.addPlantParts = addPumpkinParts;
CROPS.morango.addPlantParts = addStrawberryParts;
CROPS.tomate.addPlantParts = addTomatoParts;
CROPS.girassol.addPlantParts = addSunflowerParts;
CROPS.mandioca.addPlantParts = addCassavaParts;
CROPS.cafe.addPlantParts = addCoffeeParts;

/**
 * Returns a crop's model at a growth stage from 0 to 3, with its origin on the ground in the middle of its bed. Unless
 * `isStill` is set, it sways in the wind, and hops when it is ripe.
 */
export function cropMesh(type: CropKey, stage: number, isStill = false): Group {
  return blRig(`${stage === 0 ? 'sprout' : `${type} ${stage}`}${isStill ? ' still' : ''}`, () => {
    const plant = new Group();
    if (!isStill) plant.userData.motion = stage === 3 ? MOTION_CODES.hops : MOTION_CODES.sways;
    const { addPlantParts = addSproutParts } = CROPS[type];
    if (stage === 0) addSproutParts(plant);
    else addPlantParts(plant, stage);
    return plant;
  });
}

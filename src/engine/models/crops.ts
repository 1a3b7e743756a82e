import { Group, type Material } from 'three';
import { hook } from '../core/hook';
import { add } from '../core/meshes';
import { gCone, gCyl, gIco } from '../core/shapes';
import type { CropKey } from '../world/crop-kinds';
import { cropMats, mats } from './palette';

// Stages: 1 young, 2 grown, 3 ripe; at 0 every crop is the same sprout.

/** The value for this stage. */
const by = (stage: number, young: number, grown: number, ripe: number) =>
  stage === 1 ? young : stage === 2 ? grown : ripe;

/** n pointed leaves in a ring, h tall and r thick, each tipped outward by `tilt`. */
export function leafRing(
  group: Group,
  n: number,
  h: number,
  r: number,
  tilt: number,
  mat: Material,
): void {
  for (let k = 0; k < n; k++) {
    const a = (k / n) * Math.PI * 2;
    const [x, z] = [Math.sin(a), Math.cos(a)];
    const leaf = add(group, gCone(r, h, 4), mat, x * 0.06, h / 2, z * 0.06, false);
    leaf.rotation.set(z * tilt, 0, -x * tilt);
  }
}

/** The leaves that carrot and pumpkin share until they ripen. */
function youngLeaves(plant: Group, stage: number) {
  if (stage === 1) leafRing(plant, 3, 0.3, 0.06, 0.4, mats().leaf);
  else leafRing(plant, 5, 0.5, 0.08, 0.5, mats().leaf);
}

function growCarrot(plant: Group, stage: number) {
  if (stage < 3) return youngLeaves(plant, stage);
  leafRing(plant, 5, 0.55, 0.08, 0.45, mats().leafD);
  // point down: only its shoulder shows above the soil
  add(plant, gCone(0.15, 0.34, 6), mats().carrot, 0, 0.04).rotation.x = Math.PI;
}

function growCorn(plant: Group, stage: number) {
  const { stalk, leaf, corn } = mats();
  const h = by(stage, 0.6, 1.1, 1.5);
  add(plant, gCyl(0.04, 0.06, h, 6), stalk, 0, h / 2);
  leafRing(plant, 3, h * 0.55, 0.07, 0.6, leaf);
  if (stage < 3) return;
  for (const side of [1, -1]) {
    add(plant, gCyl(0.08, 0.07, 0.32, 6), corn, side * 0.1, 0.95).rotation.z = side * 0.4;
  }
  add(plant, gCone(0.08, 0.2, 5), corn, 0, h + 0.08, 0, false);
}

function growPumpkin(plant: Group, stage: number) {
  if (stage < 3) return youngLeaves(plant, stage);
  const { pumpkin, stem, leaf } = mats();
  add(plant, gIco(0.42, 1), pumpkin, 0, 0.3).scale.y = 0.72;
  add(plant, gCyl(0.04, 0.05, 0.16, 5), stem, 0, 0.64);
  leafRing(plant, 3, 0.3, 0.1, 1.1, leaf);
}

function growStrawberry(plant: Group, stage: number) {
  const { leaf, leafD } = mats();
  const { petal, seedY, berry } = cropMats();
  if (stage === 1) leafRing(plant, 3, 0.22, 0.1, 1.1, leafD);
  else leafRing(plant, 6, 0.32, 0.1, 1.1, leafD);
  if (stage === 2) {
    for (const a of [0, 2.1, 4.2]) {
      const [x, z] = [Math.sin(a) * 0.2, Math.cos(a) * 0.2];
      add(plant, gIco(0.06, 1), petal, x, 0.2, z, false);
      add(plant, gIco(0.03), seedY, x, 0.25, z, false);
    }
  }
  if (stage === 3) {
    for (const a of [0.3, 1.9, 3.4, 5]) {
      const [x, z] = [Math.sin(a) * 0.24, Math.cos(a) * 0.24];
      add(plant, gCone(0.09, 0.17, 8), berry, x, 0.1, z).rotation.x = Math.PI;
      add(plant, gCone(0.06, 0.05, 5), leaf, x, 0.19, z, false);
    }
  }
}

function growTomato(plant: Group, stage: number) {
  const { stalk, leaf, leafD } = mats();
  const { stick, tomato, tomatoG } = cropMats();
  const h = by(stage, 0.45, 0.85, 1);
  add(plant, gCyl(0.025, 0.03, h + 0.2, 5), stick, 0.1, (h + 0.2) / 2);
  add(plant, gCyl(0.035, 0.045, h, 6), stalk, 0, h / 2);
  leafRing(plant, 4, h * 0.5, 0.09, 0.9, leaf);
  if (stage === 1) return;
  const upper = new Group();
  upper.position.y = h * 0.5;
  leafRing(upper, 3, h * 0.4, 0.08, 0.8, leafD);
  plant.add(upper);
  const fruit = gIco(by(stage, 0, 0.07, 0.1), 1);
  const skin = stage === 3 ? tomato : tomatoG;
  add(plant, fruit, skin, 0.13, h * 0.55, 0.05);
  add(plant, fruit, skin, -0.12, h * 0.7, 0.08);
  add(plant, fruit, skin, 0.04, h * 0.85, -0.12);
}

function growSunflower(plant: Group, stage: number) {
  const { stalk, leaf } = mats();
  const { disc, sun } = cropMats();
  const h = by(stage, 0.5, 1.1, 1.55);
  add(plant, gCyl(0.04, 0.06, h, 6), stalk, 0, h / 2);
  for (const [a, y] of [
    [0, 0.35],
    [2.4, 0.6],
  ] as const) {
    const [x, z] = [Math.sin(a) * 0.14, Math.cos(a) * 0.14];
    add(plant, gIco(0.13), leaf, x, h * y, z, false).scale.set(1.2, 0.35, 0.8);
  }
  if (stage === 2) add(plant, gIco(0.1, 1), leaf, 0, h + 0.05);
  if (stage < 3) return;

  const flower = new Group();
  flower.position.set(0, h, 0.08);
  flower.rotation.x = -0.45;
  plant.add(flower);
  add(flower, gCyl(0.16, 0.16, 0.07, 14), disc).rotation.x = Math.PI / 2;
  for (let k = 0; k < 10; k++) {
    const a = (k / 10) * Math.PI * 2;
    const petal = add(flower, gIco(0.08), sun, Math.cos(a) * 0.24, Math.sin(a) * 0.24, 0, false);
    petal.scale.set(1.5, 0.7, 0.4);
    petal.rotation.z = a;
  }
}

function growCassava(plant: Group, stage: number) {
  const { stick, root } = cropMats();
  const h = by(stage, 0.5, 0.9, 1.15);
  // from one planting the canes spread, so that each carries its own star of leaves
  for (const [x, z, lean] of [
    [0, 0, 0],
    [0.07, 0.05, -0.15],
    [-0.06, 0.05, 0.15],
  ] as const) {
    const cane = new Group();
    cane.position.set(x, h / 2, z);
    cane.rotation.z = lean;
    plant.add(cane);
    add(cane, gCyl(0.022, 0.03, h, 5), stick);
    for (let k = 0; k < 5; k++) {
      const a = (k / 5) * Math.PI * 2;
      const [dx, dz] = [Math.sin(a), Math.cos(a)];
      const leaf = add(cane, gCone(0.04, 0.26, 4), mats().leaf, dx * 0.1, h / 2, dz * 0.1, false);
      leaf.rotation.set(dz * 1.2, 0, -dx * 1.2);
    }
  }
  if (stage < 3) return;
  for (const a of [0.4, 2.5, 4.4]) {
    const tuber = add(
      plant,
      gCyl(0.05, 0.07, 0.32, 6),
      root,
      Math.sin(a) * 0.17,
      0.07,
      Math.cos(a) * 0.17,
    );
    tuber.rotation.set(0, a, Math.PI / 2, 'YXZ');
  }
}

function growCoffee(plant: Group, stage: number) {
  const { bush, cherry, cherryG } = cropMats();
  const s = by(stage, 0.22, 0.34, 0.42);
  add(plant, gCyl(0.03, 0.04, 1.4 * s, 5), mats().stem, 0, 0.7 * s);
  for (const [size, x, y, z] of [
    [1, 0, 1.5, 0],
    [0.75, 0.42, 1.1, 0.18],
    [0.75, -0.39, 1.15, -0.15],
    [0.7, 0.06, 1.9, -0.09],
  ] as const) {
    add(plant, gIco(0.55 * s * size, 1), bush, x * s, y * s, z * s).scale.y = 0.85;
  }
  if (stage === 1) return;
  for (const [x, y, z] of [
    [0.625, 0.93, 0.5],
    [-0.396, 1, 0.264],
    [0.176, 1.2, 0.44],
    [-0.195, 0.87, -0.35],
    [0.41, 1.25, -0.27],
  ] as const) {
    add(plant, gIco(0.045), stage === 3 ? cherry : cherryG, x * s, y * s, z * s, false);
  }
}

const GROW: Record<CropKey, (plant: Group, stage: number) => void> = {
  cenoura: growCarrot,
  milho: growCorn,
  abobora: growPumpkin,
  morango: growStrawberry,
  tomate: growTomato,
  girassol: growSunflower,
  mandioca: growCassava,
  cafe: growCoffee,
};

/**
 * A growing crop, its origin on the ground in the middle of its bed. It depends on nothing but
 * kind and stage, so that one shape of each can stand in for all plants that look alike.
 */
export const cropMesh = hook((type: CropKey, stage: number): Group => {
  const plant = new Group();
  if (stage === 0) add(plant, gCone(0.05, 0.18, 4), mats().leaf, 0, 0.09, 0, false);
  else GROW[type](plant, stage);
  return plant;
});

/** Builders of the small models that stand for an animal's product; each kind adds its own row. */
export const PROD_MODELS: Record<string, () => Group> = {};

/** The product that floats over an animal that has it ready. */
export const buildIcon = hook((kind: string): Group => {
  const own = Object.hasOwn(PROD_MODELS, kind) ? PROD_MODELS[kind] : undefined;
  if (own) return own();
  const { egg, milk, cap } = mats();
  const icon = new Group();
  if (kind === 'ovo') {
    add(icon, gIco(0.16, 1), egg, 0, 0, 0, false).scale.y = 1.3;
  } else {
    add(icon, gCyl(0.13, 0.15, 0.34, 8), milk, 0, 0, 0, false);
    add(icon, gCyl(0.07, 0.07, 0.1, 8), cap, 0, 0.22, 0, false);
  }
  return icon;
});

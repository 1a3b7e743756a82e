/*
 * Adds four builders to `PROD_MODELS` as a side effect of loading, so these entries exist only
 * once this module has run. Each builder puts its meshes into a new group around the origin and
 * takes its materials from `productMaterials`, which is called when a model is built, not at load.
 * `buildFloatingProduct` wraps `buildIcon` in `blRig` under a key of its own.
 */
import { Group } from 'three';
import { add } from '../core/meshes';
import { ball, gIco } from '../core/shapes';
import { blRig } from './merge';
import { sharedMaterials, smooth } from './palette';
import { buildIcon, PROD_MODELS } from './products';

const productMaterials = sharedMaterials(
  {
    quail: [0xe9dcc0],
    duck: [0xd6eadb],
    speckle: [0x5a4030],
    truffle: [0x5a3a22, { roughness: 0.95, flatShading: true }],
    crumb: [0x6b4a2e, { roughness: 0.95, flatShading: true }],
    wool: [0xf6f2e8, { roughness: 0.95 }],
  },
  smooth,
);

/** Speckles on the quail's egg: angle around the shell in radians, height in metres. */
const SPECKLES = [
  [0.2, 0.03],
  [1.5, -0.04],
  [2.7, 0.06],
  [3.9, -0.02],
  [5.2, 0.04],
] as const;

PROD_MODELS.ovo_codorna = () => {
  const egg = new Group();
  add(egg, ball(0.11, 14, 10), productMaterials().quail, 0, 0, 0, false).scale.y = 1.3;
  for (const [angle, y] of SPECKLES) {
    // The stretch applies to the shell's mesh, not to the group, so y is divided by 1.3 before
    // taking the sphere's radius at that height. For y = 0.06 that gives 0.0998. Heights beyond
    // ±0.143, the egg's tips, would give NaN.
    const radius = Math.sqrt(0.11 ** 2 - (y / 1.3) ** 2);
    add(
      egg,
      ball(0.022, 6, 5),
      productMaterials().speckle,
      Math.sin(angle) * radius,
      y,
      Math.cos(angle) * radius,
      false,
    );
  }
  return egg;
};

PROD_MODELS.ovo_pato = () => {
  const egg = new Group();
  add(egg, ball(0.17, 16, 12), productMaterials().duck, 0, 0, 0, false).scale.y = 1.3;
  return egg;
};

PROD_MODELS.trufa = () => {
  const truffle = new Group();
  add(truffle, gIco(0.15, 1), productMaterials().truffle, 0, 0, 0, false).scale.y = 0.85;
  add(truffle, gIco(0.08, 1), productMaterials().crumb, 0.13, -0.04, 0.05, false);
  return truffle;
};

PROD_MODELS.la = () => {
  const tuft = new Group();
  for (const [x, y, z, radius] of [
    [0, 0.03, 0, 0.13],
    [0.13, -0.03, 0.02, 0.09],
    [-0.12, -0.03, 0.04, 0.09],
    [0.01, -0.04, 0.12, 0.09],
  ] as const) {
    add(tuft, ball(radius, 12, 9), productMaterials().wool, x, y, z, false);
  }
  return tuft;
};

/** Returns a new copy of a product's model, to float over an animal. */
export const buildFloatingProduct = (product: string) =>
  blRig(`produto ${product}`, () => buildIcon(product));

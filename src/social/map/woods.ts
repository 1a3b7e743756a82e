import { type BufferGeometry, Group, Matrix4, Quaternion, Vector3 } from 'three';
import { add, stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco } from '../../engine/core/shapes';
import { crownShape, rockShape, tierShape, trunkShape } from '../../engine/world/wild-shapes';
import { addCopy, type Copies } from './copies';
import { addShade, depthInside, type GroundField, TRAIL, WATER } from './field';
import type { MapPlan } from './plan';
import { mergeShape } from './shape';

type RandomGenerator = () => number;

/** Plants and rocks, each merged into one shape from the same parts as on the farm. */
export const plants = once(() => {
  const own = (color: number) => stdMat(color, { vertexColors: true });
  const bark = own(0x6b4a2f);

  const tree = (color: number, lean: number) => {
    const g = new Group();
    add(g, trunkShape(), bark, 0, -0.1).scale.set(1.3, 2.4, 1.3);
    const crown = add(g, crownShape(), own(color), 0, 3.3);
    crown.scale.set(1.85, 1.6, 1.85);
    const side = add(
      g,
      crownShape(),
      own(color),
      0.95 * Math.cos(lean),
      2.8,
      0.95 * Math.sin(lean),
    );
    side.scale.set(1.3, 1.15, 1.3);
    side.rotation.y = 1;
    const far = new Group();
    add(far, gCyl(0.3, 0.45, 2.2, 5), bark, 0, 1.1);
    add(far, crownShape(), own(color), 0.15 * Math.cos(lean), 3.2).scale.set(2.05, 1.7, 2.05);
    return mergeShape(g, far);
  };
  const pine = (color: number) => {
    const g = new Group();
    add(g, trunkShape(), bark, 0, -0.1).scale.set(1.2, 1.6, 1.2);
    for (let k = 0; k < 3; k++) {
      const tier = add(g, tierShape(), own(color), 0, 1.15 + 1.05 * k);
      tier.scale.set(1.75 - 0.45 * k, 2 - 0.24 * k, 1.75 - 0.45 * k);
      tier.rotation.y = 0.4 * k;
    }
    const far = new Group();
    for (let k = 0; k < 3; k++) {
      add(far, gCone(1.75 - 0.42 * k, 2, 7), stdMat(color), 0, 1.9 + 1.05 * k).rotation.y = k;
    }
    return mergeShape(g, far);
  };
  const bush = () => {
    const g = new Group();
    const leaf = own(0x5b9638);
    add(g, crownShape(), leaf, 0, 0.4).scale.set(0.9, 0.75, 0.9);
    add(g, crownShape(), leaf, 0.7, 0.28, 0.25).scale.setScalar(0.55);
    return mergeShape(g);
  };
  const rock = () => {
    const g = new Group();
    add(g, rockShape(), own(0xa39d92), 0, 0.3).scale.set(1, 0.7, 0.85);
    add(g, rockShape(), own(0x8f897e), 0.95, 0.15, 0.4).scale.setScalar(0.45);
    return mergeShape(g);
  };
  const flowers = () => {
    const g = new Group();
    add(g, gCyl(0.75, 0.85, 0.1, 7), stdMat(0x5f9638), 0, 0.05, 0, false);
    [0xf6d14a, 0xf28ab0, 0xffffff, 0xb98ae0, 0xf6d14a, 0xffffff, 0xf28ab0].forEach((petal, i) => {
      const a = i * 2.4;
      const r = 0.26 * Math.sqrt(i);
      add(g, gIco(0.17, 0), stdMat(petal), r * Math.cos(a), 0.2, r * Math.sin(a), false);
    });
    return mergeShape(g);
  };
  return {
    trees: [tree(0x5f9038, 0.4), tree(0x528732, 2.6), tree(0x7c9d40, 1.5)],
    pines: [pine(0x2f6b3a), pine(0x3c7a44)],
    bush: bush(),
    rock: rock(),
    flowers: flowers(),
  };
});

const UP = new Vector3(0, 1, 0);

/** Matrix for something on the ground, scaled by `size` and turned by `a`. */
export const groundMatrix = (x: number, z: number, size = 1, a = 0) =>
  new Matrix4().compose(
    new Vector3(x, 0, z),
    new Quaternion().setFromAxisAngle(UP, a),
    new Vector3().setScalar(size),
  );

/** Tints for variety among plants of the same kind. */
const TINTS = [0xffffff, 0xe8f0dc, 0xf4ecd0, 0xdce8d8];

function addPlant(
  copies: Copies,
  shape: BufferGeometry,
  { x, z }: Pos,
  size: number,
  r: RandomGenerator,
) {
  addCopy(copies, shape, groundMatrix(x, z, size, 6 * r()), pick(TINTS, r));
}

function addTreeOrRock(
  copies: Copies,
  field: GroundField,
  at: Pos,
  size: number,
  r: RandomGenerator,
) {
  const { trees, pines, rock } = plants();
  const kind = r();
  if (kind >= 0.93) {
    addPlant(copies, rock, at, 0.7 * size, r);
    return;
  }
  addPlant(copies, pick(kind < 0.42 ? pines : trees, r), at, size, r);
  addShade(field, at.x + 0.8, at.z - 0.6, 3.4 * size);
}

/** Distance between two places where something can grow, in metres. */
const PLANT_SPACING = 6.2;
/** Radius around a farm in which nothing grows, in metres. */
const CLEAR_RADIUS = 9;
/** Radius around a lot with a meadow instead of woods, in metres. */
const MEADOW_RADIUS = 16;

/** Plants the woods around the villages, and single trees, bushes and flowers between the farms. */
export function plantWoods(
  copies: Copies,
  field: GroundField,
  plan: MapPlan,
  r: RandomGenerator,
): void {
  const { lots, farms, x0, x1, z0, z1 } = plan;
  const { bush, flowers } = plants();
  const isNear = ({ x, z }: Pos, far: number, of: readonly Pos[]) =>
    of.some((lot) => (lot.x - x) ** 2 + (lot.z + 1 - z) ** 2 < far ** 2);
  const taken = lots.slice(0, farms);

  for (let z = z0; z < z1; z += PLANT_SPACING) {
    for (let x = x0; x < x1; x += PLANT_SPACING) {
      const at = { x: x + PLANT_SPACING * r(), z: z + PLANT_SPACING * r() };
      if (depthInside(field, TRAIL, at) > -1.9 || depthInside(field, WATER, at) > -2) continue;
      if (isNear(at, CLEAR_RADIUS, taken)) continue;
      const kind = r();
      if (!isNear(at, MEADOW_RADIUS, lots)) {
        if (kind < 0.82) addTreeOrRock(copies, field, at, 0.9 + 0.8 * r(), r);
      } else if (kind < 0.22) addTreeOrRock(copies, field, at, 0.8 + 0.6 * r(), r);
      else if (kind < 0.29) addPlant(copies, bush, at, 0.6 + 0.5 * r(), r);
      else if (kind < 0.36) addPlant(copies, flowers, at, 1, r);
    }
  }
}

import { type BufferGeometry, Group, Matrix4, Quaternion, Vector3 } from 'three';
import { add, stdMat } from '../../engine/core/meshes';
import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { pick } from '../../engine/core/random';
import { gCone, gCyl, gIco } from '../../engine/core/shapes';
import {
  foliageGeometry,
  pineTierGeometry,
  rockGeometry,
  trunkGeometry,
} from '../../engine/world/wild-shapes';
import {
  addShade,
  borderDistanceAt,
  type GroundImage,
  TRAIL_CHANNEL,
  WATER_CHANNEL,
} from './ground-texture';
import { addInstance, type InstancedObjects } from './instances';
import type { MapPlan } from './plan';
import { mergeGeometry } from './shape';

type RandomGenerator = () => number;

/** Plants and rocks, each merged into one geometry from the same parts as on the farm. */
export const plantGeometries = once(() => {
  const vertexColouredMaterial = (color: number) => stdMat(color, { vertexColors: true });
  const barkMaterial = vertexColouredMaterial(0x6b4a2f);

  const buildTree = (color: number, angle: number) => {
    const group = new Group();
    add(group, trunkGeometry(), barkMaterial, 0, -0.1).scale.set(1.3, 2.4, 1.3);
    const crown = add(group, foliageGeometry(), vertexColouredMaterial(color), 0, 3.3);
    crown.scale.set(1.85, 1.6, 1.85);
    const sideCrown = add(
      group,
      foliageGeometry(),
      vertexColouredMaterial(color),
      0.95 * Math.cos(angle),
      2.8,
      0.95 * Math.sin(angle),
    );
    sideCrown.scale.set(1.3, 1.15, 1.3);
    sideCrown.rotation.y = 1;
    const farGroup = new Group();
    add(farGroup, gCyl(0.3, 0.45, 2.2, 5), barkMaterial, 0, 1.1);
    add(
      farGroup,
      foliageGeometry(),
      vertexColouredMaterial(color),
      0.15 * Math.cos(angle),
      3.2,
    ).scale.set(2.05, 1.7, 2.05);
    return mergeGeometry(group, farGroup);
  };
  const buildPine = (color: number) => {
    const group = new Group();
    add(group, trunkGeometry(), barkMaterial, 0, -0.1).scale.set(1.2, 1.6, 1.2);
    for (let tierIndex = 0; tierIndex < 3; tierIndex++) {
      const tier = add(
        group,
        pineTierGeometry(),
        vertexColouredMaterial(color),
        0,
        1.15 + 1.05 * tierIndex,
      );
      tier.scale.set(1.75 - 0.45 * tierIndex, 2 - 0.24 * tierIndex, 1.75 - 0.45 * tierIndex);
      tier.rotation.y = 0.4 * tierIndex;
    }
    const farGroup = new Group();
    for (let tierIndex = 0; tierIndex < 3; tierIndex++) {
      add(
        farGroup,
        gCone(1.75 - 0.42 * tierIndex, 2, 7),
        stdMat(color),
        0,
        1.9 + 1.05 * tierIndex,
      ).rotation.y = tierIndex;
    }
    return mergeGeometry(group, farGroup);
  };
  const buildBush = () => {
    const group = new Group();
    const leafMaterial = vertexColouredMaterial(0x5b9638);
    add(group, foliageGeometry(), leafMaterial, 0, 0.4).scale.set(0.9, 0.75, 0.9);
    add(group, foliageGeometry(), leafMaterial, 0.7, 0.28, 0.25).scale.setScalar(0.55);
    return mergeGeometry(group);
  };
  const buildRock = () => {
    const group = new Group();
    add(group, rockGeometry(), vertexColouredMaterial(0xa39d92), 0, 0.3).scale.set(1, 0.7, 0.85);
    add(group, rockGeometry(), vertexColouredMaterial(0x8f897e), 0.95, 0.15, 0.4).scale.setScalar(
      0.45,
    );
    return mergeGeometry(group);
  };
  const buildFlowers = () => {
    const group = new Group();
    add(group, gCyl(0.75, 0.85, 0.1, 7), stdMat(0x5f9638), 0, 0.05, 0, false);
    [0xf6d14a, 0xf28ab0, 0xffffff, 0xb98ae0, 0xf6d14a, 0xffffff, 0xf28ab0].forEach(
      (petalColour, i) => {
        const angle = i * 2.4;
        const radius = 0.26 * Math.sqrt(i);
        add(
          group,
          gIco(0.17, 0),
          stdMat(petalColour),
          radius * Math.cos(angle),
          0.2,
          radius * Math.sin(angle),
          false,
        );
      },
    );
    return mergeGeometry(group);
  };
  return {
    trees: [buildTree(0x5f9038, 0.4), buildTree(0x528732, 2.6), buildTree(0x7c9d40, 1.5)],
    pines: [buildPine(0x2f6b3a), buildPine(0x3c7a44)],
    bush: buildBush(),
    rock: buildRock(),
    flowers: buildFlowers(),
  };
});

const Y_AXIS = new Vector3(0, 1, 0);

/** Returns the matrix of something on the ground, scaled by `size` and turned by `angle` around its vertical axis. */
export const matrixOnGround = (x: number, z: number, size = 1, angle = 0) =>
  new Matrix4().compose(
    new Vector3(x, 0, z),
    new Quaternion().setFromAxisAngle(Y_AXIS, angle),
    new Vector3().setScalar(size),
  );

/** Tints for variety among plants of the same kind. */
const PLANT_TINTS = [0xffffff, 0xe8f0dc, 0xf4ecd0, 0xdce8d8];

function addPlant(
  instancedObjects: InstancedObjects,
  geometry: BufferGeometry,
  { x, z }: Pos,
  size: number,
  random: RandomGenerator,
) {
  addInstance(
    instancedObjects,
    geometry,
    matrixOnGround(x, z, size, 6 * random()),
    pick(PLANT_TINTS, random),
  );
}

function addTreeOrRock(
  instancedObjects: InstancedObjects,
  groundImage: GroundImage,
  position: Pos,
  size: number,
  random: RandomGenerator,
) {
  const { trees, pines, rock } = plantGeometries();
  const kind = random();
  if (kind >= 0.93) {
    addPlant(instancedObjects, rock, position, 0.7 * size, random);
    return;
  }
  addPlant(instancedObjects, pick(kind < 0.42 ? pines : trees, random), position, size, random);
  addShade(groundImage, position.x + 0.8, position.z - 0.6, 3.4 * size);
}

/** Distance between two places where something can grow, in metres. */
const PLANT_SPACING = 6.2;
/** Radius around a farm in which nothing grows, in metres. */
const CLEAR_RADIUS = 9;
/** Distance from the nearest lot at which the meadow ends and the woods begin, in metres. */
const MEADOW_RADIUS = 16;

/** Plants the woods around the villages, and single trees, bushes and flowers between the farms. */
export function plantWoods(
  instancedObjects: InstancedObjects,
  groundImage: GroundImage,
  plan: MapPlan,
  random: RandomGenerator,
): void {
  const { lots, farmCount, x0, x1, z0, z1 } = plan;
  const { bush, flowers } = plantGeometries();
  const isNear = ({ x, z }: Pos, distance: number, positions: readonly Pos[]) =>
    positions.some((lot) => (lot.x - x) ** 2 + (lot.z + 1 - z) ** 2 < distance ** 2);
  const takenLots = lots.slice(0, farmCount);

  for (let z = z0; z < z1; z += PLANT_SPACING) {
    for (let x = x0; x < x1; x += PLANT_SPACING) {
      const position = { x: x + PLANT_SPACING * random(), z: z + PLANT_SPACING * random() };
      if (
        borderDistanceAt(groundImage, TRAIL_CHANNEL, position) > -1.9 ||
        borderDistanceAt(groundImage, WATER_CHANNEL, position) > -2
      )
        continue;
      if (isNear(position, CLEAR_RADIUS, takenLots)) continue;
      const kind = random();
      if (!isNear(position, MEADOW_RADIUS, lots)) {
        if (kind < 0.82)
          addTreeOrRock(instancedObjects, groundImage, position, 0.9 + 0.8 * random(), random);
      } else if (kind < 0.22)
        addTreeOrRock(instancedObjects, groundImage, position, 0.8 + 0.6 * random(), random);
      else if (kind < 0.29)
        addPlant(instancedObjects, bush, position, 0.6 + 0.5 * random(), random);
      else if (kind < 0.36) addPlant(instancedObjects, flowers, position, 1, random);
    }
  }
}

import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import type { Pos } from '../../engine/core/points';
import { gBox, gCyl } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { mats, sharedMaterials } from '../../engine/models/palette';
import { yardFence } from '../../engine/models/pens';
import { addBarrel } from '../../engine/models/props';
import { signMat } from '../../engine/models/signs';
import { buildWorkerHouse } from '../../engine/models/worker-house';
import { HOUSE_MIDDLE_Z } from '../../engine/models/worker-house-parts';
import { obstacles } from '../../engine/world/colliders';
import { addGarden, addHouseDetails } from './garden';
import { buildTrail } from './trail';
import { type Profession, WORKPLACE_BUILDERS, WORKPLACE_COLLIDERS } from './workplaces';

/** Where and how a neighbour's homestead is built. */
interface HomesteadOptions {
  x: number;
  z: number;
  /** text on its sign */
  place: string;
  /** level of its house */
  roof?: number;
  /** the neighbour's profession, which decides what is in the yard */
  profession?: Profession;
}

const barrelMaterials = sharedMaterials({
  stave: [0x7a5232],
  hoop: [0x3a3633],
});

/** Segments of the fence as [x1, z1, x2, z2], with a gap for the gate in front. */
const FENCE_SEGMENTS: [number, number, number, number][] = [
  [-6, -6.2, 6, -6.2],
  [-6, -6.2, -6, 5],
  [6, -6.2, 6, 5],
  [-6, 5, -1.5, 5],
  [1.5, 5, 6, 5],
];

/** Z position of the house in the yard. */
const HOUSE_Z_IN_YARD = -3.4;
/** Scale of the house, compared to a worker's. */
const HOUSE_SCALE = 1.3;

/** Returns the position of the chimney's top, in the homestead's coordinates, for a house of this level. */
export function chimneyTop(level: number) {
  const extraLevels = Math.max(0, level - 1);
  const x = level > 1 ? -(3 + 0.5 * extraLevels) / 4 : -0.75;
  return {
    x: HOUSE_SCALE * x,
    y: HOUSE_SCALE * (3.8 + 0.25 * extraLevels),
    z: HOUSE_Z_IN_YARD + HOUSE_SCALE * (HOUSE_MIDDLE_Z - 0.75),
  };
}

export const vizBarrel = (group: Group, x: number, z: number) =>
  addBarrel(group, barrelMaterials().stave, barrelMaterials().hoop, x, z, 0.34, 0.75);

/** Builds a neighbour's house, yard and workplace; `toWorld` converts its points to the farm's coordinates. */
export function buildHomestead(
  { x, z, place, roof = 1, profession = 'horta' }: HomesteadOptions,
  yaw: number,
  toWorld: (localX: number, localZ: number) => Pos,
  trail: readonly Pos[],
): Group {
  const homestead = new Group();
  homestead.position.set(x, 0, z);
  homestead.rotation.y = yaw;
  const { group: house, body: collider } = buildWorkerHouse(roof);
  house.scale.setScalar(HOUSE_SCALE);
  house.position.z = HOUSE_Z_IN_YARD;
  homestead.add(house);
  const addCollider = (localX: number, localZ: number, radius: number) =>
    obstacles.push({ ...toWorld(localX, localZ), radius });
  // Six circles keep the player out of the house. A rectangular collider can't be turned like the house, so it would
  // block the door.
  const halfWidth = HOUSE_SCALE * collider.x1;
  const halfDepth = (HOUSE_SCALE * (collider.z1 - collider.z0)) / 2;
  const middleZ = HOUSE_Z_IN_YARD + (HOUSE_SCALE * (collider.z0 + collider.z1)) / 2;
  for (const widthShare of [-1, 0, 1])
    for (const depthSign of [-1, 1])
      addCollider(widthShare * (halfWidth - 1), middleZ + depthSign * (halfDepth - 1), 1);
  for (const [x1, z1, x2, z2] of FENCE_SEGMENTS) {
    const stepCount = Math.max(1, Math.round(Math.hypot(x2 - x1, z2 - z1) / 1.2));
    for (let i = 0; i <= stepCount; i++) {
      const share = i / stepCount;
      addCollider(x1 + (x2 - x1) * share, z1 + (z2 - z1) * share, 0.45);
    }
  }

  const barrelZ = profession === 'pesca' ? 2.6 : -4.2;
  for (const workplaceCollider of WORKPLACE_COLLIDERS[profession])
    addCollider(...workplaceCollider);
  addCollider(4.4, barrelZ, 0.4);
  for (const benchX of [-4.2, -3.2]) addCollider(benchX, 5.7, 0.4);

  const yard = new Group();
  yardFence(yard, FENCE_SEGMENTS);
  const signPost = addGroup(yard, [2.6, 0, 5.6]);
  add(signPost, gCyl(0.07, 0.08, 1.5, 8), mats().darkWood, 0, 0.75, 0);
  // The sign is thicker than its post, which would otherwise hide part of the text. The frame covers the sign's narrow
  // sides, because the text is on them, too.
  add(signPost, gBox(1.9, 0.42, 0.17), signMat(place, 320, 70, '#c99a5e', '#4a2a14'), 0, 1.4, 0);
  for (const side of [-1, 1]) {
    add(signPost, gBox(2.02, 0.06, 0.22), mats().darkWood, 0, 1.4 + 0.22 * side, 0, false);
    add(signPost, gBox(0.06, 0.42, 0.22), mats().darkWood, 0.97 * side, 1.4, 0, false);
  }
  addHouseDetails(
    addGroup(yard, [0, 0, HOUSE_Z_IN_YARD], undefined, HOUSE_SCALE),
    roof,
    collider.x1,
  );
  addGarden(yard, halfWidth, x);
  for (const model of WORKPLACE_BUILDERS[profession](yard)) homestead.add(model);
  vizBarrel(yard, 4.4, barrelZ);
  homestead.add(mergeModel(yard), buildTrail(trail, toWorld));
  return homestead;
}

import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCyl } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { Spot } from '../../engine/world/spots';
import { type AreaContents, areaToWorld } from '../inner/areas';
import { firstMissionStep } from '../story/old-door';

/** Position of the chest in the forest, in metres. */
export const FOREST_CHEST_POSITION = { x: 0, z: -21 };

function buildChest(): Group {
  const group = new Group();
  const wood = smooth(0x8a5a33);
  const darkWood = smooth(0x6b4426);
  const iron = smooth(0x4a4e55, { metalness: 0.5, roughness: 0.45 });
  const gold = smooth(0xf2c230, { metalness: 0.5, roughness: 0.3, emissive: 0x6a4800 });
  add(group, gBox(1.3, 0.5, 0.85), wood, 0, 0.27);
  for (const y of [0.14, 0.36]) add(group, gBox(1.32, 0.02, 0.87), darkWood, 0, y);
  const lid = addGroup(group, [0, 0.53, 0]);
  const lidTop = add(lid, gCyl(0.425, 0.425, 1.3, 18), wood);
  lidTop.rotation.z = Math.PI / 2;
  lidTop.scale.set(0.55, 1, 1);
  for (const x of [-0.42, 0.42]) {
    add(group, gBox(0.13, 0.56, 0.9), iron, x, 0.27);
    const hoop = add(lid, gCyl(0.445, 0.445, 0.13, 18), iron, x);
    hoop.rotation.z = Math.PI / 2;
    hoop.scale.set(0.56, 1, 1);
  }
  add(group, gBox(0.26, 0.3, 0.06), gold, 0, 0.46, 0.45);
  add(group, gCyl(0.035, 0.035, 0.08, 8), darkWood, 0, 0.47, 0.46).rotation.x = Math.PI / 2;
  return group;
}

/**
 * Adds the grandfather's chest, which is visible only in the step of the first mission that asks for it. Returns a
 * function that shows or hides the chest as the current step requires, and says whether it is visible.
 */
export function addForestChest(areaContents: AreaContents, areaIndex: number): () => boolean {
  const { x, z } = FOREST_CHEST_POSITION;
  const chest = mergeModel(buildChest());
  chest.position.set(x, 0, z);
  areaContents.group.add(chest);
  areaContents.obs.push({ ...areaToWorld(areaIndex, x, z), radius: 0.9 });
  const spot: Spot = {
    id: 'bau_vovo',
    ...areaToWorld(areaIndex, x, z + 1.2),
    radius: 1.6,
    label: 'Baú do vovô',
    hint: 'Abrir o baú que o vovô do Tonico deixou',
  };
  const { spots } = areaContents;
  return () => {
    const isThere = firstMissionStep() === 4;
    chest.visible = isThere;
    const spotIndex = spots.indexOf(spot);
    if (isThere && spotIndex < 0) spots.push(spot);
    if (!isThere && spotIndex >= 0) spots.splice(spotIndex, 1);
    return isThere;
  };
}

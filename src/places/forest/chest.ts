import { Group } from 'three';
import { add, addGroup } from '../../engine/core/meshes';
import { gBox, gCyl } from '../../engine/core/shapes';
import { mergeModel } from '../../engine/models/merge';
import { smooth } from '../../engine/models/palette';
import type { Spot } from '../../engine/world/spots';
import { type Ground, toInnerWorld } from '../inner/areas';
import { bosqueStep } from '../story/old-door';

/** Position of the chest in the forest, in metres. */
export const CHEST_POSITION = { x: 0, z: -21 };

export function buildChest(): Group {
  const group = new Group();
  const wood = smooth(0x8a5a33);
  const dark = smooth(0x6b4426);
  const iron = smooth(0x4a4e55, { metalness: 0.5, roughness: 0.45 });
  const gold = smooth(0xf2c230, { metalness: 0.5, roughness: 0.3, emissive: 0x6a4800 });
  add(group, gBox(1.3, 0.5, 0.85), wood, 0, 0.27);
  for (const y of [0.14, 0.36]) add(group, gBox(1.32, 0.02, 0.87), dark, 0, y);
  const lid = addGroup(group, [0, 0.53, 0]);
  const round = add(lid, gCyl(0.425, 0.425, 1.3, 18), wood);
  round.rotation.z = Math.PI / 2;
  round.scale.set(0.55, 1, 1);
  for (const x of [-0.42, 0.42]) {
    add(group, gBox(0.13, 0.56, 0.9), iron, x, 0.27);
    const hoop = add(lid, gCyl(0.445, 0.445, 0.13, 18), iron, x);
    hoop.rotation.z = Math.PI / 2;
    hoop.scale.set(0.56, 1, 1);
  }
  add(group, gBox(0.26, 0.3, 0.06), gold, 0, 0.46, 0.45);
  add(group, gCyl(0.035, 0.035, 0.08, 8), dark, 0, 0.47, 0.46).rotation.x = Math.PI / 2;
  return group;
}

/**
 * Adds grandfather's chest, which is only there while the player looks for it. The returned function shows or hides it,
 * and returns true if it is there.
 */
export function bosqueChest(ground: Ground, a: number): () => boolean {
  const { x, z } = CHEST_POSITION;
  const chest = mergeModel(buildChest());
  chest.position.set(x, 0, z);
  ground.group.add(chest);
  ground.obs.push({ ...toInnerWorld(a, x, z), r: 0.9 });
  const spot: Spot = {
    id: 'bau_vovo',
    ...toInnerWorld(a, x, z + 1.2),
    r: 1.6,
    label: 'Baú do vovô',
    sub: 'Abrir o baú que o vovô do Tonico deixou',
  };
  const { spots } = ground;
  return () => {
    const isThere = bosqueStep() === 4;
    chest.visible = isThere;
    const at = spots.indexOf(spot);
    if (isThere && at < 0) spots.push(spot);
    if (!isThere && at >= 0) spots.splice(at, 1);
    return isThere;
  };
}

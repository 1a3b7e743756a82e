/*
 * Builds the island's chest and puts it in the scene. The body stays fixed, while the lid and the
 * gold are separate groups, so that they can be turned and hidden later. They are stored in
 * `ilha.chest`, from which `ilhaBauAberto` takes them, and the first state follows at once from
 * the mission's progress.
 */
import { Group, Sprite, SpriteMaterial } from 'three';
import { add, addGroup, stdMat } from '../../engine/core/meshes';
import { gBox, gCyl, gIco } from '../../engine/core/shapes';
import { glowMaterialSettings } from '../../engine/models/lamp';
import { mergeModel } from '../../engine/models/merge';
import type { Site } from '../scenery/site';
import { isMissionDone } from '../story/mission';
import { ilha, ilhaBauAberto } from './island';

/** Builds grandfather's chest, with a hinged lid and gold inside. */
function buildChestModel() {
  const group = new Group();
  const wood = stdMat(0x7a4a2a);
  const paleWood = stdMat(0x946238);
  const iron = stdMat(0x3a3633);
  const gold = stdMat(0xe2b13c, { metalness: 0.5, roughness: 0.3, emissive: 0x4a3000 });
  add(group, gBox(1.2, 0.62, 0.8), wood, 0, 0.31);
  for (const x of [-0.4, 0.4]) add(group, gBox(0.1, 0.64, 0.84), iron, x, 0.31);
  for (const z of [-0.4, 0.4]) add(group, gBox(1.22, 0.07, 0.05), paleWood, 0, 0.04, z);

  // The lid's origin is the top back edge of the 0.62 m high body, so turning it about x swings it
  // like a hinge. Its main parts therefore lie at z 0.4, half the body's depth.
  const lid = addGroup(group, [0, 0.62, -0.4]);
  add(lid, gBox(1.24, 0.16, 0.84), paleWood, 0, 0.08, 0.4);
  add(lid, gBox(1.2, 0.1, 0.6), paleWood, 0, 0.2, 0.4);
  for (const x of [-0.4, 0.4]) {
    add(lid, gBox(0.1, 0.18, 0.87), iron, x, 0.085, 0.4);
    add(lid, gBox(0.1, 0.11, 0.63), iron, x, 0.205, 0.4);
  }
  add(lid, gBox(0.2, 0.24, 0.06), gold, 0, -0.01, 0.84);
  add(lid, gBox(0.05, 0.09, 0.08), iron, 0, -0.03, 0.85);

  const treasure = addGroup(group, [0, 0.58, 0]);
  add(treasure, gBox(1.08, 0.06, 0.68), gold, 0, 0.02);
  for (let i = 0; i < 9; i++) {
    // Steps of 2.4 radians spread the nine pieces around an ellipse: piece 1 lands at x 0.28, z
    // -0.18.
    const x = 0.42 * Math.sin(2.4 * i);
    const z = 0.24 * Math.cos(2.4 * i);
    const coinGeometry = i % 3 ? gCyl(0.12, 0.12, 0.04, 10) : gIco(0.11, 0);
    add(treasure, coinGeometry, gold, x, 0.08 + 0.012 * i, z).rotation.set(
      0.4 * Math.sin(i),
      i,
      0.3,
    );
  }
  return mergeModel({ group, lid, treasure });
}

export function addChest({ addObjects, addCollider }: Site): void {
  const { group, lid, treasure } = buildChestModel();
  group.position.set(-2.5, 0, -9.5);
  group.rotation.y = -0.35;
  const glowSprite = new Sprite(
    new SpriteMaterial({ ...glowMaterialSettings(), color: 0xffd27a, opacity: 0.75 }),
  );
  glowSprite.position.y = 1;
  glowSprite.scale.setScalar(2.6);
  group.add(glowSprite);
  addObjects(group);
  addCollider(-2.5, -9.5, 0.8);
  ilha.chest = { group, lid, gold: [treasure, glowSprite], isOpen: false };
  // Must come after `ilha.chest` is filled, because `ilhaBauAberto` does nothing while that is
  // null.
  ilhaBauAberto(isMissionDone('ilha'));
}

import { BoxGeometry, CircleGeometry, Group, MeshBasicMaterial, PlaneGeometry } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox } from '../core/shapes';
import { mats } from './palette';

/**
 * Builds a construction site. The caller scales `plankPile` as materials arrive, and at the end disposes of the
 * geometry and material of `fill`, the pale floor.
 */
export function buildSite(width: number, depth: number) {
  const group = new Group();
  const { wood } = mats();
  const rope = stdMat(0xe8d9a8);
  for (const side of [-1, 1]) {
    for (const x of [-width / 2, width / 2])
      add(group, gBox(0.1, 0.7, 0.1), wood, x, 0.35, (side * depth) / 2);
    add(group, gBox(width, 0.04, 0.04), rope, 0, 0.55, (side * depth) / 2, false);
    add(group, gBox(0.04, 0.04, depth), rope, (side * width) / 2, 0.55, 0, false);
  }
  const floorMaterial = new MeshBasicMaterial({
    color: 0xfbf3df,
    transparent: true,
    opacity: 0.18,
    depthWrite: false,
  });
  const floor = add(group, new PlaneGeometry(width, depth), floorMaterial, 0, 0.05, 0, false);
  floor.rotation.x = -Math.PI / 2;

  const plankPile = addGroup(group);
  for (let i = 0; i < 4; i++) {
    const plank = add(
      plankPile,
      gBox(1.4, 0.14, 0.22),
      wood,
      0,
      0.07 + 0.15 * i,
      i % 2 ? -0.05 : -0.3,
    );
    plank.rotation.y = 0.3 * i;
  }
  return { group, plankPile, fill: floor };
}

/**
 * Builds the box that shows where a new building would be placed, with a bar and an arrow at its front. The caller
 * colours the box by whether the building fits there, and disposes of its geometries and materials.
 */
export function buildGhost(width: number, depth: number) {
  const group = new Group();
  const transparentSettings = { transparent: true, depthWrite: false };
  const boxMaterial = new MeshBasicMaterial({
    color: 0x8fd16a,
    opacity: 0.35,
    ...transparentSettings,
  });
  const frontMaterial = new MeshBasicMaterial({
    color: 0xfbf3df,
    opacity: 0.95,
    ...transparentSettings,
  });
  const box = add(group, new BoxGeometry(width, 1.2, depth), boxMaterial, 0, 0.6, 0, false);

  add(group, new BoxGeometry(width, 0.14, 0.14), frontMaterial, 0, 0.08, depth / 2, false);
  add(group, new BoxGeometry(0.25, 0.06, 0.7), frontMaterial, 0, 0.1, depth / 2 + 0.35, false);
  // lays the triangle flat, and turns its tip from +x to +z, away from the building
  const arrow = new CircleGeometry(0.7, 3).rotateX(-Math.PI / 2).rotateY(-Math.PI / 2);
  add(group, arrow, frontMaterial, 0, 0.1, depth / 2 + 0.9, false);
  return { group, boxMaterial, box, front: frontMaterial };
}

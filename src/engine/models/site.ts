import { BoxGeometry, CircleGeometry, Group, MeshBasicMaterial, PlaneGeometry } from 'three';
import { add, addGroup, stdMat } from '../core/meshes';
import { gBox } from '../core/shapes';
import { mats } from './palette';

/**
 * Builds a construction site of w × d metres. Its owner scales `pile`, the planks, as materials arrive, and disposes of
 * the geometry and material of `fill` at the end.
 */
export function buildSite(w: number, d: number) {
  const group = new Group();
  const { wood } = mats();
  const rope = stdMat(0xe8d9a8);
  for (const side of [-1, 1]) {
    for (const x of [-w / 2, w / 2]) add(group, gBox(0.1, 0.7, 0.1), wood, x, 0.35, (side * d) / 2);
    add(group, gBox(w, 0.04, 0.04), rope, 0, 0.55, (side * d) / 2, false);
    add(group, gBox(0.04, 0.04, d), rope, (side * w) / 2, 0.55, 0, false);
  }
  const floor = new MeshBasicMaterial({
    color: 0xfbf3df,
    transparent: true,
    opacity: 0.18,
    depthWrite: false,
  });
  const fill = add(group, new PlaneGeometry(w, d), floor, 0, 0.05, 0, false);
  fill.rotation.x = -Math.PI / 2;

  const pile = addGroup(group);
  for (let k = 0; k < 4; k++) {
    const plank = add(pile, gBox(1.4, 0.14, 0.22), wood, 0, 0.07 + 0.15 * k, k % 2 ? -0.05 : -0.3);
    plank.rotation.y = 0.3 * k;
  }
  return { group, pile, fill };
}

/**
 * Builds the box that shows where a building of w × d metres would stand, with a bar and an arrow at its front. Its
 * owner colours it by whether the building fits there, and disposes of its geometries and materials.
 */
export function buildGhost(w: number, d: number) {
  const group = new Group();
  const veil = { transparent: true, depthWrite: false };
  const mat = new MeshBasicMaterial({ color: 0x8fd16a, opacity: 0.35, ...veil });
  const front = new MeshBasicMaterial({ color: 0xfbf3df, opacity: 0.95, ...veil });
  const box = add(group, new BoxGeometry(w, 1.2, d), mat, 0, 0.6, 0, false);

  add(group, new BoxGeometry(w, 0.14, 0.14), front, 0, 0.08, d / 2, false);
  add(group, new BoxGeometry(0.25, 0.06, 0.7), front, 0, 0.1, d / 2 + 0.35, false);
  // the triangle's first corner, which is at +x, gets turned away from the building
  const arrow = new CircleGeometry(0.7, 3).rotateX(-Math.PI / 2).rotateY(-Math.PI / 2);
  add(group, arrow, front, 0, 0.1, d / 2 + 0.9, false);
  return { group, mat, box, front };
}

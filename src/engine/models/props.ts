/*
 * Adds barrels and sacks made of a few simple shapes to a parent, with materials that the caller
 * supplies. All sizes derive from the radius, and for a barrel also from its height.
 */
import type { Material, Object3D } from 'three';
import { add, addGroup } from '../core/meshes';
import { gCone, gCyl, gIco } from '../core/shapes';

/** Adds a barrel on the ground; `radius` is that of its widest part. */
export function addBarrel(
  parent: Object3D,
  staveMaterial: Material,
  hoopMaterial: Material,
  x: number,
  z: number,
  radius: number,
  height: number,
): void {
  const endRadius = radius * 0.82;
  // Two tapered halves meet at mid-height with their wide ends, which gives the barrel its belly.
  add(parent, gCyl(radius, endRadius, height / 2, 12), staveMaterial, x, height / 4, z);
  add(parent, gCyl(endRadius, radius, height / 2, 12), staveMaterial, x, (height * 3) / 4, z);
  for (const y of [0.24, 0.76]) {
    add(
      parent,
      gCyl(radius * 0.94, radius * 0.94, height * 0.07, 12),
      hoopMaterial,
      x,
      height * y,
      z,
      false,
    );
  }
}

/** Adds a full sack on the ground, tied at its neck. */
export function addSack(
  parent: Object3D,
  clothMaterial: Material,
  tieMaterial: Material,
  x: number,
  z: number,
  radius: number,
): void {
  // The turn depends on x, so sacks side by side look different, yet the same each time.
  const group = addGroup(parent, [x, 0, z], [0, x * 3, 0]);
  add(group, gIco(radius, 1), clothMaterial, 0, radius * 1.05).scale.set(1, 1.15, 0.86);
  add(
    group,
    gCyl(radius * 0.3, radius * 0.3, radius * 0.14, 7),
    tieMaterial,
    0,
    radius * 2.14,
    0,
    false,
  );
  // Upside down, the cone has its tip in the tie and spreads upward like gathered cloth.
  add(
    group,
    gCone(radius * 0.46, radius * 0.5, 7),
    clothMaterial,
    0,
    radius * 2.36,
    0,
    false,
  ).rotation.x = Math.PI;
}

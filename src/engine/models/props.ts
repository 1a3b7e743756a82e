import type { Material, Object3D } from 'three';
import { add, addGroup } from '../core/meshes';
import { gCone, gCyl, gIco } from '../core/shapes';

/** Adds a barrel on the ground, h metres high and of radius r at its widest. */
export function addBarrel(
  parent: Object3D,
  staves: Material,
  hoops: Material,
  x: number,
  z: number,
  r: number,
  h: number,
): void {
  const end = r * 0.82;
  add(parent, gCyl(r, end, h / 2, 12), staves, x, h / 4, z);
  add(parent, gCyl(end, r, h / 2, 12), staves, x, (h * 3) / 4, z);
  for (const y of [0.24, 0.76]) {
    add(parent, gCyl(r * 0.94, r * 0.94, h * 0.07, 12), hoops, x, h * y, z, false);
  }
}

/** Adds a full sack of radius r on the ground, tied at its neck. */
export function addSack(
  parent: Object3D,
  cloth: Material,
  tie: Material,
  x: number,
  z: number,
  r: number,
): void {
  const group = addGroup(parent, [x, 0, z], [0, x * 3, 0]);
  add(group, gIco(r, 1), cloth, 0, r * 1.05).scale.set(1, 1.15, 0.86);
  add(group, gCyl(r * 0.3, r * 0.3, r * 0.14, 7), tie, 0, r * 2.14, 0, false);
  add(group, gCone(r * 0.46, r * 0.5, 7), cloth, 0, r * 2.36, 0, false).rotation.x = Math.PI;
}

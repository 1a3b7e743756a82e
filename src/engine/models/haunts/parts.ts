import type {
  ColorRepresentation,
  Material,
  MeshStandardMaterialParameters,
  Object3D,
} from 'three';
import { add, addGroup, type Vec3 } from '../../core/meshes';
import { gCone } from '../../core/shapes';
import { sharedMaterials, smooth } from '../palette';

/**
 * Creates a material for haunts, the creatures that attack the farm at night. Other tall models become see-through
 * where they hide the player; `neverSeeThrough` keeps haunts solid.
 */
export const createHauntMaterial = (
  color: ColorRepresentation,
  settings?: MeshStandardMaterialParameters,
) => smooth(color, { userData: { neverSeeThrough: true }, ...settings });

/** Materials that several haunts share. */
export const hauntMaterials = sharedMaterials(
  {
    dark: [0x17131a],
    straw: [0xe0bc62],
    darkStraw: [0xb98f3e],
    claw: [0xe9e0c8, { roughness: 0.5 }],
    ember: [0x5a2a08, { emissive: 0xff8a00, emissiveIntensity: 1.05 }],
    wispGlow: [0xb6ff7a, { emissive: 0x6aff2a, emissiveIntensity: 1.1 }],
    wolfEye: [0xffd23a, { emissive: 0xffb000, emissiveIntensity: 1.1 }],
  },
  createHauntMaterial,
);

/** Adds a bundle of `count` stalks of straw, up to `length` metres long, which spread along the bundle's -y axis. */
export function addStraw(
  parent: Object3D,
  position: Vec3,
  rotation: Vec3,
  count: number,
  length: number,
): void {
  const { straw, darkStraw } = hauntMaterials();
  const bundle = addGroup(parent, position, rotation);
  for (let i = 0; i < count; i++) {
    const angle = (i / count) * 2 * Math.PI;
    const stalk = addGroup(bundle, undefined, [0.35 * Math.cos(angle), 0, 0.35 * Math.sin(angle)]);
    const size = length * (1 - 0.12 * (i % 3));
    const cone = add(
      stalk,
      gCone(0.03, size, 4),
      i % 2 ? darkStraw : straw,
      0,
      -size / 2,
      0,
      false,
    );
    cone.rotation.x = Math.PI;
  }
}

/** Adds three claws side by side at the end of a limb that hangs along -y. */
export function addClaws(
  limb: Object3D,
  y: number,
  spacing: number,
  size: number,
  mat: Material,
): void {
  for (const side of [-1, 0, 1]) {
    const claw = add(limb, gCone(0.24 * size, size, 5), mat, spacing * side, y, 0.02, false);
    claw.rotation.set(Math.PI - 0.35, 0, 0.2 * side);
  }
}

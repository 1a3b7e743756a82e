import { MeshDepthMaterial } from 'three';
import { once } from '../core/once';

/**
 * The materials that draw shadows: of instanced meshes, of instanced meshes with a colour for each instance, and of
 * batched meshes. three.js would use the same one for all, and switch its shader program again and again in every
 * frame.
 */
export const shadowMaterials = once(() => ({
  many: new MeshDepthMaterial(),
  tinted: new MeshDepthMaterial(),
  few: new MeshDepthMaterial(),
}));

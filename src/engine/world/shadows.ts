import { MeshDepthMaterial } from 'three';
import { once } from '../core/once';

/**
 * The materials that draw shadows of instanced meshes, of instanced meshes with a colour for each instance, and of
 * batched meshes. By default, three.js uses one material for all, and switches its shader program many times in each
 * frame.
 */
export const shadowMaterials = once(() => ({
  instanced: new MeshDepthMaterial(),
  tintedInstances: new MeshDepthMaterial(),
  batched: new MeshDepthMaterial(),
}));

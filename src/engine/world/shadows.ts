import { MeshDepthMaterial } from 'three';
import { once } from '../core/once';

/**
 * The materials that draw shadows, one for each kind of mesh. By default, three.js uses one material for all, and
 * switches its shader program many times in each frame.
 */
export const shadowMaterials = once(() => ({
  /** for instanced meshes with one colour */
  instanced: new MeshDepthMaterial(),
  /** for instanced meshes with a colour for each instance */
  instancedWithColours: new MeshDepthMaterial(),
  /** for batched meshes */
  batched: new MeshDepthMaterial(),
}));

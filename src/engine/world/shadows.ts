import { MeshDepthMaterial } from 'three';
import { once } from '../core/once';

/**
 * What throws the shadows of instances, of those with a colour each, and of batches. With one
 * material for all, as the library has it, it would change programs between them in every picture.
 */
export const depth = once(() => ({
  many: new MeshDepthMaterial(),
  tinted: new MeshDepthMaterial(),
  few: new MeshDepthMaterial(),
}));

import type { Object3D } from 'three';
import type { Vec3 } from '../core/meshes';

/**
 * How to render an icon: its key, its 3D model, the direction from which it is seen, and a factor for the camera's
 * distance. With a factor below 1, the camera is so close that the icon shows only a part of the model.
 */
export type IconRecipe = readonly [
  key: string,
  build: () => Object3D,
  view?: Vec3,
  distanceFactor?: number,
];

import type { Object3D } from 'three';
import type { Vec3 } from '../core/meshes';

/**
 * How to render an icon: its key, its 3D model, the direction from which it is seen, and a factor for the camera's
 * distance. The icon is cropped to the model, unless that factor is below 1.
 */
export type IconRecipe = readonly [key: string, build: () => Object3D, view?: Vec3, zoom?: number];

import type { Object3D } from 'three';
import type { Trio } from '../core/meshes';

/** How a picture is made: its key, its model, from where it is seen, and how close (1 if absent). */
export type IconRecipe = readonly [key: string, build: () => Object3D, view?: Trio, zoom?: number];

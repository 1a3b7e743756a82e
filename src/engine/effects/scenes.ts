import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** All scenes that have been created: the farm's, and those of other places once they are first needed. */
export const scenes = [scene];

/**
 * Returns the scene that contains a point, by the point's x coordinate: the farm's scene, or the one at greater x
 * coordinates that `places/inner/world.ts` adds to this hook. The room in the house isn't found: it has the same
 * coordinates as the farm.
 */
export const sceneAt = hook((_x: number): Scene => scene);

import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** All scenes that have been created: the farm's, and those of other places once they are first needed. */
export const scenes = [scene];

/**
 * Returns the scene that contains a point. Places with a scene of their own have greater x coordinates than the farm;
 * their module extends this hook.
 */
export const sceneAt = hook((_x: number): Scene => scene);

import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** All scenes of the game that exist so far. */
export const scenes = [scene];

/**
 * Returns the scene that shows a point, by the point's x coordinate. Modules of places with their own scene extend this
 * hook.
 */
export const sceneAt = hook((_x: number): Scene => scene);

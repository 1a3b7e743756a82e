import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** All scenes of the game that exist so far. */
export const scenes = [scene];

/** Returns the scene that a point in the world belongs to. The module of the inner world answers for its scene. */
export const sceneAt = hook((_x: number): Scene => scene);

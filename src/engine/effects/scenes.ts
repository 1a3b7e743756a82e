import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** All in which the game plays, as far as they are made. */
export const scenes = [scene];

/** The scene in which a world point lies; the inner world answers for its own. */
export const sceneAt = hook((_x: number): Scene => scene);

import type { Scene } from 'three';
import { hook } from '../core/hook';
import { scene } from '../core/stage';

/** The scene in which a world point lies; the inner world answers for its own. */
export const sceneAt = hook((_x: number): Scene => scene);

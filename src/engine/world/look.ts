import type { MeshLambertMaterial, MeshStandardMaterial } from 'three';
import type { Instances } from './instances';

/** What changes its look with the seasons. Empty until the world is built. */
interface WorldLook {
  ground: MeshLambertMaterial;
  grass: MeshStandardMaterial;
  /** material of the broadleaf trees' crowns */
  leaves: MeshStandardMaterial;
  flowers: Instances;
  /** number of flowers */
  flowersN: number;
}

export const worldLook: Partial<WorldLook> = {};

import type { MeshLambertMaterial, MeshStandardMaterial } from 'three';
import type { Instances } from './instances';

/** Materials and flowers that change with the seasons. */
interface WorldLook {
  ground: MeshLambertMaterial;
  grass: MeshStandardMaterial;
  /** material of the broadleaf trees' crowns */
  leaves: MeshStandardMaterial;
  flowers: Instances;
  /** number of flowers */
  flowerCount: number;
}

/** Empty until the world is built. */
export const worldLook: Partial<WorldLook> = {};

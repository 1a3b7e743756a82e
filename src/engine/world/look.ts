import type { MeshLambertMaterial, MeshStandardMaterial } from 'three';
import type { Instances } from './instances';

/** What the seasons colour; empty before the world is built. */
interface WorldLook {
  ground: MeshLambertMaterial;
  grass: MeshStandardMaterial;
  /** the crowns of the broadleaf trees */
  leaves: MeshStandardMaterial;
  flowers: Instances;
  /** how many flowers there are */
  flowersN: number;
}

export const worldLook: Partial<WorldLook> = {};

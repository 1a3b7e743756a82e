/*
 * Composes a lantern on a wooden arm from a few shapes: wood and iron go into `pieces` and the
 * glass into `glowingPieces`, so the caller must merge both lists, while the halo joins
 * `areaGroup` at once.
 */
import type { Group } from 'three';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { ilhaHalo } from './halos';
import { ilhaMat, ilhaPut, type ScenePiece } from './pieces';

const WOOD_COLOUR = 0x5a3d26;
const IRON_COLOUR = 0x2b2724;

/** Adds a lantern on a post, lit at night. */
export function ilhaLampPost(
  pieces: ScenePiece[],
  glowingPieces: ScenePiece[],
  areaGroup: Group,
  areaIndex: number,
  x: number,
  z: number,
  height: number,
): void {
  ilhaPut(pieces, gBox(0.16, height, 0.16), WOOD_COLOUR, ilhaMat(x, height / 2, z));
  ilhaPut(pieces, gBox(0.5, 0.1, 0.1), WOOD_COLOUR, ilhaMat(x + 0.2, height - 0.1, z));
  const lampX = x + 0.4;
  ilhaPut(pieces, gCyl(0.02, 0.02, 0.2, 4), IRON_COLOUR, ilhaMat(lampX, height - 0.25, z));
  ilhaPut(pieces, gCone(0.12, 0.1, 8), IRON_COLOUR, ilhaMat(lampX, height - 0.36, z));
  ilhaPut(pieces, gCyl(0.11, 0.11, 0.05, 8), IRON_COLOUR, ilhaMat(lampX, height - 0.72, z));
  // The glass is 0.3 tall around `height` - 0.56, so it ends at `height` - 0.41, where the iron
  // cap begins.
  ilhaPut(glowingPieces, gCyl(0.12, 0.11, 0.3, 8), 0xffe2a0, ilhaMat(lampX, height - 0.56, z));
  ilhaHalo(areaGroup, areaIndex, lampX, height - 0.57, z, 2.4);
}

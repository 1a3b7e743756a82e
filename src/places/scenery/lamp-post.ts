import type { Group, Matrix4 } from 'three';
import { Vector3 } from 'three';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { ilhaHalo } from './halos';
import { ilhaMat, ilhaPut, type ScenePiece } from './pieces';

const WOOD_COLOUR = 0x5a3d26;
const IRON_COLOUR = 0x2b2724;
/** Position of a lamp's glass. The object is reused for each lamp. */
const glassPosition = new Vector3();

/** Adds a lantern on a post, lit at night. On the island, it stays dark until `minRepairs` repairs are finished. */
export function ilhaLampPost(
  pieces: ScenePiece[],
  glowingPieces: ScenePiece[],
  areaGroup: Group,
  ...[areaIndex, x, z, height, parentTransform, minRepairs]: [
    areaIndex: number,
    x: number,
    z: number,
    height: number,
    parentTransform?: Matrix4,
    minRepairs?: number,
  ]
): void {
  const put = (geometry: Parameters<typeof ilhaPut>[1], colour: number, dx: number, y: number) =>
    ilhaPut(
      geometry === paneGeometry() ? glowingPieces : pieces,
      geometry,
      colour,
      ilhaMat(x + dx, y, z),
      parentTransform,
    );
  put(gBox(0.16, height, 0.16), WOOD_COLOUR, 0, height / 2);
  put(gBox(0.5, 0.1, 0.1), WOOD_COLOUR, 0.2, height - 0.1);
  put(gCyl(0.02, 0.02, 0.2, 4), IRON_COLOUR, 0.4, height - 0.25);
  put(gCone(0.12, 0.1, 8), IRON_COLOUR, 0.4, height - 0.36);
  put(gCyl(0.11, 0.11, 0.05, 8), IRON_COLOUR, 0.4, height - 0.72);
  put(paneGeometry(), 0xffe2a0, 0.4, height - 0.56);
  glassPosition.set(x + 0.4, height - 0.57, z);
  if (parentTransform) glassPosition.applyMatrix4(parentTransform);
  ilhaHalo(
    areaGroup,
    areaIndex,
    glassPosition.x,
    glassPosition.y,
    glassPosition.z,
    2.4,
    undefined,
    minRepairs,
  );
}

const paneGeometry = () => gCyl(0.12, 0.11, 0.3, 8);

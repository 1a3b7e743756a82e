import type { Group, Matrix4 } from 'three';
import { Vector3 } from 'three';
import { gBox, gCone, gCyl } from '../../engine/core/shapes';
import { ilhaHalo } from './halos';
import { ilhaMat, ilhaPut, type ScenePiece } from './pieces';

const WOOD = 0x5a3d26;
const IRON = 0x2b2724;
/** Position of the glass, reused for each lamp. */
const glass = new Vector3();

/** Adds a lantern on a post. It shines at night, from stage `minStage` of the island's repair on. */
export function ilhaLampPost(
  P: ScenePiece[],
  G: ScenePiece[],
  W: Group,
  ...[a, x, z, h, base, st]: [
    a: number,
    x: number,
    z: number,
    h: number,
    base?: Matrix4,
    st?: number,
  ]
): void {
  const put = (shape: Parameters<typeof ilhaPut>[1], colour: number, dx: number, y: number) =>
    ilhaPut(shape === pane() ? G : P, shape, colour, ilhaMat(x + dx, y, z), base);
  put(gBox(0.16, h, 0.16), WOOD, 0, h / 2);
  put(gBox(0.5, 0.1, 0.1), WOOD, 0.2, h - 0.1);
  put(gCyl(0.02, 0.02, 0.2, 4), IRON, 0.4, h - 0.25);
  put(gCone(0.12, 0.1, 8), IRON, 0.4, h - 0.36);
  put(gCyl(0.11, 0.11, 0.05, 8), IRON, 0.4, h - 0.72);
  put(pane(), 0xffe2a0, 0.4, h - 0.56);
  glass.set(x + 0.4, h - 0.57, z);
  if (base) glass.applyMatrix4(base);
  ilhaHalo(W, a, glass.x, glass.y, glass.z, 2.4, undefined, st);
}

const pane = () => gCyl(0.12, 0.11, 0.3, 8);

import type { Group } from 'three';
import { add, stdMat } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco } from '../../engine/core/shapes';
import { mats } from '../../engine/models/palette';
import { ilhaMat, ilhaPut, type ScenePiece } from '../scenery/pieces';

/** Lines between two lamps: x of both ends, and z. */
const PENNANT_LINES = [
  [-18, -6, -1.1],
  [-6, 6, -1.1],
  [6, 18, -1.1],
  [-6, 6, -13.2],
] as const;

/** Height of the lines' ends in metres, above everybody's hat. */
const LINE_HEIGHT = 3.6;
/** Metres by which a line hangs lower in its middle. */
const LINE_SAG = 0.55;

const PENNANT_MATERIALS = [0xe0483c, 0xf2d04a, 0x3f9fd0, 0xf6f0e2, 0x5fb85a].map((c) =>
  stdMat(c, { emissive: c, emissiveIntensity: 0.3 }),
);

/** Calls `each` for every segment of a line, with its number, centre, length and slope. */
function forEachSegment(
  [x0, x1]: (typeof PENNANT_LINES)[number],
  each: (k: number, x: number, y: number, step: number, slope: number) => void,
): void {
  const n = Math.round((x1 - x0) / 0.55);
  const at = (t: number) => LINE_HEIGHT - 4 * LINE_SAG * t * (1 - t);
  const step = (x1 - x0) / n;
  for (let k = 0; k < n; k++) {
    const a = at(k / n);
    const b = at((k + 1) / n);
    each(k, x0 + step * (k + 0.5), (a + b) / 2, step, Math.atan2(b - a, step));
  }
}

/** Adds the lines with their pennants, and the masts that carry them. */
export function addPennants(group: Group): void {
  const cord = mats().sack;
  for (const line of PENNANT_LINES) {
    const [x0, x1, z] = line;
    for (const x of [x0, x1]) {
      add(group, gCyl(0.035, 0.05, 1.1, 6), mats().woodD, x, 3.1, z, false);
    }
    forEachSegment(line, (k, x, y, step, slope) => {
      const rope = add(group, gBox(0.6, 0.02, 0.02), cord, x, y, z, false);
      rope.rotation.z = slope;
      rope.scale.x = step / 0.58;
      if (k % 3 === 2) return; // a lamp hangs here: see `bulbs`
      const paint = PENNANT_MATERIALS[k % PENNANT_MATERIALS.length] ?? cord;
      const flag = add(group, gCone(0.2, 0.42, 3), paint, x, y - 0.18, z, false);
      flag.rotation.x = Math.PI;
      flag.scale.z = 0.15;
    });
  }
}

/** Adds small lamps between the pennants. */
export function bulbs(glow: ScenePiece[]): void {
  for (const line of PENNANT_LINES) {
    forEachSegment(line, (k, x, y) => {
      if (k % 3 === 2) ilhaPut(glow, gIco(0.085, 1), 0xffdf9a, ilhaMat(x, y - 0.1, line[2]));
    });
  }
}

/** Centre of the light that each line casts on the ground: x and z. */
export const LINE_LIGHTS = PENNANT_LINES.map(([x0, x1, z]) => [(x0 + x1) / 2, z] as const);

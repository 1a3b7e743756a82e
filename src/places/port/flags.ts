import type { Group } from 'three';
import { add, stdMat } from '../../engine/core/meshes';
import { gBox, gCone, gCyl, gIco } from '../../engine/core/shapes';
import { mats } from '../../engine/models/palette';
import { ilhaMat, ilhaPut, type ScenePiece } from '../scenery/pieces';

/** Lines of pennants between two street lamps: x of both ends, and z. */
const PENNANT_LINES = [
  [-18, -6, -1.1],
  [-6, 6, -1.1],
  [6, 18, -1.1],
  [-6, 6, -13.2],
] as const;

/** Height of the lines' ends in metres; high enough that nobody's hat touches the pennants. */
const PENNANT_LINE_END_HEIGHT = 3.6;
/** Metres by which a line hangs lower in its middle. */
const PENNANT_LINE_SAG = 0.55;

const PENNANT_MATERIALS = [0xe0483c, 0xf2d04a, 0x3f9fd0, 0xf6f0e2, 0x5fb85a].map((colour) =>
  stdMat(colour, { emissive: colour, emissiveIntensity: 0.3 }),
);

/** Calls `handleSegment` for every segment of a line, with the segment's index, centre, length and slope. */
function forEachSegment(
  [x0, x1]: (typeof PENNANT_LINES)[number],
  handleSegment: (i: number, x: number, y: number, length: number, slope: number) => void,
): void {
  const segmentCount = Math.round((x1 - x0) / 0.55);
  const heightAt = (share: number) =>
    PENNANT_LINE_END_HEIGHT - 4 * PENNANT_LINE_SAG * share * (1 - share);
  const segmentLength = (x1 - x0) / segmentCount;
  for (let i = 0; i < segmentCount; i++) {
    const startHeight = heightAt(i / segmentCount);
    const endHeight = heightAt((i + 1) / segmentCount);
    handleSegment(
      i,
      x0 + segmentLength * (i + 0.5),
      (startHeight + endHeight) / 2,
      segmentLength,
      Math.atan2(endHeight - startHeight, segmentLength),
    );
  }
}

/** Adds the lines with their pennants, and the masts that carry them. */
export function addPennants(group: Group): void {
  const ropeMaterial = mats().sack;
  for (const line of PENNANT_LINES) {
    const [x0, x1, z] = line;
    for (const x of [x0, x1]) {
      add(group, gCyl(0.035, 0.05, 1.1, 6), mats().darkWood, x, 3.1, z, false);
    }
    forEachSegment(line, (i, x, y, length, slope) => {
      const ropeSegment = add(group, gBox(0.6, 0.02, 0.02), ropeMaterial, x, y, z, false);
      ropeSegment.rotation.z = slope;
      ropeSegment.scale.x = length / 0.58;
      if (i % 3 === 2) return; // a lamp hangs here: see `addPennantLamps`
      const material = PENNANT_MATERIALS[i % PENNANT_MATERIALS.length] ?? ropeMaterial;
      const pennant = add(group, gCone(0.2, 0.42, 3), material, x, y - 0.18, z, false);
      pennant.rotation.x = Math.PI;
      pennant.scale.z = 0.15;
    });
  }
}

/** Adds small lamps between the pennants. */
export function addPennantLamps(glowingPieces: ScenePiece[]): void {
  for (const line of PENNANT_LINES) {
    forEachSegment(line, (i, x, y) => {
      if (i % 3 === 2)
        ilhaPut(glowingPieces, gIco(0.085, 1), 0xffdf9a, ilhaMat(x, y - 0.1, line[2]));
    });
  }
}

/** Centre of the lamplight on the ground under each line of pennants: x and z. */
export const PENNANT_LIGHT_CENTRES = PENNANT_LINES.map(
  ([x0, x1, z]) => [(x0 + x1) / 2, z] as const,
);

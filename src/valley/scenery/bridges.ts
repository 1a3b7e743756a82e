import { gBox, gCyl } from '../../engine/core/shapes';
import { rockGeometry } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import { VALE_PONTES, valePonteDir } from '../shape';

const PLANK_COLOURS = [0xb07a45, 0xa06c3a, 0xbc8850];
const RAIL_COLOUR = 0x8a5a33;
const POST_COLOUR = 0x6b4426;

/** Height of the arched deck, by the distance from its middle in metres. */
const bridgeDeckHeight = (distanceFromMiddle: number) =>
  0.08 + 0.25 * Math.cos((distanceFromMiddle / 2.7) * (Math.PI / 2)) ** 2;

/** Builds the three arched footbridges, with rails and stones at their ends. */
export function addBridges({ pieces, random }: Site): void {
  for (const bridge of VALE_PONTES) {
    const [flowX, flowZ] = valePonteDir(bridge);
    // in the bridge's coordinates, x points across the stream and z along it
    const bridgeTransform = ilhaMat(bridge.x, 0, bridge.z, 1, 1, 1, 0, Math.atan2(flowX, flowZ));
    for (let i = 0; i < 9; i++) {
      const x = 0.58 * (i - 4);
      const slope = Math.atan((bridgeDeckHeight(x + 0.1) - bridgeDeckHeight(x - 0.1)) / 0.2);
      const plankTransform = ilhaMat(x, bridgeDeckHeight(x), 0, 1, 1, 1, 0, 0, slope);
      ilhaPut(
        pieces,
        gBox(0.53, 0.1, 3),
        ilhaTint(PLANK_COLOURS[i % 3] as number, random, 0.05),
        plankTransform,
        bridgeTransform,
      );
    }
    for (const side of [-1, 1]) {
      const z = 1.45 * side;
      for (let i = 0; i < 6; i++) {
        const startX = 0.9 * (i - 3);
        const endX = 0.9 * (i - 2);
        for (const railHeight of [0.95, 0.55]) {
          const railEnds = [
            startX,
            bridgeDeckHeight(startX) + railHeight,
            z,
            endX,
            bridgeDeckHeight(endX) + railHeight,
            z,
          ] as const;
          ilhaBeam(
            pieces,
            gCyl(1, 1, 1, 6),
            RAIL_COLOUR,
            ...railEnds,
            railHeight > 0.9 ? 0.075 : 0.045,
            bridgeTransform,
          );
        }
        const beamEnds = [
          startX,
          bridgeDeckHeight(startX) - 0.12,
          z,
          endX,
          bridgeDeckHeight(endX) - 0.12,
          z,
        ] as const;
        ilhaBeam(pieces, gBox(1, 1, 1), POST_COLOUR, ...beamEnds, 0.16, bridgeTransform);
      }
      for (const x of [-2.7, 0, 2.7]) {
        ilhaPut(
          pieces,
          gBox(0.16, 1.25, 0.16),
          POST_COLOUR,
          ilhaMat(x, bridgeDeckHeight(x) + 0.45, z),
          bridgeTransform,
        );
        ilhaPut(
          pieces,
          gCyl(0.04, 0.13, 0.14, 6),
          RAIL_COLOUR,
          ilhaMat(x, bridgeDeckHeight(x) + 1.13, z),
          bridgeTransform,
        );
      }
      for (const x of [-2.9, 2.9]) {
        const stoneTransform = ilhaMat(x, 0.06, z + 0.35 * side, 0.5, 0.4, 0.46, 0, 6 * random());
        ilhaPut(
          pieces,
          rockGeometry(),
          ilhaTint(0xa39c90, random),
          stoneTransform,
          bridgeTransform,
        );
      }
    }
  }
}

import { gBox, gCyl } from '../../engine/core/shapes';
import { rockShape } from '../../engine/world/wild-shapes';
import { ilhaBeam, ilhaMat, ilhaPut, ilhaTint } from '../../places/scenery/pieces';
import type { Site } from '../../places/scenery/site';
import { VALE_PONTES, valePonteDir } from '../shape';

const PLANKS = [0xb07a45, 0xa06c3a, 0xbc8850];
const RAIL = 0x8a5a33;
const POST = 0x6b4426;

/** Height of the arched deck, by the distance from its middle in metres. */
const deckHeight = (across: number) => 0.08 + 0.25 * Math.cos((across / 2.7) * (Math.PI / 2)) ** 2;

/** Builds the three arched footbridges, with rails and stones at their ends. */
export function addBridges({ P, r }: Site): void {
  for (const bridge of VALE_PONTES) {
    const [ux, uz] = valePonteDir(bridge);
    // in the bridge's coordinates, x points across the stream and z along it
    const base = ilhaMat(bridge.x, 0, bridge.z, 1, 1, 1, 0, Math.atan2(ux, uz));
    for (let k = 0; k < 9; k++) {
      const x = 0.58 * (k - 4);
      const slope = Math.atan((deckHeight(x + 0.1) - deckHeight(x - 0.1)) / 0.2);
      const at = ilhaMat(x, deckHeight(x), 0, 1, 1, 1, 0, 0, slope);
      ilhaPut(P, gBox(0.53, 0.1, 3), ilhaTint(PLANKS[k % 3] as number, r, 0.05), at, base);
    }
    for (const side of [-1, 1]) {
      const z = 1.45 * side;
      for (let k = 0; k < 6; k++) {
        const from = 0.9 * (k - 3);
        const to = 0.9 * (k - 2);
        for (const high of [0.95, 0.55]) {
          const ends = [from, deckHeight(from) + high, z, to, deckHeight(to) + high, z] as const;
          ilhaBeam(P, gCyl(1, 1, 1, 6), RAIL, ...ends, high > 0.9 ? 0.075 : 0.045, base);
        }
        const beam = [from, deckHeight(from) - 0.12, z, to, deckHeight(to) - 0.12, z] as const;
        ilhaBeam(P, gBox(1, 1, 1), POST, ...beam, 0.16, base);
      }
      for (const x of [-2.7, 0, 2.7]) {
        ilhaPut(P, gBox(0.16, 1.25, 0.16), POST, ilhaMat(x, deckHeight(x) + 0.45, z), base);
        ilhaPut(P, gCyl(0.04, 0.13, 0.14, 6), RAIL, ilhaMat(x, deckHeight(x) + 1.13, z), base);
      }
      for (const x of [-2.9, 2.9]) {
        const stone = ilhaMat(x, 0.06, z + 0.35 * side, 0.5, 0.4, 0.46, 0, 6 * r());
        ilhaPut(P, rockShape(), ilhaTint(0xa39c90, r), stone, base);
      }
    }
  }
}

import { mulberry32 } from '../engine/core/random';
import {
  VALE_CASAS,
  VALE_LAGOA,
  VALE_MURO_Z,
  VALE_POCO,
  VALE_PONTES,
  VALE_PRACA,
  VALE_RIO_W,
  VALE_RX,
  VALE_RZ,
  VALE_SERRA,
  VALE_T,
  valeE,
  valeEll,
  valeRioD,
  valeTrilhaD,
} from './shape';

type Vein = readonly [kind: string, x: number, z: number];

const veinsOf = (kind: string, ...positions: readonly (readonly [number, number])[]): Vein[] =>
  positions.map(([x, z]) => [kind, x, z]);

const STONE_COUNT = 24;
/** Maximum number of random positions that are tried for the ordinary stones. */
const MAX_STONE_ATTEMPTS = 4000;

/**
 * The valley's veins, in its own coordinates: gems at the ridge's foot and in the woods, then ordinary stones
 * everywhere. Saved games identify a vein by its index.
 */
export const valleyVeins: readonly Vein[] = addStones([
  ...veinsOf('ametista', [-14, -38], [16, -37.5], [-26, -33], [27, -33], [-42, -26], [45, -14]),
  ...veinsOf('esmeralda', [-20, -36], [22, -35.5], [-50, -18], [52, -6]),
  ...veinsOf('safira', [-8, -39.5], [9, -39.5]),
  ...veinsOf('ouro', [-33, -29], [36, -27]),
  ...veinsOf('pedra', [-30, -22], [40, -20]),
]);

function addStones(veins: Vein[]): Vein[] {
  const random = mulberry32(512);
  const drawCoordinate = (halfSize: number) =>
    Math.round(10 * (2 * random() - 1) * halfSize * 0.85) / 10;
  const finalCount = veins.length + STONE_COUNT;
  for (let attempt = 0; attempt < MAX_STONE_ATTEMPTS && veins.length < finalCount; attempt++) {
    const x = drawCoordinate(VALE_RX);
    const z = drawCoordinate(VALE_RZ);
    const isWithin = (point: { x: number; z: number }, distance: number) =>
      Math.hypot(x - point.x, z - point.z) < distance;
    const isTaken =
      valeE(x, z) > 0.82 ||
      valeRioD(x, z) < VALE_RIO_W + 2.6 ||
      valeTrilhaD(x, z) < 2.6 ||
      valeEll(x, z, VALE_LAGOA) < 1.45 ||
      valeEll(x, z, VALE_POCO) < 1.5 ||
      valeEll(x, z, VALE_SERRA) < 1.2 ||
      isWithin(VALE_PRACA, 16) ||
      (Math.abs(x - VALE_T.x) < 12 && z > 26) ||
      z > VALE_MURO_Z + 8 ||
      VALE_PONTES.some((bridge) => isWithin(bridge, 5)) ||
      VALE_CASAS.some((house) => isWithin(house, 6)) ||
      veins.some(([, veinX, veinZ]) => Math.hypot(x - veinX, z - veinZ) <= 6);
    if (!isTaken) veins.push(['pedra', x, z]);
  }
  return veins;
}

import { clamp } from '../../engine/core/maths';
import type { Site } from '../../places/scenery/site';
import { mixColours } from '../../places/scenery/site';
import { makeSoil } from '../../places/scenery/soil';
import { makeWater } from '../../places/scenery/water';
import {
  VALE_MURO_Z,
  VALE_PRACA,
  VALE_SERRA,
  VALE_T,
  valeE,
  valeEll,
  valeNoTunel,
  valeTrilhaD,
} from '../shape';
import type { ValleyTree } from '../trees';
import { bankDistance } from './streams';

/** The valley is surrounded by the sea only north of this z. South of it lies the farm's side of the mountain. */
const FARM_SIDE_Z = 46;

/** Distance in metres from the shore; positive in the sea. */
const offshoreDistance = (x: number, z: number) =>
  Math.min(60 * (valeE(x, z) - 1), FARM_SIDE_Z - z);

/**
 * How deep a point is inside the tunnel, 0 to 1. Further inside, the ground is darker, and the path is wider, until it
 * reaches the rock on both sides.
 */
const depthInTunnel = (x: number, z: number) =>
  clamp(Math.min((z - VALE_T.z0) / 3, (6 - Math.abs(x - VALE_T.x)) / 2), 0, 1);

const pathDistance = (x: number, z: number) =>
  Math.min(
    valeTrilhaD(x, z) - 1.25,
    Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) - 6.6,
    valeNoTunel(x, z) ? Math.abs(x - VALE_T.x) - 2.4 - 3.6 * depthInTunnel(x, z) : 9,
  );

/**
 * Distance in metres from the edge of the grass: positive on the grass, negative on the beach. In the south, at the
 * mountain's wall, there is no beach.
 */
const distanceIntoGrass = (x: number, z: number) =>
  Math.max(60 * (0.9 - valeE(x, z)), z > VALE_MURO_Z ? (z - VALE_MURO_Z) * 1.5 : -99);

/** Builds the ground with its paths, and the sea around it. */
export function addLand(site: Site, trees: readonly ValleyTree[]) {
  const darknessAt = (x: number, z: number) => {
    let darkness = 0.7 * clamp(1.6 - valeEll(x, z, VALE_SERRA), 0, 0.3);
    for (const tree of trees) {
      const squaredDistance = (x - tree.x) ** 2 + (z - tree.z) ** 2;
      if (squaredDistance < 9) darkness += 0.2 * (1 - Math.sqrt(squaredDistance) / 3);
    }
    return Math.min(0.5, darkness) + 1.3 * depthInTunnel(x, z);
  };
  site.addObjects(
    makeSoil({
      x: [0, 100],
      z: [4, 84],
      cells: [170, 150],
      waterlineHeight: -0.3,
      offshoreDistance,
      distanceIntoGrass,
      pathDistance,
      treeShade: darknessAt,
      distanceIntoRiver: (x, z) => Math.min(bankDistance(x, z), 60 * (1.01 - valeE(x, z))),
      colours: {
        grass: 0x74b84c,
        dry: 0x98cc5c,
        dirt: 0xcfae74,
        sand: 0xf0d99a,
        wet: 0xd9be82,
        rim: 0x8f8a5e,
      },
    }),
  );
  const sea = makeWater({
    size: [420, 360],
    cells: [100, 86],
    centre: [0, -0.3, 0],
    waveHeight: 0.06,
    offshoreDistance,
    colour: (x, z) => {
      const distance = 60 * (valeE(x, z) - 1);
      return distance < 14
        ? mixColours(0x4fd8cf, 0x2fa8d0, distance / 14)
        : mixColours(0x2fa8d0, 0x1d6fb0, (distance - 14) / 50);
    },
  });
  site.addObjects(sea.mesh);
  return sea;
}

import type { Ground } from '../../places/inner/areas';
import type { Life } from '../../places/scenery/life';
import { blend, siteOn } from '../../places/scenery/site';
import { openSky } from '../../places/scenery/sky';
import { makeSoil } from '../../places/scenery/soil';
import { makeWater } from '../../places/scenery/water';
import {
  VALE_LAGOA,
  VALE_POCO,
  VALE_PRACA,
  VALE_RIO_W,
  valeE,
  valeEll,
  valeRioD,
  valeTrilhaD,
} from '../shape';
import { valeVilaMonta } from '../village/village';

/** The valley is built once, the same on every device. */
export function valeMonta(ground: Ground, a: number): Life {
  const site = siteOn(ground, a, 2026);
  site.add(
    makeSoil({
      ...{ x: [0, 90], z: [0, 76], cells: [130, 110], level: -0.3, out: wet },
      grass: (x, z) => 60 * (0.92 - valeE(x, z)),
      path: (x, z) =>
        Math.min(valeTrilhaD(x, z) - 1.4, Math.hypot(x - VALE_PRACA.x, z - VALE_PRACA.z) - 7),
      colours: { grass: 0x7cc25a, dry: 0x9ccc62, dirt: 0xc9a66b, sand: 0xf0d99a, wet: 0xd9be82 },
    }),
  );
  const sea = makeWater({
    ...{ size: [420, 360], cells: [100, 86], at: [0, -0.3, 0], amp: 0.06, out: wet },
    colour: (x, z) => blend(0x4fd8cf, 0x1d6fb0, (valeE(x, z) - 1) * 1.6),
  });
  site.add(sea.mesh);
  site.finish();
  valeVilaMonta(ground, a);
  return {
    light: (night) => {
      openSky(a, night, { hemi: [0.95, 0.4] });
      sea.shine(night);
    },
    frame: (dt) => sea.roll(dt),
  };
}

/** Metres into the water: the sea, the streams, the lagoon and the pool. */
const wet = (x: number, z: number) =>
  Math.max(
    60 * (valeE(x, z) - 1),
    VALE_RIO_W - valeRioD(x, z),
    VALE_LAGOA.rz * (1 - valeEll(x, z, VALE_LAGOA)),
    VALE_POCO.rz * (1 - valeEll(x, z, VALE_POCO)),
  );

import { between } from '../../engine/core/random';
import { audio, tone } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import type { AreaDef, Ground } from '../../places/inner/areas';
import { veins } from '../../places/mine/vein-models';
import type { Life } from '../../places/scenery/life';
import { lampPools } from '../../places/scenery/pools';
import { siteOn } from '../../places/scenery/site';
import { openSky } from '../../places/scenery/sky';
import { openSun } from '../../places/scenery/sun';
import { nowAndThen } from '../../places/scenery/water';
import { valeNoTunel } from '../shape';
import type { valleyGrowth } from '../trees';
import { LINO, VV } from '../village/residents';
import { valeVilaMonta } from '../village/village';
import { bridges } from './bridges';
import { clouds, SMOKE } from './clouds';
import { cover, lilies, pebbles } from './cover';
import { fireflies } from './fireflies';
import { glints } from './glints';
import { flyKite } from './kite';
import { land } from './land';
import { valeMapa } from './map';
import { ridge, wall } from './mountains';
import { streams } from './streams';
import { STONES, trades } from './trades';
import { gate, tunnel } from './tunnel';
import { DOORSTEPS, LAMPS, OUTLETS, village } from './village';
import { splashRocks, waterfall } from './waterfall';
import { woods } from './woods';

/** Waits for the browser to draw a frame, so that the game doesn't freeze while the valley is built. */
const breath = () => new Promise<void>((go) => setTimeout(go));

/** Builds the valley's scenery. It is the same on every device. */
export async function valeMonta(
  ground: Ground,
  a: number,
  { arvores, palmas }: ReturnType<typeof valleyGrowth>,
): Promise<Life & Pick<AreaDef, 'picture'>> {
  const site = siteOn(ground, a, 2026);
  const sea = land(site, arvores);
  await breath();
  const water = streams();
  site.add(water.mesh);
  await breath();
  pebbles(site);
  ridge(site);
  wall(site);
  tunnel(site);
  bridges(site);
  village(site);
  trades(site);
  await breath();
  woods(site, arvores, palmas);
  cover(site);
  lilies(site);
  splashRocks(site);
  const flies = fireflies(site);
  await breath();
  site.finish();
  await breath();
  valeVilaMonta(ground, a);
  veins(ground, a);

  const falls = waterfall(ground.group);
  const smoke = clouds(ground.group, OUTLETS, SMOKE);
  const sparks = glints(ground.group, STONES);
  const lino = VV.npcs[LINO];
  const kite = lino && flyKite(ground.group, lino.hand);
  const sun = openSun(ground.group, { half: 34, day: 0.5, along: true });
  const pools = lampPools(ground.group, [...LAMPS, ...DOORSTEPS]);
  let dark = 0;
  const birds = nowAndThen(3, 9, () => {
    const { x, z } = ground.group.position;
    if (dark < 0.5 && !valeNoTunel(player.pos.x - x, player.pos.z - z)) chirp();
  });
  const lintel = gate(ground.group);
  await breath();
  return {
    picture: valeMapa(),
    light: (night, eve) => {
      dark = night;
      openSky(a, night, { hemi: [0.5, 0.34], rooms: [0.06, 0.22] });
      sun(night, eve);
      pools(night);
      sea.shine(night);
      water.shine(night);
      falls.shine(night);
      flies.shine(night);
      smoke.shine(night);
    },
    frame: (dt) => {
      sea.roll(dt);
      water.run();
      falls.fall(dt);
      smoke.rise();
      sparks();
      kite?.();
      flies.dance();
      birds(dt);
      lintel(dt);
    },
  };
}

function chirp() {
  const f = between(2200, 3100);
  tone(f, 0.1, 'sine', 0.012, 1.25 * f, 0, audio.amb);
  tone(1.2 * f, 0.09, 'sine', 0.01, 1.4 * f, 0.12, audio.amb);
}

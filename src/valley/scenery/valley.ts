import { randomBetween } from '../../engine/core/random';
import { audio, tone } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import type { AreaDef, Ground } from '../../places/inner/areas';
import { addVeinModels } from '../../places/mine/vein-models';
import type { Life } from '../../places/scenery/life';
import { addLampLight } from '../../places/scenery/pools';
import { startSite } from '../../places/scenery/site';
import { updateSky } from '../../places/scenery/sky';
import { addSun } from '../../places/scenery/sun';
import { atRandomIntervals } from '../../places/scenery/water';
import { valeNoTunel } from '../shape';
import type { growValley } from '../trees';
import { LINO, VV } from '../village/residents';
import { valeVilaMonta } from '../village/village';
import { addBridges } from './bridges';
import { createClouds, SMOKE } from './clouds';
import { addLilies, addPebbles, addPlants } from './cover';
import { createFireflies } from './fireflies';
import { createGlints } from './glints';
import { flyKite } from './kite';
import { addLand } from './land';
import { valeMapa } from './map';
import { addMountainWall, addRidge } from './mountains';
import { createStreams } from './streams';
import { addWorkplaces, SPARKLING_GEMS } from './trades';
import { addGate, addTunnel } from './tunnel';
import { addVillage, DOORSTEPS, LANTERNS, SMOKE_OUTLETS } from './village';
import { addSplashRocks, createWaterfall } from './waterfall';
import { addWoods } from './woods';

/** Waits for the browser to draw a frame, so that the game doesn't freeze while the valley is built. */
const waitForFrame = () => new Promise<void>((go) => setTimeout(go));

/** Builds the valley's scenery. It is the same on every device. */
export async function valeMonta(
  ground: Ground,
  a: number,
  { arvores, palmas }: ReturnType<typeof growValley>,
): Promise<Life & Pick<AreaDef, 'picture'>> {
  const site = startSite(ground, a, 2026);
  const sea = addLand(site, arvores);
  await waitForFrame();
  const water = createStreams();
  site.add(water.mesh);
  await waitForFrame();
  addPebbles(site);
  addRidge(site);
  addMountainWall(site);
  addTunnel(site);
  addBridges(site);
  addVillage(site);
  addWorkplaces(site);
  await waitForFrame();
  addWoods(site, arvores, palmas);
  addPlants(site);
  addLilies(site);
  addSplashRocks(site);
  const flies = createFireflies(site);
  await waitForFrame();
  site.finish();
  await waitForFrame();
  valeVilaMonta(ground, a);
  addVeinModels(ground, a);

  const falls = createWaterfall(ground.group);
  const smoke = createClouds(ground.group, SMOKE_OUTLETS, SMOKE);
  const sparks = createGlints(ground.group, SPARKLING_GEMS);
  const lino = VV.npcs[LINO];
  const kite = lino && flyKite(ground.group, lino.hand);
  const sun = addSun(ground.group, { half: 34, day: 0.5, along: true });
  const pools = addLampLight(ground.group, [...LANTERNS, ...DOORSTEPS]);
  let dark = 0;
  const birds = atRandomIntervals(3, 9, () => {
    const { x, z } = ground.group.position;
    if (dark < 0.5 && !valeNoTunel(player.pos.x - x, player.pos.z - z)) playChirp();
  });
  const lintel = addGate(ground.group);
  await waitForFrame();
  return {
    picture: valeMapa(),
    light: (night, eve) => {
      dark = night;
      updateSky(a, night, { hemi: [0.5, 0.34], rooms: [0.06, 0.22] });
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

function playChirp() {
  const f = randomBetween(2200, 3100);
  tone(f, 0.1, 'sine', 0.012, 1.25 * f, 0, audio.amb);
  tone(1.2 * f, 0.09, 'sine', 0.01, 1.4 * f, 0.12, audio.amb);
}

/*
 * Assembles the valley in stages and returns its map picture with two callbacks. Scenery is first
 * added to a shared site, which is then finished; the residents, waterfall, smoke, glints, kite
 * and lights follow on the area's group. Several builders return handles, which the callbacks
 * keep: updateLight passes the time of day on to them, and animate advances the moving parts.
 * Between stages the function yields to the browser, so callers must await it before they use the
 * result.
 */
import { randomBetween } from '../../engine/core/random';
import { audio, tone } from '../../engine/sound/audio';
import { player } from '../../farm/player';
import type { AreaContents, BuiltArea } from '../../places/inner/areas';
import { addVeinModels } from '../../places/mine/vein-models';
import { addLampLightDiscs } from '../../places/scenery/pools';
import { startSite } from '../../places/scenery/site';
import { updateSky } from '../../places/scenery/sky';
import { addSun } from '../../places/scenery/sun';
import { atRandomIntervals } from '../../places/scenery/water';
import { valeNoTunel } from '../shape';
import type { createPlantsAndColliders } from '../trees';
import { LINO_INDEX, VV } from '../village/residents';
import { valeVilaMonta } from '../village/village';
import { addBridges } from './bridges';
import { createPuffs, SMOKE_STYLE } from './clouds';
import { createFireflies } from './fireflies';
import { createGlints } from './glints';
import { flyKite } from './kite';
import { addLand } from './land';
import { valeMapa } from './map';
import { addMountainWall, addRidge } from './mountains';
import { addLilies, addPebbles, addPlants } from './plants';
import { createStreams } from './streams';
import { addTunnel, addTunnelFrame } from './tunnel';
import { addVillage, DOORSTEP_POSITIONS, LANTERN_POSITIONS, SMOKE_SOURCES } from './village';
import { addSplashRocks, createWaterfall } from './waterfall';
import { addWoods } from './woods';
import { addWorkplaces, SPARKLING_GEMS } from './workplaces';

/** Lets the browser draw a frame, so that the game doesn't freeze while the valley is built. */
const waitForFrame = () => new Promise<void>((resolve) => setTimeout(resolve));

/** Builds the valley's scenery. Its random generator has a fixed seed, so it looks the same on every device. */
export async function valeMonta(
  areaContents: AreaContents,
  areaIndex: number,
  { trees, palms }: ReturnType<typeof createPlantsAndColliders>,
): Promise<BuiltArea> {
  // The builders draw from this site's random generator one after another. Adding, removing or
  // reordering a call therefore changes the look of what is built after it, even if that code is
  // the same.
  const site = startSite(areaContents, areaIndex, 2026);
  const sea = addLand(site, trees);
  await waitForFrame();
  const streams = createStreams();
  site.addObjects(streams.mesh);
  await waitForFrame();
  addPebbles(site);
  addRidge(site);
  addMountainWall(site);
  addTunnel(site);
  addBridges(site);
  addVillage(site);
  addWorkplaces(site);
  await waitForFrame();
  addWoods(site, trees, palms);
  addPlants(site);
  addLilies(site);
  addSplashRocks(site);
  const fireflies = createFireflies(site);
  await waitForFrame();
  // Builders that add pieces to the site have to run before this call.
  site.finish();
  await waitForFrame();
  valeVilaMonta(areaContents, areaIndex);
  addVeinModels(areaContents, areaIndex);

  const waterfall = createWaterfall(areaContents.group);
  const smoke = createPuffs(areaContents.group, SMOKE_SOURCES, SMOKE_STYLE);
  const sparkleGems = createGlints(areaContents.group, SPARKLING_GEMS);
  const lino = VV.residents[LINO_INDEX];
  // Stays undefined if there is no resident at LINO_INDEX, and animate then skips the kite.
  const updateKite = lino && flyKite(areaContents.group, lino.hand);
  const updateSun = addSun(areaContents.group, { shadowReach: 34, day: 0.5, followsPlayer: true });
  const updateLampLight = addLampLightDiscs(areaContents.group, [
    ...LANTERN_POSITIONS,
    ...DOORSTEP_POSITIONS,
  ]);
  // Shared by the two callbacks: updateLight writes it and the chirps read it. Until the first
  // update it counts as day.
  let darkness = 0;
  // A chirp that falls at night or in the tunnel is dropped, not postponed. The player's position
  // is in world coordinates, so the group's position is subtracted first: with the group at x =
  // 500 and the player at 460, the test receives -40.
  const chirpSometimes = atRandomIntervals(3, 9, () => {
    const { x, z } = areaContents.group.position;
    if (darkness < 0.5 && !valeNoTunel(player.pos.x - x, player.pos.z - z)) playChirp();
  });
  const updateTunnelFrame = addTunnelFrame(areaContents.group);
  await waitForFrame();
  return {
    picture: valeMapa(),
    // Besides lighting the scene, this stores the darkness that silences the birds from 0.5
    // upwards.
    updateLight: (night, evening) => {
      darkness = night;
      updateSky(areaIndex, night, { hemi: [0.5, 0.34], pointLights: [0.06, 0.22] });
      updateSun(night, evening);
      updateLampLight(night);
      sea.dimAtNight(night);
      streams.setNight(night);
      waterfall.setNight(night);
      fireflies.setNight(night);
      smoke.setDarkness(night);
    },
    // Meant to run in each frame; the tunnel frame, for example, uses dt to fade at a steady pace.
    animate: (dt) => {
      sea.moveWaves(dt);
      waterfall.playRoar(dt);
      sparkleGems();
      updateKite?.();
      fireflies.animate();
      chirpSometimes(dt);
      updateTunnelFrame(dt);
    },
  };
}

/**
 * Every pitch is a multiple of one random frequency, so the chirp varies in height but keeps its
 * shape. At 2400 the first tone gets 2400 and 3000, the second 2880 and 3360. This randomness
 * doesn't come from the site's generator, so it can't alter the scenery.
 */
function playChirp() {
  const frequency = randomBetween(2200, 3100);
  tone(frequency, 0.1, 'sine', 0.012, 1.25 * frequency, 0, audio.amb);
  tone(1.2 * frequency, 0.09, 'sine', 0.01, 1.4 * frequency, 0.12, audio.amb);
}

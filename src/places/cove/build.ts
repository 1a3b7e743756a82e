import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { distanceToPath } from '../../engine/core/points';
import { randomBetween } from '../../engine/core/random';
import { gCyl } from '../../engine/core/shapes';
import { audio, tone } from '../../engine/sound/audio';
import { type AreaContents, areaToWorld, type BuiltArea } from '../inner/areas';
import { ilha } from '../island/island';
import { boatClickArea } from '../scenery/boats';
import { ilhaTint } from '../scenery/pieces';
import { addLampLightDiscs } from '../scenery/pools';
import { mixColours, type Site, startSite } from '../scenery/site';
import { updateSky } from '../scenery/sky';
import { makeSoil } from '../scenery/soil';
import { addSun } from '../scenery/sun';
import { ilhaTonico, updateWaitingCharacter } from '../scenery/tonico';
import { atRandomIntervals, makeWater, playWaveSound } from '../scenery/water';
import { DOOR_LAMP_POSITIONS, furnishClearing } from './clearing';
import { buildOldPier, PIER_LAMP_POSITIONS } from './pier';
import { buildSecretDoor } from './secret-door';
import { plantWoods } from './woods';

/** Returns z of the shoreline at this x. At both ends of the bay the beach curves out into the water. */
const ilhaShore = (x: number) =>
  -10.2 - 0.4 * Math.sin(0.45 * x + 1) - 0.35 * Math.max(0, Math.abs(x) - 11) ** 2;

/** Builds the hidden cove: a bay surrounded by woods, an old pier, and grandfather's boat. */
export function ilhaBuildCais(areaContents: AreaContents, areaIndex: number): BuiltArea {
  const coveSite = startSite(areaContents, areaIndex, 5151);
  buildLand(coveSite);
  plantWoods(coveSite);
  buildSecretDoor(coveSite);
  furnishClearing(coveSite);
  const boat = buildOldPier(coveSite);
  const tonico = ilhaTonico(areaContents.group, -0.65, -19.4, 0);
  tonico.root.position.y = 0.02;
  ilha.coveTonico = tonico;
  coveSite.addCollider(-0.65, -19.4, 0.45);
  coveSite.finish();

  const sea = makeWater({
    size: [150, 190],
    cells: [50, 64],
    centre: [0, -0.24, -101],
    waveHeight: 0.05,
    waveFrequency: 0.3,
    offshoreDistance: distanceToLand,
    colour: (_x, z) => mixColours(0x6cc8bc, 0x2a7ea6, (-z - 11) / 22),
  });
  coveSite.addObjects(sea.mesh);
  const updateSun = addSun(areaContents.group, { z: -10, shadowReach: 30, day: 0.52 });
  const updateLampLight = addLampLightDiscs(areaContents.group, [
    ...PIER_LAMP_POSITIONS,
    ...DOOR_LAMP_POSITIONS,
  ]);

  areaContents.spots.push(
    {
      id: 'saida',
      ...areaToWorld(areaIndex, 0, 8.7),
      radius: 1.5,
      label: 'Porta secreta',
      hint: 'Voltar para a fazenda',
    },
    {
      id: 'ilha_barco',
      ...areaToWorld(areaIndex, 1.6, -21.5),
      radius: 2.4,
      label: 'Barco do vovô',
      hint: 'Navegar até a ilha',
      body: boatClickArea(areaToWorld(areaIndex, boat.position.x, boat.position.z)),
    },
  );

  const playWaves = atRandomIntervals(2.6, 4.6, () => playWaveSound(0.02, 360));
  const playBirds = atRandomIntervals(2.5, 7.5, playBirdsong);
  return {
    updateLight: (night, evening) => {
      // with more light, the grass would seem to glow at night
      updateSky(areaIndex, night, { hemi: [0.48, 0.24], pointLights: [0.06, 0.24] });
      updateSun(night, evening);
      updateLampLight(night);
      sea.dimAtNight(night);
    },
    animate: (dt) => {
      const time = game.time;
      sea.moveWaves(dt);
      boat.position.y = -0.18 + 0.04 * Math.sin(1.2 * time);
      boat.rotation.z = 0.025 * Math.sin(time);
      updateWaitingCharacter(tonico, dt);
      playWaves(dt);
      playBirds(dt);
    },
  };
}

/** Returns the distance over water to the nearest land, in metres; negative on land. */
function distanceToLand(x: number, z: number): number {
  const beachDistance = (ilhaShore(x) - z) / Math.hypot(1, 0.7 * Math.max(0, Math.abs(x) - 11));
  const sideDistance = 16.3 - Math.abs(x) + 0.5 * Math.sin(0.5 * z + x);
  const farShoreDistance = z + 52 + 0.8 * Math.sin(0.4 * x);
  const bayMouthDistance = 5.6 - Math.abs(x - 0.8) + 0.5 * Math.sin(0.6 * z);
  const openSeaDistance = -90 - z + 3 * Math.sin(0.1 * x);
  return Math.max(
    Math.min(beachDistance, sideDistance, Math.max(farShoreDistance, bayMouthDistance)),
    openSeaDistance,
  );
}

/** Points of the trail from the door to the pier, as [x, z]. */
const TRAIL_POINTS = [
  [0, 12],
  [0.2, 5],
  [-0.5, 1.5],
  [0.3, -2],
  [0, -6.8],
] as const;

function buildLand({ addObjects, addPiece, random, randomBetween: seededRandomBetween }: Site) {
  const soilMesh = makeSoil({
    x: [0, 70],
    z: [-12, 85],
    cells: [120, 150],
    waterlineHeight: -0.24,
    offshoreDistance: distanceToLand,
    distanceIntoGrass: (x, z) =>
      Math.min(z + 4.4 - 0.6 * Math.sin(0.6 * x), -distanceToLand(x, z) - 1),
    pathDistance: (x, z) => distanceToPath(x, z, TRAIL_POINTS) - 0.95,
    treeShade: (x, z) => clamp((Math.hypot(x / 14, (z + 0.5) / 9.5) - 0.85) * 2.5, 0, 1),
    colours: { grass: 0x6fae4f, dry: 0x86c05c, dirt: 0xa58d5e, sand: 0xe6d3a0, wet: 0xbfa673 },
  });
  addObjects(soilMesh);
  for (let i = 0; i < 8; i++) {
    const stoneSize = seededRandomBetween(0.3, 0.42);
    const position = [i % 2 ? 0.35 : -0.3, 0, 3.9 + 0.85 * i] as const;
    addPiece(
      gCyl(1, 1.08, 0.05, 8),
      ilhaTint(0xa09a8a, random),
      ...position,
      stoneSize,
      1,
      0.8 * stoneSize,
      0,
      6 * random(),
    );
  }
}

/** Plays the song of a small bird. */
function playBirdsong() {
  const frequency = randomBetween(1800, 2700);
  tone(frequency, 0.14, 'sine', 0.014, 1.3 * frequency, 0, audio.sfx);
  tone(1.15 * frequency, 0.12, 'sine', 0.011, 1.5 * frequency, 0.16, audio.sfx);
}

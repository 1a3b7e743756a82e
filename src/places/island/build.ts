/*
 * Assembles the island once and returns the two callbacks that keep it going, one for light and
 * one for movement. Fixed scenery goes through a `Site`, which is finished before the repairs,
 * sea, sun and lamp light are added. Soil and water take the same shore distance function, so land
 * and sea agree on where the shoreline runs. The clickable spots are pushed into the area's
 * contents, and the movement callback keeps Tonico's spot in step with him. It also drives the net
 * and the catch, which keep their own state in other modules.
 */
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { distanceToPath } from '../../engine/core/points';
import { setFields } from '../../engine/core/set';
import { gCyl } from '../../engine/core/shapes';
import { type AreaContents, areaToWorld, type BuiltArea } from '../inner/areas';
import { boatClickArea } from '../scenery/boats';
import { addGulls, playGullCry } from '../scenery/gulls';
import { ilhaTint } from '../scenery/pieces';
import { addLampLightDiscs } from '../scenery/pools';
import { mixColours, type Site, startSite } from '../scenery/site';
import { updateSky } from '../scenery/sky';
import { makeSoil } from '../scenery/soil';
import { addSun } from '../scenery/sun';
import { ilhaTonico, updateWaitingCharacter } from '../scenery/tonico';
import { atRandomIntervals, makeWater, playWaveSound } from '../scenery/water';
import { worksFrame } from './animate-repairs';
import { addBeachDetails } from './beach';
import { ilhaRedeFrame } from './cast-net';
import { ilhaPescFrame } from './catch';
import { addChest } from './chest';
import { addWalkingCrab } from './crab';
import {
  addOldBoat,
  addTorches,
  BEACH_LAMP_POSITION,
  buildHutBase,
  OLD_BOAT_POSITION,
  TORCH_POSITIONS,
} from './homestead';
import { ilha, ilhaObra, LAST_REPAIR } from './island';
import { ilhaBuildObra } from './repair/works';
import {
  addPalms,
  addRocksAndPlants,
  ISLAND_CENTRE_Z,
  ISLAND_HALF_LENGTH_X,
  ISLAND_HALF_LENGTH_Z,
  shoreDistanceFactor,
} from './shore';

/** Builds grandfather's island: a beach with palms, his hut, his chest, and his boat pulled up on the sand. */
export function ilhaBuildIlha(areaContents: AreaContents, areaIndex: number): BuiltArea {
  const site = startSite(areaContents, areaIndex, 8080);
  buildLand(site);
  addPalms(site);
  addRocksAndPlants(site);
  addBeachDetails(site);
  buildHutBase(site);
  addTorches(site);
  addChest(site);
  addOldBoat(site);
  // The angle points from (3.6, 3.3) towards (1.6, 5), measured from +z: atan2(-2, 1.7) is about
  // -0.87 radians. The same position is repeated for the collider and the spot below, so change
  // all of them together.
  const tonico = ilhaTonico(areaContents.group, 3.6, 3.3, Math.atan2(1.6 - 3.6, 5 - 3.3));
  ilha.islandTonico = tonico;
  site.addCollider(3.6, 3.3, 0.45);
  site.finish();
  ilhaBuildObra(areaContents, areaIndex);
  ilhaObra(ilha.stage);

  const sea = makeWater({
    size: [420, 420],
    cells: [80, 80],
    centre: [0, -0.3, -6],
    waveHeight: 0.12,
    offshoreDistance: distanceFromShore,
    // The colour uses a plain ellipse and leaves out the irregular shoreline. Both branches give
    // 0x2fa8d0 at distance 7, so no edge shows there. At 16, the second mix is half way: (16 - 7)
    // / 18 = 0.5.
    colour: (x, z) => {
      const distance =
        18 *
        (Math.hypot(x / ISLAND_HALF_LENGTH_X, (z - ISLAND_CENTRE_Z) / ISLAND_HALF_LENGTH_Z) - 1);
      return distance < 7
        ? mixColours(0x4fd8cf, 0x2fa8d0, distance / 7)
        : mixColours(0x2fa8d0, 0x1d6fb0, (distance - 7) / 18);
    },
  });
  site.addObjects(sea.mesh);
  const updateSun = addSun(areaContents.group, { z: ISLAND_CENTRE_Z, shadowReach: 27, day: 0.5 });
  const updateLampLight = addLampLightDiscs(
    areaContents.group,
    [...TORCH_POSITIONS, BEACH_LAMP_POSITION],
    4.2,
    0.25,
  );

  // Kept in a variable because `animate` moves this same object. `Object.assign` below returns its
  // target, so the spot list holds this object and not a copy, which would stay behind.
  const tonicoSpot = { id: 'ilha_tonico', ...areaToWorld(areaIndex, 3.6, 3.3), radius: 1.2 };
  areaContents.spots.push(
    {
      id: 'ilha_bau',
      ...areaToWorld(areaIndex, -2.4, -8.7),
      radius: 1.8,
      label: 'Baú do vovô',
      hint: 'O baú que o vovô deixou na ilha',
    },
    {
      // This spot is out of reach from where the player arrives, and from Tonico. Otherwise the player might leave the
      // island by mistake.
      id: 'ilha_volta',
      ...areaToWorld(areaIndex, 5, 6.6),
      radius: 1.6,
      label: 'Barco',
      hint: 'Voltar para a fazenda',
      body: boatClickArea(areaToWorld(areaIndex, OLD_BOAT_POSITION.x, OLD_BOAT_POSITION.z)),
    },
    Object.assign(tonicoSpot, { label: 'Tonico', hint: 'Conversar' }),
    {
      id: 'ilha_rede',
      ...ilha.castingPos,
      radius: 1.6,
      label: 'Rede de pesca',
      // A function, so that the text depends on the repair stage at the time of the call and not
      // on the stage when the island was built.
      hint: () => (ilha.stage < LAST_REPAIR ? 'O ranchinho ainda não existe' : 'Jogar a rede'),
    },
  );

  const updateGulls = addGulls(areaContents.group, {
    count: 5,
    x: [-12, 12],
    z: [-14, 10],
    radius: [6, 16],
    speed: [0.2, 0.5],
    height: [6, 11],
  });
  const updateCrab = addWalkingCrab(areaContents.group, -4, 6);
  const playWaves = atRandomIntervals(1.8, 3.4, () => playWaveSound());
  const playGullCries = atRandomIntervals(6, 15, playGullCry);
  return {
    updateLight: (night, evening) => {
      updateSky(areaIndex, night, { hemi: [0.48, 0.4], pointLights: [0.06, 0.32] });
      updateSun(night, evening);
      updateLampLight(night);
      sea.dimAtNight(night);
    },
    animate: (dt) => {
      sea.moveWaves(dt);
      // Runs before his position is read, so the spot gets this frame's place.
      updateWaitingCharacter(tonico, dt);
      const { x, z } = tonico.root.position;
      setFields(tonicoSpot, areaToWorld(areaIndex, x, z));
      updateGulls();
      updateCrab(game.time);
      worksFrame(game.time);
      ilhaRedeFrame(dt);
      ilhaPescFrame(dt);
      playWaves(dt);
      playGullCries(dt);
    },
  };
}

/** Returns the distance to the shoreline, in metres; negative on land. */
const distanceFromShore = (x: number, z: number) => {
  // Scales the island so that its basic ellipse has radius 1. The shore factor then varies that
  // radius by direction, and 1.03 puts the waterline slightly outside it. With a factor of 1,
  // radius 1.5 gives 18 * 0.47, about 8.5, and the centre gives about -18.5. One factor of 18
  // serves both axes, so the metres are approximate.
  const relativeX = x / ISLAND_HALF_LENGTH_X;
  const relativeZ = (z - ISLAND_CENTRE_Z) / ISLAND_HALF_LENGTH_Z;
  return (
    18 *
    (Math.hypot(relativeX, relativeZ) / shoreDistanceFactor(Math.atan2(relativeZ, relativeX)) -
      1.03)
  );
};

/** Areas with grass, as ellipses: x and z of the middle, and both radii. */
const MEADOWS = [
  [-3.5, -12.5, 9.5, 6.5],
  [3, -14, 5, 3.6],
  [-8, -8.5, 3.5, 2.5],
] as const;

/** Points of the path from the beach to the hut, as [x, z]. */
const PATH_POINTS = [
  [1.2, 3],
  [0.6, -1],
  [-1.4, -4.6],
  [-3.4, -7.8],
] as const;

function buildLand({ addObjects, addPiece, random, randomBetween }: Site) {
  const soilMesh = makeSoil({
    x: [0, 60],
    z: [ISLAND_CENTRE_Z, 60],
    cells: [110, 110],
    waterlineHeight: -0.3,
    slope: 0.15,
    offshoreDistance: distanceFromShore,
    // Positive inside a meadow, 0 on its edge and negative outside; the largest value joins
    // overlapping meadows into one. In the middle of the first meadow it is 6.5, and half way to
    // its edge 3.25 in any direction.
    distanceIntoGrass: (x, z) =>
      Math.max(
        ...MEADOWS.map(
          ([centreX, centreZ, radiusX, radiusZ]) =>
            radiusZ * (1 - Math.hypot((x - centreX) / radiusX, (z - centreZ) / radiusZ)),
        ),
      ),
    // Subtracting 0.55 puts the zero line that far from the middle of the path, which makes the
    // path 1.1 m wide.
    pathDistance: (x, z) => distanceToPath(x, z, PATH_POINTS) - 0.55,
    // The shade is 0.35 at (-4, -14) and fades to 0 at the edge of an ellipse. Without the clamp
    // it would turn negative further out.
    treeShade: (x, z) => 0.35 * clamp(1 - Math.hypot((x + 4) / 8, (z + 14) / 5), 0, 1),
    colours: { grass: 0x78aa46, dry: 0x98c05c, dirt: 0xd0b078, sand: 0xecd6a2, wet: 0xcdb07a },
  });
  addObjects(soilMesh);
  for (let i = 0; i < 9; i++) {
    // Dividing by 8 lets the nine stones reach both ends of the path. They run from about (1.2, 3)
    // to (-3.4, -7.8), the first and last of `PATH_POINTS`, but with numbers of their own, so
    // moving the path means changing these too.
    const progress = i / 8;
    const stoneSize = randomBetween(0.3, 0.42);
    // The sine bows the row sideways, and the last term sets alternate stones 0.16 m left and
    // right, like steps.
    const x = 1.2 - 4.6 * progress + 0.5 * Math.sin(3 * progress) + (i % 2 ? 0.16 : -0.16);
    const stone = gCyl(1, 1.08, 0.06, 8);
    addPiece(
      stone,
      ilhaTint(0xb8ad98, random),
      x,
      0,
      3 - 10.8 * progress,
      stoneSize,
      1,
      0.8 * stoneSize,
      0,
      6 * random(),
    );
  }
}

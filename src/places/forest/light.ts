/*
 * Lights the forest with halos, discs of light on the ground and slanted beams. All glows are in
 * one array, and their order in it gives the indexes that `animate` uses. `setTimeOfDay` recolours
 * the fog and lights of the shared inner world and remembers how much it is night. `animate` reads
 * that value, so until the first call of `setTimeOfDay` it animates as by day.
 */
import {
  AdditiveBlending,
  Color,
  DoubleSide,
  type Group,
  InstancedMesh,
  MeshBasicMaterial,
  Object3D,
  PlaneGeometry,
} from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { lerp } from '../../engine/core/maths';
import { mulberry32 } from '../../engine/core/random';
import { sharedGeometry } from '../../engine/core/shapes';
import { paintTexture } from '../../engine/core/textures';
import { AREAS } from '../inner/areas';
import { innerWorld, POINT_LIGHT_INTENSITIES } from '../inner/world';
import { glowMat } from '../scenery/pieces';
import { FOREST_CHEST_POSITION } from './chest';
import { type Glow, makeGlows } from './glows';
import { LIGHT_BEAMS, OLD_TREE } from './ground';
import { isPicked, MUSHROOMS, POND } from './mushrooms';

const FIREFLY_COUNT = 70;

/** Length of the light beams in metres. They begin above the visible area. */
const BEAM_LENGTH = 16;

const beamTexture = () =>
  paintTexture(64, 128, (ctx) => {
    // Transparent at both ends, so that a beam has no hard edge at its top or on the ground.
    const verticalFade = ctx.createLinearGradient(0, 0, 0, 128);
    verticalFade.addColorStop(0, 'rgba(255,255,255,0)');
    verticalFade.addColorStop(0.3, 'rgba(255,255,255,1)');
    verticalFade.addColorStop(0.85, 'rgba(255,255,255,0.55)');
    verticalFade.addColorStop(1, 'rgba(255,255,255,0)');
    ctx.fillStyle = verticalFade;
    ctx.fillRect(0, 0, 64, 128);
    const horizontalFade = ctx.createLinearGradient(0, 0, 64, 0);
    horizontalFade.addColorStop(0, 'rgba(0,0,0,0)');
    horizontalFade.addColorStop(0.5, 'rgba(0,0,0,1)');
    horizontalFade.addColorStop(1, 'rgba(0,0,0,0)');
    // Keeps what is already drawn, but multiplies its opacity by that of the new fill. At 85 % of
    // the height and a quarter of the width, this gives 0.55 × 0.5 = 0.275.
    ctx.globalCompositeOperation = 'destination-in';
    ctx.fillStyle = horizontalFade;
    ctx.fillRect(0, 0, 64, 128);
  });

/**
 * Returns the material that all beams share, so that one change of colour or opacity affects them
 * all.
 */
function addBeams(group: Group) {
  // The origin is at the bottom edge, so scaling and tilting leave the foot of the beam in place.
  const plane = sharedGeometry('light-beam', () => new PlaneGeometry(1, 1).translate(0, 0.5, 0));
  const material = new MeshBasicMaterial({
    map: beamTexture(),
    transparent: true,
    blending: AdditiveBlending,
    depthWrite: false,
    side: DoubleSide,
    fog: false,
    color: 0xbff0e0,
  });
  const mesh = new InstancedMesh(plane, material, LIGHT_BEAMS.length);
  const instance = new Object3D();
  LIGHT_BEAMS.forEach(([x, z, width, tilt], i) => {
    instance.position.set(x, -0.2, z);
    // Leans the top towards positive x and negative z. With a tilt of 0.32, the top of a 16 m beam
    // is about 5 m from its foot in both directions.
    instance.rotation.set(-0.35, 0, -tilt);
    instance.scale.set(width, BEAM_LENGTH, 1);
    instance.updateMatrix();
    mesh.setMatrixAt(i, instance.matrix);
  });
  mesh.frustumCulled = false;
  mesh.raycast = () => {};
  group.add(mesh);
  return material;
}

/** Colours of sky and fog. */
const SKY_COLOURS = { day: new Color(0x0d2a2a), night: new Color(0x050f1f) };
/** Colours of the light from above. */
const SKY_LIGHT_COLOURS = {
  day: new Color(0xcfe8ff),
  evening: new Color(0xffd2a8),
  night: new Color(0x7f9fe8),
};
/** Colours of the light beams. */
const BEAM_COLOURS = {
  day: new Color(0xcff4dc),
  evening: new Color(0xffc890),
  night: new Color(0x86a8ff),
};

/** Creates everything that glows in the forest. Returns the functions that update it. */
export function createForestLight(group: Group, areaIndex: number) {
  const random = mulberry32(77);
  // Keeps the order of `MUSHROOMS`, because `animate` passes the index of a glow to `isPicked`.
  const mushroomGlows = MUSHROOMS.map(
    ({ x, z, size }): Glow => ({
      x,
      y: 0.42 * size,
      z,
      colour: 0x3f96ee,
      haloSize: 1.9 * size,
      lightPoolRadius: 1.7 * size,
    }),
  );
  const steadyGlows: Glow[] = [
    { ...OLD_TREE, y: 7.5, colour: 0x245fb8, haloSize: 13, lightPoolRadius: 7 },
    { x: POND.x, y: 0.3, z: POND.z, colour: 0x0a2a40, haloSize: 4, lightPoolRadius: 4.4 },
    { x: 0, y: 1, z: 9.8, colour: 0xb08a4a, haloSize: 5, lightPoolRadius: 3.4 },
  ];
  const chestGlow: Glow = {
    ...FOREST_CHEST_POSITION,
    y: 0.8,
    colour: 0xffc45a,
    haloSize: 4,
    lightPoolRadius: 3.2,
  };
  // `x`, `y` and `z` are the middle of a firefly's flight. Some lie a few metres outside the
  // clearing, among the trees.
  const fireflies = Array.from({ length: FIREFLY_COUNT }, () => ({
    x: 36 * random() - 18,
    y: 0.5 + 1.9 * random(),
    z: 38 * random() - 29,
    phase: 6.28 * random(),
    speed: 0.25 + 0.4 * random(),
    range: 0.6 + 1.6 * random(),
  }));
  // Without `lightPoolRadius`, fireflies get a halo but no disc on the ground.
  const fireflyGlows = fireflies.map(
    (firefly): Glow => ({ ...firefly, colour: 0xdcff7a, haloSize: 0.5 }),
  );
  // With 26 mushrooms, the steady glows have indexes 26 to 28, the chest 29 and the fireflies 30
  // to 99. A change of this order must be matched in `animate`.
  const allGlows = [...mushroomGlows, ...steadyGlows, chestGlow, ...fireflyGlows];
  const glows = makeGlows(group, allGlows);
  const mushroomCount = mushroomGlows.length;
  const chestGlowIndex = mushroomGlows.length + steadyGlows.length;
  const beamMaterial = addBeams(group);
  /** 0 by day, 1 at night, between them at dusk and dawn; set by `setTimeOfDay` */
  const timeOfDay = { night: 0 };

  return {
    /** Adapts the colours to the time of day: `night` and `evening` say how much it is night and evening, 0 to 1. */
    setTimeOfDay: (night: number, evening: number) => {
      timeOfDay.night = night;
      const world = innerWorld();
      world.fog.color.copy(SKY_COLOURS.day).lerp(SKY_COLOURS.night, night);
      // Night is mixed in last, so that at `night` = 1 nothing of the evening colour remains.
      // `copy` starts again from the constant, so repeated calls don't add up.
      world.hemi.color
        .copy(SKY_LIGHT_COLOURS.day)
        .lerp(SKY_LIGHT_COLOURS.evening, 0.6 * evening)
        .lerp(SKY_LIGHT_COLOURS.night, night);
      world.hemi.intensity = lightIntensity(lerp(AREAS[areaIndex]?.hemi?.[2] ?? 1, 0.62, night));
      world.pointLights.forEach((light, i) => {
        light.intensity = lightIntensity(POINT_LIGHT_INTENSITIES[i] ?? 0) * lerp(0.3, 0.22, night);
      });
      beamMaterial.color
        .copy(BEAM_COLOURS.day)
        .lerp(BEAM_COLOURS.evening, evening)
        .lerp(BEAM_COLOURS.night, night);
      glowMat().color.setScalar(0.85 + 0.15 * night);
    },
    animate: (hasChest: boolean) => {
      const { time } = game;
      const brightness = lerp(0.75, 1.15, timeOfDay.night);
      for (let i = 0; i < mushroomCount; i++) {
        // A picked mushroom goes dark but keeps its index. The term `1.7 * i` keeps the mushrooms
        // from pulsing in step.
        glows.setBrightness(
          i,
          isPicked(i) ? 0 : brightness * (0.82 + 0.27 * Math.sin(2.2 * time + 1.7 * i)),
        );
      }
      for (let i = mushroomCount; i < chestGlowIndex; i++) {
        glows.setBrightness(i, brightness * (0.9 + 0.1 * Math.sin(0.8 * time + i)));
      }
      glows.setBrightness(chestGlowIndex, hasChest ? 0.8 + 0.2 * Math.sin(3 * time) : 0);
      fireflies.forEach(({ x, y, z, phase, speed, range }, fireflyIndex) => {
        const angle = speed * time + phase;
        const i = chestGlowIndex + 1 + fireflyIndex;
        // The different frequencies make the path wander instead of circling. It stays within
        // `range` of the middle along x and z, and within 0.4 m in height.
        glows.moveHalo(
          i,
          x + range * Math.sin(angle),
          y + 0.4 * Math.sin(2.3 * angle),
          z + range * Math.cos(1.4 * angle),
        );
        // `Math.max` must come before the power, since a negative number to the power of 0.6 is
        // NaN. A firefly is thus dark for half of each cycle. The power brightens the rest: 0.5
        // becomes about 0.66.
        glows.setBrightness(i, Math.max(0, Math.sin(1.9 * time * speed + 5 * phase)) ** 0.6);
      });
      glows.uploadChanges();
      // The beams are fainter at night: their opacity varies around 0.24 instead of 0.42, by up to
      // 15 %.
      beamMaterial.opacity = lerp(0.42, 0.24, timeOfDay.night) * (1 + 0.15 * Math.sin(0.5 * time));
    },
  };
}

import { DirectionalLight, Fog, Group, HemisphereLight, PointLight, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { clamp, damp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import { setFields } from '../../engine/core/set';
import { camera, stage } from '../../engine/core/stage';
import { nowSeconds } from '../../engine/core/timers';
import { sceneAt, scenes } from '../../engine/effects/scenes';
import { drawInGroups } from '../../engine/world/groups';
import { distanceToRect } from '../../engine/world/land';
import { loadModule } from '../../farm/load-module';
import { player } from '../../farm/player';
import { AREAS, type AreaContents, originOf } from './areas';

/**
 * Intensities of the three point lights, which move to the rooms nearest to the player. Outdoors, these values are
 * multiplied by a factor that depends on the time of day.
 */
export const POINT_LIGHT_INTENSITIES = [1.1, 0.85, 0.85] as const;
/**
 * Light of places that define none. `fog`: distances in metres at which it begins and is complete. `hemi`: colours of
 * the light from the sky and from the ground, and its intensity.
 */
const DEFAULT_LIGHT = { skyColour: 0, fog: [24, 50], hemi: [0x9a8a74, 0x2a221a, 0.55] } as const;
/** Colours of the point lights by the place's number. */
const POINT_LIGHT_COLOURS = [0xffbf72, 0xffbf72, 0xffd08a];
/** Colour of the point lights in places for which no other is defined. */
const DEFAULT_POINT_LIGHT_COLOUR = 0xd8b4ff;

/** Creates the scene that all places beyond the farm share, with its lights. Only one place is visible at a time. */
export const innerWorld = once(() => {
  const scene = new Scene();
  const fog = new Fog(0, ...DEFAULT_LIGHT.fog);
  scene.fog = fog;
  scene.background = fog.color;
  const hemi = new HemisphereLight();
  const skyLight = new DirectionalLight(0xffe9c8, lightIntensity(0.18));
  const { x, z } = originOf(0);
  skyLight.position.set(x - 4, 10, z + 6);
  skyLight.target.position.set(x, 0, z);
  const pointLights = POINT_LIGHT_INTENSITIES.map((intensity) => {
    const light = new PointLight(POINT_LIGHT_COLOURS[0], lightIntensity(intensity), 19, 1.4);
    light.position.y = 3.4;
    return light;
  });
  const playerLamp = new PointLight(0xffc98a, lightIntensity(0.8), 10, 1.5);
  scene.add(hemi, skyLight, skyLight.target, ...pointLights, playerLamp);
  drawInGroups(scene);
  scenes.push(scene);
  return { scene, fog, hemi, skyLight, pointLights, playerLamp };
});

/** Points with a greater x are in the inner world, all others on the farm. */
const INNER_WORLD_MIN_X = 250;
sceneAt.wrap((farmSceneAt) => (x) => (x > INNER_WORLD_MIN_X ? innerWorld().scene : farmSceneAt(x)));

/** Contents of a place, with the progress of their construction. */
interface AreaBuildState extends AreaContents {
  /** the running or finished construction; null before it begins and after it has failed */
  buildPromise: Promise<void> | null;
  isBuilt: boolean;
  /** after a failed build: no retry before this time, in seconds of `nowSeconds` */
  retryTime: number;
}
const contentsByArea = new Map<number, AreaBuildState>();

/** Returns the models, obstacles and spots of a place; they are empty until it is built. */
export function contentsOfArea(areaIndex: number): AreaBuildState {
  const existing = contentsByArea.get(areaIndex);
  if (existing) return existing;
  const group = new Group();
  const { x, z } = originOf(areaIndex);
  group.position.set(x, 0, z);
  group.visible = false;
  const areaContents = {
    group,
    obs: [],
    spots: [],
    buildPromise: null,
    isBuilt: false,
    retryTime: 0,
  };
  contentsByArea.set(areaIndex, areaContents);
  return areaContents;
}

/** Maximum seconds to wait for a place's shaders. Those not compiled by then are compiled when they are first used. */
const MAX_COMPILE_TIME = 8;

/**
 * Builds a place if it isn't built yet. Returns true if it is, else a promise that resolves when it is built, and
 * rejects if its code can't be loaded.
 */
export function ensureAreaBuilt(areaIndex: number): true | Promise<void> {
  const areaContents = contentsOfArea(areaIndex);
  if (areaContents.isBuilt) return true;
  areaContents.buildPromise ??= build(areaIndex, areaContents).catch((error) => {
    areaContents.buildPromise = null; // lets the next call try again
    throw error;
  });
  return areaContents.buildPromise;
}

/** Seconds until `preloadArea` tries again to build a place that failed. */
const BUILD_RETRY_DELAY = 20;

/** Builds a place in advance, before the player wants to enter it. May be called in every frame. */
export async function preloadArea(areaIndex: number): Promise<void> {
  const areaContents = contentsOfArea(areaIndex);
  if (areaContents.isBuilt || (!areaContents.buildPromise && nowSeconds() < areaContents.retryTime))
    return;
  try {
    await ensureAreaBuilt(areaIndex);
  } catch (error) {
    areaContents.retryTime = nowSeconds() + BUILD_RETRY_DELAY;
    console.error(`O lugar ${areaIndex} não pôde ser montado`, error);
  }
}

async function build(areaIndex: number, areaContents: AreaBuildState) {
  const { scene } = innerWorld();
  const def = AREAS[areaIndex];
  const buildArea = def && (await loadModule(def.loadBuilder));
  if (buildArea) setFields(def, await buildArea(areaContents, areaIndex));
  const { group } = areaContents;
  // Shaders depend on the number of visible lights, so the other places are hidden during the compilation. This place
  // joins the scene only afterwards. `compileAsync` adds the lights of `group` to those of `scene`: if the group were
  // already in the scene, its lights would be counted twice.
  const visibility = [...contentsByArea.values()].map(
    (otherContents) => [otherContents.group, otherContents.group.visible] as const,
  );
  for (const [otherGroup] of visibility) otherGroup.visible = otherGroup === group;
  const compilation = stage.renderer?.compileAsync(group, camera, scene);
  for (const [otherGroup, visible] of visibility) otherGroup.visible = visible;
  // If the WebGL context is lost meanwhile, `compilation` never resolves.
  await Promise.race([
    compilation,
    new Promise((done) => setTimeout(done, 1000 * MAX_COMPILE_TIME)),
  ]);
  scene.add(group);
  areaContents.isBuilt = true;
}

/**
 * Number of the visible place. `shouldSnapLights`: true if the point lights should jump to their new positions in the
 * next frame, instead of gliding there.
 */
const shownArea = { areaIndex: 0, shouldSnapLights: false };

/** Returns the colour of a place's point lights. */
export const pointLightColour = (areaIndex: number) =>
  AREAS[areaIndex]?.lightColour ?? POINT_LIGHT_COLOURS[areaIndex] ?? DEFAULT_POINT_LIGHT_COLOUR;

/** Makes a place the visible one and sets its background, fog and lights. Doesn't move the player. */
export function mineSetArea(areaIndex: number): void {
  const def = AREAS[areaIndex];
  if (!def) return;
  for (const [otherArea, { group }] of contentsByArea) group.visible = otherArea === areaIndex;
  contentsOfArea(areaIndex).group.visible = true;
  setFields(shownArea, { areaIndex, shouldSnapLights: true });
  const { fog, hemi, skyLight, pointLights } = innerWorld();
  fog.color.setHex(def.skyColour);
  [fog.near, fog.far] = def.fog ?? DEFAULT_LIGHT.fog;
  const [skyColour, groundColour, strength] = def.hemi ?? DEFAULT_LIGHT.hemi;
  hemi.color.setHex(skyColour);
  hemi.groundColor.setHex(groundColour);
  hemi.intensity = lightIntensity(strength);
  skyLight.color.setHex(0xffe9c8);
  skyLight.intensity = lightIntensity(0.18);
  pointLights.forEach((light, i) => {
    light.color.setHex(pointLightColour(areaIndex));
    light.intensity = lightIntensity(POINT_LIGHT_INTENSITIES[i] ?? 0);
  });
}

/** Minimum distance between a point light and the walls, in metres. In narrower rooms it hangs in the middle. */
const LIGHT_WALL_DISTANCE = 8;

/** Moves the lamp with the player, and the point lights to the rooms nearest to the player. */
export function moveLights(dt: number): void {
  const def = AREAS[shownArea.areaIndex];
  if (!def) return;
  const { pointLights, playerLamp } = innerWorld();
  const { x, z } = player.pos;
  const { time } = game;
  playerLamp.position.set(x, 4, z + 1.6);
  playerLamp.intensity =
    lightIntensity(0.78 + 0.04 * Math.sin(7.3 * time) + 0.03 * Math.sin(13.1 * time)) *
    (def.lamp ?? 1);

  const origin = originOf(shownArea.areaIndex);
  const playerPos = { x: x - origin.x, z: z - origin.z };
  const nearestRooms = [...def.rooms].sort(
    (a, b) => distanceToRect(playerPos, a) - distanceToRect(playerPos, b),
  );
  pointLights.forEach((light, i) => {
    const room = nearestRooms[i] ?? nearestRooms[0];
    if (!room) return;
    const marginX = Math.min(LIGHT_WALL_DISTANCE, (room.x1 - room.x0) / 2);
    const marginZ = Math.min(LIGHT_WALL_DISTANCE, (room.z1 - room.z0) / 2);
    const targetX = origin.x + clamp(playerPos.x, room.x0 + marginX, room.x1 - marginX);
    const targetZ = origin.z + clamp(playerPos.z, room.z0 + marginZ, room.z1 - marginZ);
    const share = shownArea.shouldSnapLights ? 1 : damp(6.3, dt);
    light.position.x += (targetX - light.position.x) * share;
    light.position.z += (targetZ - light.position.z) * share;
  });
  shownArea.shouldSnapLights = false;
}

import { Color, DirectionalLight, Fog, Group, HemisphereLight, PointLight, Scene } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { nowSeconds } from '../../engine/core/later';
import { clamp, damp } from '../../engine/core/maths';
import { once } from '../../engine/core/once';
import type { Pos } from '../../engine/core/points';
import { set } from '../../engine/core/set';
import { camera, stage } from '../../engine/core/stage';
import { sceneAt, scenes } from '../../engine/effects/scenes';
import { drawInGroups } from '../../engine/world/groups';
import { player } from '../../farm/player';
import { AREAS, type AreaRoom, type Ground, originOf } from './areas';

/**
 * Intensities of the three point lights, which hang in the rooms nearest to the player. Places with their own day and
 * night scale them.
 */
export const ROOM_LIGHTS = [1.1, 0.85, 0.85] as const;
/** Light of places that define none: fog distances in metres, and sky colour, ground colour and intensity. */
const DEFAULT_LIGHT = { bg: 0, fog: [24, 50], hemi: [0x9a8a74, 0x2a221a, 0.55] } as const;
/** Colours of the point lights in the first places, by the place's number. */
const LIGHT_COLOURS = [0xffbf72, 0xffbf72, 0xffd08a];
/** Colour of the point lights in all later places. */
const DEEP_LIGHT_COLOUR = 0xd8b4ff;

/** Creates the scene that all places of the inner world share, with its lights. Only one place is visible at a time. */
export const innerWorld = once(() => {
  const scene = new Scene();
  const bg = new Color();
  const fog = new Fog(0, ...DEFAULT_LIGHT.fog);
  scene.background = bg;
  scene.fog = fog;
  const hemi = new HemisphereLight();
  const sky = new DirectionalLight(0xffe9c8, lightIntensity(0.18));
  const { x, z } = originOf(0);
  sky.position.set(x - 4, 10, z + 6);
  sky.target.position.set(x, 0, z);
  const rooms = ROOM_LIGHTS.map((base) => {
    const light = new PointLight(LIGHT_COLOURS[0], lightIntensity(base), 19, 1.4);
    light.position.y = 3.4;
    return light;
  });
  const lamp = new PointLight(0xffc98a, lightIntensity(0.8), 10, 1.5);
  scene.add(hemi, sky, sky.target, ...rooms, lamp);
  drawInGroups(scene);
  scenes.push(scene);
  return { scene, bg, fog, hemi, sky, rooms, lamp };
});

/** Points with a greater x are in the inner world, all others on the farm. */
export const INNER_X = 250;
sceneAt.wrap((inner) => (x) => (x > INNER_X ? innerWorld().scene : inner(x)));

interface GroundState extends Ground {
  /** set as soon as construction begins */
  ready: Promise<void> | null;
  stands: boolean;
  /** after a failed build: no retry before this time, in seconds of `nowSeconds` */
  restsUntil: number;
}
const grounds = new Map<number, GroundState>();

/** Returns the models, obstacles and spots of a place; they are empty until it is built. */
export function groundOf(a: number): GroundState {
  const known = grounds.get(a);
  if (known) return known;
  const group = new Group();
  const { x, z } = originOf(a);
  group.position.set(x, 0, z);
  group.visible = false;
  const made = { group, obs: [], spots: [], ready: null, stands: false, restsUntil: 0 };
  grounds.set(a, made);
  return made;
}

/** Maximum time in seconds to wait for a place's shaders. The rest is compiled when it is first drawn. */
const MAX_COMPILE_TIME = 8;

/** True if a place is built. Otherwise a promise that builds it, which rejects if its code can't be loaded. */
export function ensureAreaBuilt(a: number): true | Promise<void> {
  const ground = groundOf(a);
  if (ground.stands) return true;
  ground.ready ??= build(a, ground).catch((error) => {
    ground.ready = null; // lets the next call try again
    throw error;
  });
  return ground.ready;
}

/** Seconds until `preloadArea` tries again to build a place that failed. */
const BUILD_RETRY_DELAY = 20;

/** Builds a place in advance, before the player wants to enter it. May be called in every frame. */
export async function preloadArea(a: number): Promise<void> {
  const ground = groundOf(a);
  if (ground.stands || (!ground.ready && nowSeconds() < ground.restsUntil)) return;
  try {
    await ensureAreaBuilt(a);
  } catch (error) {
    ground.restsUntil = nowSeconds() + BUILD_RETRY_DELAY;
    console.error(`O lugar ${a} não pôde ser montado`, error);
  }
}

async function build(a: number, ground: GroundState) {
  const { scene } = innerWorld();
  await AREAS[a]?.build(ground, a);
  const { group } = ground;
  // Shaders depend on the number of visible lights. So the other places are hidden while this one is compiled, and it
  // joins the scene only afterwards, because its lights would count twice.
  const visibility = [...grounds.values()].map(
    (other) => [other.group, other.group.visible] as const,
  );
  for (const [other] of visibility) other.visible = other === group;
  const ready = stage.renderer?.compileAsync(group, camera, scene);
  for (const [other, visible] of visibility) other.visible = visible;
  // If the WebGL context is lost meanwhile, `ready` never resolves.
  await Promise.race([ready, new Promise((done) => setTimeout(done, 1000 * MAX_COMPILE_TIME))]);
  scene.add(group);
  ground.stands = true;
}

/** The visible place, by its number. `snap`: in the next frame the lights jump to their positions without gliding. */
export const shownArea = { a: 0, snap: false };

/** Returns the colour of a place's point lights. */
export const pointLightColour = (a: number) =>
  AREAS[a]?.lightC ?? LIGHT_COLOURS[a] ?? DEEP_LIGHT_COLOUR;

/** Makes a place the visible one and sets its background, fog and lights. Doesn't move the player. */
export function mineSetArea(a: number): void {
  const def = AREAS[a];
  if (!def) return;
  for (const [n, { group }] of grounds) group.visible = n === a;
  groundOf(a).group.visible = true;
  set(shownArea, { a, snap: true });
  const { bg, fog, hemi, sky, rooms } = innerWorld();
  bg.setHex(def.bg);
  fog.color.setHex(def.bg);
  [fog.near, fog.far] = def.fog ?? DEFAULT_LIGHT.fog;
  const [above, below, strength] = def.hemi ?? DEFAULT_LIGHT.hemi;
  hemi.color.setHex(above);
  hemi.groundColor.setHex(below);
  hemi.intensity = lightIntensity(strength);
  sky.color.setHex(0xffe9c8);
  sky.intensity = lightIntensity(0.18);
  rooms.forEach((light, i) => {
    light.color.setHex(pointLightColour(a));
    light.intensity = lightIntensity(ROOM_LIGHTS[i] ?? 0);
  });
}

/** Returns the distance from a point to a room, in metres; 0 inside it. */
const distanceToRoom = ({ x0, x1, z0, z1 }: AreaRoom, { x, z }: Pos) =>
  Math.hypot(Math.max(x0 - x, 0, x - x1), Math.max(z0 - z, 0, z - z1));

/** Minimum distance between a point light and the walls, in metres. In narrower rooms it hangs in the middle. */
const LIGHT_WALL_DISTANCE = 8;

/** Moves the lamp with the player, and the point lights to the rooms nearest to them. */
export function moveLights(dt: number): void {
  const def = AREAS[shownArea.a];
  if (!def) return;
  const { rooms, lamp } = innerWorld();
  const { x, z } = player.pos;
  const { time } = game;
  lamp.position.set(x, 4, z + 1.6);
  lamp.intensity =
    lightIntensity(0.78 + 0.04 * Math.sin(7.3 * time) + 0.03 * Math.sin(13.1 * time)) *
    (def.lamp ?? 1);

  const o = originOf(shownArea.a);
  const me = { x: x - o.x, z: z - o.z };
  const nearest = [...def.rooms].sort((a, b) => distanceToRoom(a, me) - distanceToRoom(b, me));
  rooms.forEach((light, i) => {
    const room = nearest[i] ?? nearest[0];
    if (!room) return;
    const marginX = Math.min(LIGHT_WALL_DISTANCE, (room.x1 - room.x0) / 2);
    const marginZ = Math.min(LIGHT_WALL_DISTANCE, (room.z1 - room.z0) / 2);
    const targetX = o.x + clamp(me.x, room.x0 + marginX, room.x1 - marginX);
    const targetZ = o.z + clamp(me.z, room.z0 + marginZ, room.z1 - marginZ);
    const part = shownArea.snap ? 1 : damp(6.3, dt);
    light.position.x += (targetX - light.position.x) * part;
    light.position.z += (targetZ - light.position.z) * part;
  });
  shownArea.snap = false;
}

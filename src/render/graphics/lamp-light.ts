import { PointLight } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { onLeaveFarm } from '../../engine/core/later';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { scene } from '../../engine/core/stage';
import { compileShadersFor } from '../../engine/world/ahead';
import { dusk, flicker } from '../../farm/building/lamps';
import { l2w } from '../../farm/building/space';
import { type Building, buildings } from '../../farm/buildings';
import { player } from '../../farm/player';
import { currentZoom } from '../../shell/camera';
import { gfx } from './options';

// The pools of light under the lamps are painted. What stands in them is lit by one real light, which follows the
// player: each real light costs drawing time on every surface, and each change of their number makes the device compile
// all materials again. So there are more lights only if the player wants one for each lamp.

/** Maximum number of lights if each lamp has its own. Small devices can't draw more. */
const MAX_LIGHTS = 16;
/** Possible numbers of lights. There are few, so that materials are seldom compiled again. */
const LIGHT_COUNTS = [4, 8, MAX_LIGHTS];

const makeLight = () => new PointLight(0xffe0a8, 0, 14, 1.4);

/** Lights that the device is ready to draw. The first one always exists; by day its intensity is 0. */
const lights = [makeLight()];
scene.add(...lights);

/** The light that follows the player. It is full within `near` metres of a lamp, and off from `far` metres on. */
const FOLLOWING_LIGHT = { near: 7, far: 16, high: 3.6, reach: 14, strength: 0.8, pull: 0.35 };

/** Position of that light on the ground, and its brightness, 0 to 1. */
const lightState = { x: 0, z: 0, f: 0 };

const distanceToPlayer = ({ x, z }: Pos) => Math.hypot(x - player.pos.x, z - player.pos.z);

/** Returns how strongly a lamp shines now. */
const lampBrightness = ({ id }: Building) => 0.3 * dusk.n * flicker(id);

/** Moves the single light to a place between the player and the nearest lamp. */
function moveSingleLight(light: PointLight, lamps: Building[], dt: number) {
  let lamp: Building | undefined;
  for (const one of lamps) if (!lamp || distanceToPlayer(one) < distanceToPlayer(lamp)) lamp = one;
  if (!lamp || dusk.n <= 0.01) {
    lightState.f = light.intensity = 0;
    return;
  }
  const { near, far, high, reach, strength: part, pull } = FOLLOWING_LIGHT;
  const bright = clamp(1 - (distanceToPlayer(lamp) - near) / (far - near), 0, 1);
  lightState.f += (bright - lightState.f) * Math.min(1, 2.2 * dt);
  const { x, z } = player.pos;
  const toX = x + (lamp.x - x) * pull * bright;
  const toZ = z + (lamp.z - z) * pull * bright + 1.2;
  const jumps = lightState.f < 0.03 || Math.hypot(toX - lightState.x, toZ - lightState.z) > 20;
  const step = jumps ? 1 : Math.min(1, 2 * dt);
  lightState.x += (toX - lightState.x) * step;
  lightState.z += (toZ - lightState.z) * step;
  const up = clamp((currentZoom().k - 1) / 0.55, 0, 1);
  light.position.set(lightState.x, high + 1.4 * up, lightState.z);
  light.distance = reach * (1 + 0.35 * up);
  light.intensity = lightIntensity(lampBrightness(lamp) * lightState.f * part * (1 + 0.2 * up));
}

/** Gives each lamp its own light. If there are too few lights, the lamps nearest to the player get them. */
function lightEachLamp(lamps: Building[]) {
  if (lamps.length > lights.length) lamps.sort((a, b) => distanceToPlayer(a) - distanceToPlayer(b));
  lights.forEach((light, i) => {
    const lamp = lamps[i];
    light.intensity = lamp ? lightIntensity(lampBrightness(lamp)) : 0;
    if (!lamp) return;
    const { x, z } = l2w(lamp, 0.4, 0);
    light.position.set(x, 2.4, z);
    light.distance = 13;
  });
}

/** New lights that the device is still preparing to draw. */
let newLights: PointLight[] = [];
onLeaveFarm(() => {
  scene.remove(...newLights); // the next farm adds its own
  newLights = [];
});

/** Adds lights for that many lamps. They go on once the device can draw them without freezing. */
function addLights(lamps: number) {
  const wanted = LIGHT_COUNTS.find((n) => n >= lamps) ?? MAX_LIGHTS;
  if (newLights.length || wanted <= lights.length) return;
  newLights = Array.from({ length: wanted - lights.length }, makeLight);
  for (const light of newLights) light.visible = false;
  scene.add(...newLights);
  compileShadersFor(newLights, () => {
    lights.push(...newLights);
    newLights = [];
  });
}

/** Updates the lights near the lamps. Runs just before each frame is drawn. */
export function gfxLuzes(dt: number): void {
  const lamps = buildings.filter(({ lamp }) => lamp);
  const each = gfx.luzes === 'todas' && lamps.length > 1;
  if (each && game.state !== 'menu') addLights(lamps.length);
  const many = each && lights.length > 1;
  lights.forEach((light, i) => {
    light.visible = many || i === 0;
  });
  if (many) lightEachLamp(lamps);
  else if (lights[0]) moveSingleLight(lights[0], lamps, dt);
}

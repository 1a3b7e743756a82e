import { PointLight } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { clamp } from '../../engine/core/maths';
import { scene } from '../../engine/core/stage';
import { onLeaveFarm } from '../../engine/core/timers';
import { compileShadersFor } from '../../engine/world/compile-shaders';
import { l2w } from '../../farm/building/geometry';
import { flickerFactor, lampLight } from '../../farm/building/lamps';
import { type Building, buildings } from '../../farm/buildings';
import { distanceToPlayerInScene, player } from '../../farm/player';
import { currentZoom } from '../../shell/camera';
import { gfx } from './options';

// The light on the ground under the lamps is painted. A single real light follows the player and lights the things
// around them: each real light costs drawing time on every surface, and each change of their number makes the device
// compile all materials again. There are more real lights only if the player wants one for each lamp.

/** Maximum number of lights if each lamp has its own. Small devices can't draw more. */
const MAX_LIGHTS = 16;
/** Possible numbers of lights. There are only a few, because each change compiles all materials again. */
const LIGHT_COUNTS = [4, 8, MAX_LIGHTS];

const makeLight = () => new PointLight(0xffe0a8, 0, 14, 1.4);

/** Lights that the device is ready to draw. The first one always exists; by day its intensity is 0. */
const lights = [makeLight()];
scene.add(...lights);

/**
 * The light that follows the player. It has its full strength within `fullLightDistance` metres of a lamp, and is off
 * from `noLightDistance` metres on. Near a lamp it moves towards that lamp, by at most `lampShare` of the distance.
 */
const FOLLOWING_LIGHT = {
  fullLightDistance: 7,
  noLightDistance: 16,
  height: 3.6,
  range: 14,
  strength: 0.8,
  lampShare: 0.35,
};

/** Position of the light that follows the player, and its brightness, 0 to 1. */
const followingLightState = { x: 0, z: 0, brightness: 0 };

/** Returns the current brightness of a lamp, which flickers a little. */
const lampBrightness = ({ id }: Building) => 0.3 * lampLight.brightness * flickerFactor(id);

/** Moves the single light to a place between the player and the nearest lamp. */
function moveSingleLight(light: PointLight, lamps: Building[], dt: number) {
  let lamp: Building | undefined;
  for (const candidate of lamps)
    if (!lamp || distanceToPlayerInScene(candidate) < distanceToPlayerInScene(lamp))
      lamp = candidate;
  if (!lamp || lampLight.brightness <= 0.01) {
    followingLightState.brightness = light.intensity = 0;
    return;
  }
  const { fullLightDistance, noLightDistance, height, range, strength, lampShare } =
    FOLLOWING_LIGHT;
  const closeness = clamp(
    1 - (distanceToPlayerInScene(lamp) - fullLightDistance) / (noLightDistance - fullLightDistance),
    0,
    1,
  );
  followingLightState.brightness +=
    (closeness - followingLightState.brightness) * Math.min(1, 2.2 * dt);
  const { x, z } = player.pos;
  const targetX = x + (lamp.x - x) * lampShare * closeness;
  const targetZ = z + (lamp.z - z) * lampShare * closeness + 1.2;
  const shouldJump =
    followingLightState.brightness < 0.03 ||
    Math.hypot(targetX - followingLightState.x, targetZ - followingLightState.z) > 20;
  const share = shouldJump ? 1 : Math.min(1, 2 * dt);
  followingLightState.x += (targetX - followingLightState.x) * share;
  followingLightState.z += (targetZ - followingLightState.z) * share;
  const zoomOutShare = clamp((currentZoom().distanceFactor - 1) / 0.55, 0, 1);
  light.position.set(followingLightState.x, height + 1.4 * zoomOutShare, followingLightState.z);
  light.distance = range * (1 + 0.35 * zoomOutShare);
  light.intensity = lightIntensity(
    lampBrightness(lamp) * followingLightState.brightness * strength * (1 + 0.2 * zoomOutShare),
  );
}

/** Gives each lamp its own light. If there are too few lights, the lamps nearest to the player get them. */
function lightEachLamp(lamps: Building[]) {
  if (lamps.length > lights.length)
    lamps.sort((a, b) => distanceToPlayerInScene(a) - distanceToPlayerInScene(b));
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

/** Adds lights for that many lamps. They are switched on once the device can draw them without freezing. */
function addLights(lampCount: number) {
  const wantedCount = LIGHT_COUNTS.find((count) => count >= lampCount) ?? MAX_LIGHTS;
  if (newLights.length || wantedCount <= lights.length) return;
  newLights = Array.from({ length: wantedCount - lights.length }, makeLight);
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
  const wantsLightPerLamp = gfx.luzes === 'todas' && lamps.length > 1;
  if (wantsLightPerLamp && game.state !== 'menu') addLights(lamps.length);
  const hasManyLights = wantsLightPerLamp && lights.length > 1;
  lights.forEach((light, i) => {
    light.visible = hasManyLights || i === 0;
  });
  if (hasManyLights) lightEachLamp(lamps);
  else if (lights[0]) moveSingleLight(lights[0], lamps, dt);
}

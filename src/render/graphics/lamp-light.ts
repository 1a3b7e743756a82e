import { PointLight } from 'three';
import { lit } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { whenLeaving } from '../../engine/core/later';
import { clamp } from '../../engine/core/maths';
import type { Pos } from '../../engine/core/points';
import { scene } from '../../engine/core/stage';
import { readyFor } from '../../engine/world/ahead';
import { dusk, flicker } from '../../farm/building/lamps';
import { l2w } from '../../farm/building/space';
import { type Building, buildings } from '../../farm/buildings';
import { player } from '../../farm/player';
import { zoom } from '../../shell/camera';
import { gfx } from './options';

// The pools of light under the lamps are painted. What stands in them is lit by one real light, which follows the
// player: each real light costs drawing time on every surface, and each change of their number makes the device compile
// all materials again. So there are more lights only if the player wants one for each lamp.

/** Maximum number of lights if each lamp has its own. Small devices can't draw more. */
const MOST = 16;
/** Possible numbers of lights. There are few, so that materials are seldom compiled again. */
const NUMBERS = [4, 8, MOST];

const makeLight = () => new PointLight(0xffe0a8, 0, 14, 1.4);

/** Lights that the device is ready to draw. The first one always exists; by day its intensity is 0. */
const lights = [makeLight()];
scene.add(...lights);

/** The light that follows the player. It is full within `near` metres of a lamp, and off from `far` metres on. */
const FOLLOW = { near: 7, far: 16, high: 3.6, reach: 14, strength: 0.8, pull: 0.35 };

/** Position of that light on the ground, and its brightness, 0 to 1. */
const now = { x: 0, z: 0, f: 0 };

const away = ({ x, z }: Pos) => Math.hypot(x - player.pos.x, z - player.pos.z);

/** Returns how strongly a lamp shines now. */
const strength = ({ id }: Building) => 0.3 * dusk.n * flicker(id);

/** Moves the single light to a place between the player and the nearest lamp. */
function follow(light: PointLight, lamps: Building[], dt: number) {
  let lamp: Building | undefined;
  for (const one of lamps) if (!lamp || away(one) < away(lamp)) lamp = one;
  if (!lamp || dusk.n <= 0.01) {
    now.f = light.intensity = 0;
    return;
  }
  const { near, far, high, reach, strength: part, pull } = FOLLOW;
  const bright = clamp(1 - (away(lamp) - near) / (far - near), 0, 1);
  now.f += (bright - now.f) * Math.min(1, 2.2 * dt);
  const { x, z } = player.pos;
  const toX = x + (lamp.x - x) * pull * bright;
  const toZ = z + (lamp.z - z) * pull * bright + 1.2;
  const jumps = now.f < 0.03 || Math.hypot(toX - now.x, toZ - now.z) > 20;
  const step = jumps ? 1 : Math.min(1, 2 * dt);
  now.x += (toX - now.x) * step;
  now.z += (toZ - now.z) * step;
  const up = clamp((zoom().k - 1) / 0.55, 0, 1);
  light.position.set(now.x, high + 1.4 * up, now.z);
  light.distance = reach * (1 + 0.35 * up);
  light.intensity = lit(strength(lamp) * now.f * part * (1 + 0.2 * up));
}

/** Gives each lamp its own light. If there are too few lights, the lamps nearest to the player get them. */
function lightEach(lamps: Building[]) {
  if (lamps.length > lights.length) lamps.sort((a, b) => away(a) - away(b));
  lights.forEach((light, i) => {
    const lamp = lamps[i];
    light.intensity = lamp ? lit(strength(lamp)) : 0;
    if (!lamp) return;
    const { x, z } = l2w(lamp, 0.4, 0);
    light.position.set(x, 2.4, z);
    light.distance = 13;
  });
}

/** New lights that the device is still preparing to draw. */
let coming: PointLight[] = [];
whenLeaving(() => {
  scene.remove(...coming); // the next farm adds its own
  coming = [];
});

/** Adds lights for that many lamps. They go on once the device can draw them without freezing. */
function addLights(lamps: number) {
  const wanted = NUMBERS.find((n) => n >= lamps) ?? MOST;
  if (coming.length || wanted <= lights.length) return;
  coming = Array.from({ length: wanted - lights.length }, makeLight);
  for (const light of coming) light.visible = false;
  scene.add(...coming);
  readyFor(coming, () => {
    lights.push(...coming);
    coming = [];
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
  if (many) lightEach(lamps);
  else if (lights[0]) follow(lights[0], lamps, dt);
}

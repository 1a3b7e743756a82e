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

// The pools of light under the lamps are painted. What stands in them is lit by one true light that
// goes with the farmer: each more costs drawing time on every surface, and each new number of them
// a new program of every material. So the number changes only when the player wants one for each lamp.

/** With one for each lamp there are so many: small devices have no room for more. */
const MOST = 16;
const NUMBERS = [4, 8, MOST];

const makeLight = () => new PointLight(0xffe0a8, 0, 14, 1.4);

/** Those that the device is ready for. The first is always there, by day without strength. */
const lights = [makeLight()];
scene.add(...lights);

/** Full light within `near` metres of a lamp, none from `far` on. */
const FOLLOW = { near: 7, far: 16, high: 3.6, reach: 14, strength: 0.8, pull: 0.35 };

/** Where the light is on the ground, and how bright, 0 to 1. */
const now = { x: 0, z: 0, f: 0 };

const away = ({ x, z }: Pos) => Math.hypot(x - player.pos.x, z - player.pos.z);

/** How strongly a lamp shines. */
const strength = ({ id }: Building) => 0.3 * dusk.n * flicker(id);

/** One light stands between the farmer and the lamp next to him. */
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

/** Each lamp has its own light; if there are too many, those next to the farmer. */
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

/** Lights that the device is being readied for. */
let coming: PointLight[] = [];
whenLeaving(() => {
  scene.remove(...coming); // the next farm asks for its own
  coming = [];
});

/** Adds lights for so many lamps. They go on when the device can draw them without a halt. */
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

/** Lights what stands near the lamps, just before the picture. */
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

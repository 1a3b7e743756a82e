import { type Material, PointLight, type Sprite } from 'three';
import { lit } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { buildLamp } from '../../engine/models/lamp';
import { readyFor } from '../../engine/world/ahead';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { updateLamps } from '../lighting';
import { rectL2W } from './space';

declare module '../buildings' {
  interface Building {
    /** a lamp: its light, bulb, pool of light on the ground and halo */
    lamp?: { light: PointLight } & Pick<ReturnType<typeof buildLamp>, 'bulb' | 'glow' | 'halo'>;
  }
}

/** How much night the lamps know of, 0 to 1. */
export const dusk = { n: 0 };

BUILDS.luminaria.setup = (b: Building) => {
  const { group, bulb, glow, halo } = buildLamp();
  const light = new PointLight(0xffb56a, 0, 13, 2);
  light.position.set(0.4, 2.4, 0);
  light.visible = false;
  group.add(light);
  b.lamp = { light, bulb, glow, halo };
  b.obs.push(rectL2W(b, { x0: -0.15, x1: 0.15, z0: -0.15, z1: 0.15 }));
  shine(b, dusk.n);
  return group;
};

const fade = (thing: { material: Material } | Sprite, opacity: number) => {
  thing.material.opacity = opacity;
};

/** By day a lamp is no light at all: the device would count it all the same. */
function shine({ id, lamp }: Building, n: number) {
  if (!lamp) return;
  const { time } = game;
  const flicker = 1 + 0.025 * Math.sin(3.1 * time + 1.7 * id) + 0.015 * Math.sin(7.3 * time + id);
  lamp.light.visible = n > 0.01;
  lamp.light.intensity = lit(0.3 * n * flicker);
  lamp.bulb.emissiveIntensity = 0.2 + 1.3 * n;
  fade(lamp.glow as { material: Material }, 0.16 * n * flicker);
  fade(lamp.halo, 0.4 * n);
}

/** How many lamps the device can draw without a halt, how many there were at the last look, and when the next is. */
const ready = { lamps: 0, seen: 0, next: 0 };
/** Seconds between two looks. */
const LOOK = 3;

/** By day new lamps are readied for the night, some pictures after they came. */
function readyLamps() {
  if (game.time < ready.next || game.state === 'menu') return;
  ready.next = game.time + LOOK;
  const lights = buildings.flatMap(({ lamp }) => lamp?.light ?? []);
  const settled = lights.length === ready.seen;
  ready.seen = lights.length;
  if (!settled || lights.length === ready.lamps) return;
  ready.lamps = lights.length;
  readyFor(lights);
}

updateLamps.answer((n) => {
  if (n === dusk.n && n === 0) {
    readyLamps();
    return;
  }
  dusk.n = n;
  for (const b of buildings) shine(b, n);
});

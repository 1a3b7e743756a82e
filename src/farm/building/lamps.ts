import type { BufferGeometry, Material, Mesh, Sprite } from 'three';
import { game } from '../../engine/core/game';
import { buildLamp } from '../../engine/models/lamp';
import { repaintModel } from '../../engine/models/vertex-material';
import { type Building, buildings } from '../buildings';
import { BUILDS } from '../catalogue';
import { updateLamps } from '../lighting';
import { rectL2W } from './geometry';

declare module '../buildings' {
  interface Building {
    /** only for a lamp: its bulb, the painted light on the ground, and its halo */
    lamp?: ReturnType<typeof buildLamp>;
  }
}

/** Current brightness of all lamps, 0 to 1. */
export const lampLight = { brightness: 0 };

BUILDS.luminaria.setup = (building: Building) => {
  building.lamp = buildLamp();
  building.obs.push(rectL2W(building, { x0: -0.15, x1: 0.15, z0: -0.15, z1: 0.15 }));
  setLampBrightness(building, lampLight.brightness);
  return building.lamp.group;
};

/** Number of brightness levels of a bulb. There are few, because `repaintModel` stores a copy of its geometry for each. */
const BULB_BRIGHTNESS_LEVELS = 16;

const setOpacity = (
  lampPart: { material: Material; visible: boolean } | Sprite,
  opacity: number,
) => {
  lampPart.material.opacity = opacity;
  lampPart.visible = opacity > 0;
};

/** Returns a factor near 1 that makes a lamp flicker. */
export const flickerFactor = (id: number): number =>
  1 + 0.025 * Math.sin(3.1 * game.time + 1.7 * id) + 0.015 * Math.sin(7.3 * game.time + id);

function setLampBrightness({ id, lamp }: Building, brightness: number) {
  if (!lamp) return;
  lamp.bulb.emissiveIntensity =
    0.2 + (1.3 * Math.round(BULB_BRIGHTNESS_LEVELS * brightness)) / BULB_BRIGHTNESS_LEVELS;
  repaintModel(lamp.group, lamp.bulb);
  setOpacity(
    lamp.groundGlow as Mesh<BufferGeometry, Material>,
    0.16 * brightness * flickerFactor(id),
  );
  setOpacity(lamp.halo, 0.4 * brightness);
}

updateLamps.answer((brightness) => {
  if (brightness === lampLight.brightness && brightness === 0) return;
  lampLight.brightness = brightness;
  for (const building of buildings) setLampBrightness(building, brightness);
});

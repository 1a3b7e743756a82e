import { Color } from 'three';
import { game } from '../../engine/core/game';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { camera, fog, hemi, scene, sun } from '../../engine/core/stage';
import { player } from '../../farm/player';
import { rainNow } from '../../farm/weather';

const GOLD = { sun: new Color(0xffc48a), sky: new Color(0xf7c7a4) };
/** At first it is pink, while the shade is still cool. */
const DAWN = { sun: new Color(0xffa878), shade: new Color(0xa9c0ff) };
/** High above, it is white. */
const NOON = new Color(0xfff2dc);
/** Before sunset the sun glows, and the shade takes its colour from the sky behind. */
const DUSK = { sun: new Color(0xff9c4e), shade: new Color(0xc3a8ff), sky: new Color(0xff9466) };
/** Moonlight is blue, so that lamps are warm. */
const NIGHT = { shade: new Color(0x3f62c4), sky: new Color(0x2c4290) };

function tintSky(color: Color, share: number) {
  if (scene.background instanceof Color) scene.background.lerp(color, share);
  fog.color.lerp(color, share);
}

/** A veil over near things too, from 0 to 1. */
function haze(thick: number) {
  // as thick from far as from near: it lies over the farmer, not over the camera
  const d = Math.min(30, camera.position.distanceTo(player.pos));
  fog.near = lerp(fog.near, d - 21, thick);
  fog.far = lerp(fog.far, d + 55, thick);
}

/** What the hour adds to the light that the farm has just been given. */
export function mood(h: number, night: number): void {
  if (game.state === 'menu') return; // it has a light of its own
  const rain = rainNow();
  if (rain < 0.5) {
    morning(h < 8.2 ? 1 - (h - 6) / 2.2 : 0);
    sun.color.lerp(NOON, 0.7 * clamp(1 - Math.abs(h - 12.5) / 4, 0, 1));
    evening(clamp((h - 16.6) / 1.6, 0, 1) * (1 - night));
  }
  if (night > 0) {
    hemi.color.lerp(NIGHT.shade, 0.5 * night);
    tintSky(NIGHT.sky, 0.6 * night);
    haze(0.7 * night);
  }
  if (night < 0.3 && rain < 0.2) sun.intensity *= 1 - 0.13 * cloud();
}

function morning(m: number) {
  if (m <= 0) return;
  sun.color.lerp(GOLD.sun, 0.55 * m).lerp(DAWN.sun, 0.6 * m);
  sun.intensity *= 1 + 0.75 * m;
  hemi.color.lerp(DAWN.shade, m);
  hemi.intensity *= 1 + 0.75 * m; // long shadows lie over half the farm: one must see in them
  tintSky(GOLD.sky, 0.4 * m);
  haze(Math.min(0.8, 1.6 * m));
}

function evening(e: number) {
  if (e <= 0) return;
  sun.color.lerp(DUSK.sun, 0.5 * e);
  sun.intensity *= 1 + 0.6 * e;
  hemi.color.lerp(DUSK.shade, 0.8 * e);
  hemi.intensity *= 1 + 0.15 * e;
  tintSky(DUSK.sky, 0.7 * e);
  haze(0.9 * e);
}

/** How much of a small cloud lies before the sun, 0 to 1; it comes at no regular time. */
function cloud(): number {
  const x = Math.sin(0.045 * game.time) + 0.6 * Math.sin(0.11 * game.time + 1.7) - 0.55;
  return smoothstep(clamp(x / 0.6, 0, 1));
}

import { Color, type MeshBasicMaterial } from 'three';
import { lightIntensity } from '../engine/core/colours';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { clamp, lerp } from '../engine/core/maths';
import { fog, hemi, scene, stage, sun } from '../engine/core/stage';
import { houseGlow, moonEdge } from '../engine/models/glow';
import { hourNow } from './clock';
import { fullMoon } from './night';
import { inside } from './player';
import { rainStrength } from './weather';

/** Sets the brightness of all lamps on the farm. `_night` is 0 by day and 1 at night. */
export const updateLamps = hook((_night: number): void => {});

const light = (sky: number, sun: number, hemi: number) => ({
  /** colour of the sky and the fog */
  sky: new Color(sky),
  sun: new Color(sun),
  hemi: new Color(hemi),
});

const DAY_COLOURS = light(0xf3dcb6, 0xffe0b0, 0xd6ecff);
const EVENING_COLOURS = light(0xf0a070, 0xff9a5a, 0xffc9a0);
const NIGHT_COLOURS = light(0x1d2540, 0x8fa6ff, 0x5c6fa8);
const MOONLIGHT_COLOUR = new Color(0x8fb2e8);
const RAIN_COLOURS = {
  day: new Color(0xa7b1b8),
  night: new Color(0x232a36),
  hemi: new Color(0xc4ccd2),
};

/** Extra brightness at night, as a share: real moonlight would be too dark to play. */
const NIGHT_BRIGHTENING = 0.7;

const shares = { eve: 0, night: 0 };

/** Returns how much of an hour (6 to 30) is evening and how much is night. The next call reuses the object. */
export function eveningAndNightAt(hour: number): typeof shares {
  shares.eve = shares.night = 0;
  if (hour >= 29) shares.eve = shares.night = Math.max(0, 30 - hour);
  else if (hour >= 20) shares.night = 1;
  else if (hour >= 17) {
    shares.eve = (hour - 17) / 3;
    shares.night = clamp((hour - 18.5) / 1.5, 0, 1);
  }
  return shares;
}

/**
 * Returns the hour for which the scene is lit. It changes about ten times a second, as each change updates all
 * materials; the steps are too small to be seen.
 */
export const lightHour = () => Math.round(300 * hourNow()) / 300;

const skyColour = new Color();
const cloud = new Color();

/** Sets the colours of sky, fog and lights for the current hour and weather. */
export const updateLighting = hook((): void => {
  const menu = game.state === 'menu';
  const { eve, night } = eveningAndNightAt(lightHour());
  const rain = menu ? 0 : rainStrength();
  const moon = !menu && night > 0 && fullMoon() ? night : 0;

  skyColour.copy(DAY_COLOURS.sky).lerp(EVENING_COLOURS.sky, eve).lerp(NIGHT_COLOURS.sky, night);
  if (rain > 0)
    skyColour.lerp(cloud.copy(RAIN_COLOURS.day).lerp(RAIN_COLOURS.night, night), 0.7 * rain);
  if (scene.background instanceof Color) scene.background.copy(skyColour);
  fog.color.copy(skyColour);
  fog.near = lerp(36, 20, rain);
  fog.far = lerp(90, 62, rain);

  sun.color.copy(DAY_COLOURS.sun).lerp(EVENING_COLOURS.sun, eve).lerp(NIGHT_COLOURS.sun, night);
  const brightness = 1 + NIGHT_BRIGHTENING * night;
  sun.intensity =
    brightness * lightIntensity(lerp(0.72, 0.22, night) * (1 - 0.45 * rain) + 0.16 * moon);

  hemi.color.copy(DAY_COLOURS.hemi).lerp(EVENING_COLOURS.hemi, eve).lerp(NIGHT_COLOURS.hemi, night);
  if (rain > 0) hemi.color.lerp(RAIN_COLOURS.hemi, 0.5 * rain * (1 - night));
  hemi.intensity =
    brightness * lightIntensity(lerp(0.5, 0.32, night) * (1 + 0.12 * rain) + 0.12 * moon);

  const dome = stage.sky?.material as MeshBasicMaterial | undefined;
  dome?.color
    .setRGB(1 - 0.85 * night, 1 - 0.82 * night - 0.1 * eve, 1 - 0.7 * night - 0.25 * eve)
    .multiplyScalar(1 - 0.35 * rain);

  houseGlow.emissiveIntensity = 1.2 * night;
  moonEdge.value.copy(MOONLIGHT_COLOUR).multiplyScalar(1.5 * night + moon);
  updateLamps(night);
  inside.place?.light?.(night, eve);
});

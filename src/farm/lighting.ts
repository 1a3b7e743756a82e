import { Color, type MeshBasicMaterial } from 'three';
import { lightIntensity } from '../engine/core/colours';
import { game } from '../engine/core/game';
import { hook } from '../engine/core/hook';
import { clamp, lerp } from '../engine/core/maths';
import { fog, hemi, stage, sun } from '../engine/core/stage';
import { DAY_GLASS_COLOUR, houseGlow, rimLightColour } from '../engine/models/glow';
import { hourNow } from './clock';
import { fullMoon } from './night';
import { inside } from './player';
import { rainStrength } from './weather';

/** Sets the brightness of all lamps on the farm. `_night` is 0 by day and 1 at night. */
export const updateLamps = hook((_night: number): void => {});

/** Returns the colours of the sky, the sun and the light from above (`hemi`) for one time of day. */
const lightColours = (sky: number, sun: number, hemi: number) => ({
  /** colour of the sky and the fog */
  sky: new Color(sky),
  sun: new Color(sun),
  hemi: new Color(hemi),
});

const DAY_COLOURS = lightColours(0xf3dcb6, 0xffe0b0, 0xd6ecff);
const EVENING_COLOURS = lightColours(0xf0a070, 0xff9a5a, 0xffc9a0);
const NIGHT_COLOURS = lightColours(0x1d2540, 0x8fa6ff, 0x5c6fa8);
const MOONLIGHT_COLOUR = new Color(0x8fb2e8);
const RAIN_COLOURS = {
  day: new Color(0xa7b1b8),
  night: new Color(0x232a36),
  hemi: new Color(0xc4ccd2),
};

/** Extra brightness at night, as a share: real moonlight would be too dark to play. */
const NIGHT_BRIGHTENING = 0.7;

/** How strongly the light is that of evening and of night, from 0 to 1. `eveningAndNightAt` returns this object. */
const twilightShares = { evening: 0, night: 0 };

/**
 * Returns how strongly the light is that of evening and of night, at an hour from 6 to 30, which is 06:00 of the next
 * morning. The next call reuses the object.
 */
export function eveningAndNightAt(hour: number): typeof twilightShares {
  twilightShares.evening = twilightShares.night = 0;
  if (hour >= 29) twilightShares.evening = twilightShares.night = Math.max(0, 30 - hour);
  else if (hour >= 20) twilightShares.night = 1;
  else if (hour >= 17) {
    twilightShares.evening = (hour - 17) / 3;
    twilightShares.night = clamp((hour - 18.5) / 1.5, 0, 1);
  }
  return twilightShares;
}

/**
 * Returns the hour for which the scene is lit, in steps that are too small to be seen. It changes only about ten times
 * a second, because each change updates all materials.
 */
export const lightingHour = () => Math.round(300 * hourNow()) / 300;

const cloudColour = new Color();

/** Sets the colours of sky, fog and lights for the current hour and weather. */
export const updateLighting = hook((): void => {
  const isMenu = game.state === 'menu';
  const { evening, night } = eveningAndNightAt(lightingHour());
  const rainShare = isMenu ? 0 : rainStrength();
  const moonlight = !isMenu && night > 0 && fullMoon() ? night : 0;

  fog.color.copy(DAY_COLOURS.sky).lerp(EVENING_COLOURS.sky, evening).lerp(NIGHT_COLOURS.sky, night);
  if (rainShare > 0)
    fog.color.lerp(
      cloudColour.copy(RAIN_COLOURS.day).lerp(RAIN_COLOURS.night, night),
      0.7 * rainShare,
    );
  fog.near = lerp(36, 20, rainShare);
  fog.far = lerp(90, 62, rainShare);

  sun.color.copy(DAY_COLOURS.sun).lerp(EVENING_COLOURS.sun, evening).lerp(NIGHT_COLOURS.sun, night);
  const brightness = 1 + NIGHT_BRIGHTENING * night;
  sun.intensity =
    brightness *
    lightIntensity(lerp(0.72, 0.22, night) * (1 - 0.45 * rainShare) + 0.16 * moonlight);

  hemi.color
    .copy(DAY_COLOURS.hemi)
    .lerp(EVENING_COLOURS.hemi, evening)
    .lerp(NIGHT_COLOURS.hemi, night);
  if (rainShare > 0) hemi.color.lerp(RAIN_COLOURS.hemi, 0.5 * rainShare * (1 - night));
  hemi.intensity =
    brightness * lightIntensity(lerp(0.5, 0.32, night) * (1 + 0.12 * rainShare) + 0.12 * moonlight);

  const skyMaterial = stage.sky?.material as MeshBasicMaterial | undefined;
  skyMaterial?.color
    .setRGB(1 - 0.85 * night, 1 - 0.82 * night - 0.1 * evening, 1 - 0.7 * night - 0.25 * evening)
    .multiplyScalar(1 - 0.35 * rainShare);

  houseGlow.emissiveIntensity = 1.2 * night;
  rimLightColour.value.copy(MOONLIGHT_COLOUR).multiplyScalar(1.5 * night + 0.4 * moonlight);
  updateLamps(night);
  inside.place?.updateLight?.(night, evening);
});

/** Ends the glow of the night until the next frame: icons that are rendered meanwhile look as by day. */
export function endNightGlow(): void {
  houseGlow.color.copy(DAY_GLASS_COLOUR);
  houseGlow.emissiveIntensity = 0;
  rimLightColour.value.setScalar(0);
}

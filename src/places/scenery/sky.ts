import { Color } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { hourNow } from '../../farm/clock';
import { eveningAndNightAt } from '../../farm/lighting';
import { AREAS } from '../inner/areas';
import { innerWorld, POINT_LIGHT_INTENSITIES, pointLightColour } from '../inner/world';
import { drawSky, MOON_DIRECTION, SUNSET_DIRECTION } from './dome';
import { updateHalos } from './halos';
import { glowMat } from './pieces';
import { glitter } from './water';

/** Colour of sky and fog at night. */
const NIGHT_COLOUR = new Color(0x0d1630);
/** Colour of sky and fog when the sun is low. */
const DUSK_COLOUR = new Color(0xf9b184);
/** Colour that is added between dusk and night, because orange and blue alone would mix to brown. */
const TWILIGHT_COLOUR = new Color(0x8d5c92);
/** Colours of the hemisphere light. */
const HEMISPHERE_COLOURS = {
  day: new Color(0xfff3dc),
  dusk: new Color(0xffc8a4),
  night: new Color(0xb8c8ff),
};
/** Colours of the directional light: sun or moon. */
const SUN_COLOURS = {
  day: new Color(0xffe9c8),
  dusk: new Color(0xff9a5a),
  night: new Color(0x8fa6ff),
};

/** Colour of the low sun's reflection on the sea. */
const SUN_REFLECTION_COLOUR = new Color(0xff9a50);
/** Colour of the moon's reflection on the sea. */
const MOON_REFLECTION_COLOUR = new Color(0xdfe6ff);

/**
 * Sets light, sky and fog of an open place; `night` says how much it is night, 0 to 1.
 * `hemi`: intensity of the hemisphere light by day and at night.
 * `pointLights`: factor for the intensity of the point lights near the player, by day and at night.
 */
export function updateSky(
  areaIndex: number,
  night: number,
  { hemi = [1, 0.42], pointLights: pointLightFactors = [0.06, 0.6] } = {},
): void {
  const def = AREAS[areaIndex];
  if (!def) return;
  // dusk is strongest when the sun touches the horizon
  const dusk = Math.min(1, 2 * eveningAndNightAt(hourNow()).evening * (1 - night));
  const world = innerWorld(); // the scene that all places beyond the farm share
  world.fog.color
    .setHex(def.skyColour)
    .lerp(DUSK_COLOUR, 0.88 * dusk)
    .lerp(NIGHT_COLOUR, night)
    .lerp(TWILIGHT_COLOUR, 2.4 * night * (1 - night));
  drawSky(areaIndex, world.fog.color, night, dusk);
  world.hemi.intensity = lightIntensity(
    lerp(hemi[0] as number, hemi[1] as number, night) * (1 - 0.14 * dusk),
  );
  world.hemi.color
    .copy(HEMISPHERE_COLOURS.day)
    .lerp(HEMISPHERE_COLOURS.dusk, dusk)
    .lerp(HEMISPHERE_COLOURS.night, night);
  world.skyLight.color
    .copy(SUN_COLOURS.day)
    .lerp(SUN_COLOURS.dusk, dusk)
    .lerp(SUN_COLOURS.night, night);
  world.skyLight.intensity = lightIntensity(0.18 + 0.3 * dusk + 0.2 * night);
  const brightness = lerp(pointLightFactors[0] as number, pointLightFactors[1] as number, night);
  world.pointLights.forEach((light, i) => {
    light.intensity = lightIntensity(POINT_LIGHT_INTENSITIES[i] ?? 0) * brightness;
    // in the open, these lights act as moonlight at night
    light.color.setHex(pointLightColour(areaIndex)).lerp(SUN_COLOURS.night, night);
  });
  const [reflectionColour, direction] =
    night > dusk
      ? [MOON_REFLECTION_COLOUR, MOON_DIRECTION]
      : [SUN_REFLECTION_COLOUR, SUNSET_DIRECTION];
  const strength = Math.max(night, dusk);
  glitter.set(
    reflectionColour.r * strength,
    reflectionColour.g * strength,
    reflectionColour.b * strength,
    direction,
  );
  glowMat().color.setScalar(0.78 + 0.22 * night);
  updateHalos(areaIndex, night);
}

import { Color } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { clamp, lerp, smoothstep } from '../../engine/core/maths';
import { camera, fog, hemi, sun } from '../../engine/core/stage';
import { groundUniforms } from '../../engine/world/ground';
import { leafTranslucency } from '../../engine/world/leaves';
import { moonlitShare } from '../../engine/world/moonlight';
import { inside, player } from '../../farm/player';
import { seasonIdx } from '../../farm/seasons';
import { rainStrength } from '../../farm/weather';

/** Golden light that is mixed into the morning's colours. */
const GOLDEN_COLOURS = { sun: new Color(0xffc48a), sky: new Color(0xf7c7a4) };
/** Early morning: pink sunlight, while the shade is still cool. */
const DAWN_COLOURS = { sun: new Color(0xffa878), shade: new Color(0xa9c0ff) };
/** Noon: white sunlight. */
const NOON_COLOUR = new Color(0xfff2dc);
/** Before sunset: the sun glows, and the shade takes its colour from the opposite side of the sky. */
const SUNSET_COLOURS = {
  sun: new Color(0xffae5e),
  shade: new Color(0xbcb0ff),
  sky: new Color(0xff9466),
};
/** After sunset: the sky is lilac, and the shade blue. `sun` stays warm: lilac light would turn the roads pink. */
const AFTERGLOW_COLOURS = {
  sun: new Color(0xffc08a),
  shade: new Color(0x8ca6e0),
  sky: new Color(0xb58ad0),
};
/** Night: blue moonlight, so that lamps look warm. `ground` is the light that comes back from the meadow. */
const NIGHT_COLOURS = {
  sun: new Color(0xa8beff),
  shade: new Color(0x6488e0),
  ground: new Color(0x4058b0),
  sky: new Color(0x0d1a54),
};
const DAY_GROUND_COLOUR = hemi.groundColor.clone();
/** Rain: pale blue light from all sides, and a grey-blue sky. */
const RAIN_COLOURS = {
  sun: new Color(0xd5e2ee),
  shade: new Color(0xa9c4e6),
  sky: new Color(0x9fb4c8),
};

/** Moves the fog nearer, so that things around the player look hazy, too. `thickness` is from 0 to 1. */
function addHaze(thickness: number) {
  // measured from the player, not from the camera, so that zooming doesn't change the haze
  const playerDistance = Math.min(30, camera.position.distanceTo(player.pos));
  fog.near = lerp(fog.near, playerDistance - 21, thickness);
  fog.far = lerp(fog.far, playerDistance + 55, thickness);
}

const WINTER_INDEX = 3;

/** Adjusts the light of the farm to the hour, the season and the rain. `night` is from 0 to 1. */
export function adjustLight(hour: number, night: number): void {
  const rain = rainStrength();
  const isInMenu = game.state === 'menu';
  groundUniforms.wet.value = rain;
  // the daisies on the ground close at night and in the rain
  groundUniforms.open.value = isInMenu ? 1 : (1 - 0.75 * night) * (1 - 0.7 * rain);
  // the moonlight comes only after the evening's colours, and goes before those of the morning
  const moonlight = night ** 3 * clamp((hour - 19.5) / 1.5, 0, 1);
  moonlitShare.value = isInMenu || inside.place ? 0 : 0.25 * moonlight;
  hemi.groundColor.copy(DAY_GROUND_COLOUR);
  if (isInMenu) return; // the start screen has its own light
  const clearness = 1 - rain;
  // the morning's colours come in the last hour before 6:00
  addMorningLight(clamp(hour > 24 ? hour - 29 : 1 - (hour - 6) / 2.2, 0, 1) * clearness);
  sun.color.lerp(NOON_COLOUR, 0.7 * clamp(1 - Math.abs(hour - 12.5) / 4, 0, 1) * clearness);
  if (hour < 24) addEveningLight(clamp((hour - 16.6) / 1.6, 0, 1) * (1 - night) * clearness);
  if (night > 0) {
    sun.color.lerp(NIGHT_COLOURS.sun, night);
    sun.intensity *= 1 + 0.35 * night;
    hemi.color.lerp(NIGHT_COLOURS.shade, 0.5 * night + 0.3 * moonlight);
    hemi.intensity *= 1 + 0.12 * night;
    fog.color.lerp(NIGHT_COLOURS.sky, 0.6 * night + 0.2 * moonlight);
    addHaze(0.7 * night);
    // strong light from the moon and little from the sky: that makes the shadows clear
    sun.intensity = lerp(sun.intensity, lightIntensity(1.15), (0.5 - 0.22 * rain) * moonlight);
    hemi.intensity *= 1 - 0.15 * moonlight;
    hemi.groundColor.lerp(NIGHT_COLOURS.ground, moonlight);
  }
  addAfterglow(clamp((hour - 17.8) / 1.4, 0, 1) * clamp(21 - hour, 0, 1) * clearness);
  addRainLight(rain * (1 - night));
  const daylight = clamp(Math.min(hour - 6.5, 17.5 - hour), 0, 1);
  // less light is added in winter, because the frost already brightens the ground
  addDaylight(daylight * clearness * (seasonIdx() === WINTER_INDEX ? 0.3 : 1));
  leafTranslucency.value = daylight * lerp(0.2, 0.08, rain);
  sun.intensity *= 1 - 0.13 * cloudCover() * (1 - night) * clearness;
}

function addMorningLight(strength: number) {
  if (strength <= 0) return;
  sun.color.lerp(GOLDEN_COLOURS.sun, 0.55 * strength).lerp(DAWN_COLOURS.sun, 0.6 * strength);
  sun.intensity *= 1 + 0.75 * strength;
  hemi.color.lerp(DAWN_COLOURS.shade, strength);
  hemi.intensity *= 1 + 0.75 * strength; // long shadows cover half the farm, and the player must see in them
  fog.color.lerp(GOLDEN_COLOURS.sky, 0.4 * strength);
  addHaze(Math.min(0.8, 1.6 * strength));
}

function addEveningLight(strength: number) {
  if (strength <= 0) return;
  sun.color.lerp(SUNSET_COLOURS.sun, 0.5 * strength);
  sun.intensity *= 1 + 0.6 * strength;
  hemi.color.lerp(SUNSET_COLOURS.shade, 0.8 * strength);
  hemi.intensity *= 1 + 0.15 * strength;
  fog.color.lerp(SUNSET_COLOURS.sky, 0.7 * strength);
  addHaze(0.9 * strength);
}

/** Brightens surfaces that face away from the sun, which would look grey by day. */
function addDaylight(strength: number) {
  sun.intensity *= 1 + 0.06 * strength;
  hemi.intensity *= 1 + 0.2 * strength;
}

function addAfterglow(strength: number) {
  if (strength <= 0) return;
  sun.color.lerp(AFTERGLOW_COLOURS.sun, 0.6 * strength);
  hemi.color.lerp(AFTERGLOW_COLOURS.shade, 0.5 * strength);
  hemi.intensity *= 1 + 0.35 * strength;
  fog.color.lerp(AFTERGLOW_COLOURS.sky, 0.5 * strength);
}

function addRainLight(strength: number) {
  if (strength <= 0) return;
  sun.color.lerp(RAIN_COLOURS.sun, 0.8 * strength);
  hemi.color.lerp(RAIN_COLOURS.shade, 0.85 * strength);
  hemi.intensity *= 1 + 0.7 * strength;
  fog.color.lerp(RAIN_COLOURS.sky, 0.7 * strength);
  addHaze(0.5 * strength);
}

/** Returns how much of the sun a small cloud covers, 0 to 1. Clouds come at irregular times. */
function cloudCover(): number {
  const cover = Math.sin(0.045 * game.time) + 0.6 * Math.sin(0.11 * game.time + 1.7) - 0.55;
  return smoothstep(clamp(cover / 0.6, 0, 1));
}

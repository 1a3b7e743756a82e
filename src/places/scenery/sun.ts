import { Color, DirectionalLight, type Group } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { set } from '../../engine/core/set';
import { placeSuns, SUN_OFF } from '../../engine/core/stage';
import { player } from '../../farm/player';

/** Colour of the light by day, in the evening and at night. */
const SUN_COLOURS = {
  day: new Color(0xfff0d6),
  eve: new Color(0xff9550),
  night: new Color(0x8fa6ff),
};

/** Step in metres by which a sun that follows the player moves. Smaller steps would make the shadows flicker. */
const SUN_STEP = 4;

/**
 * Adds a sun to a place, which shines only while the place is visible. Its shadows reach `half` metres around (x, z),
 * or around the player with `along`. Returns a function that sets its colour and strength by the shares of night and
 * evening, 0 to 1.
 */
export function addSun(
  place: Group,
  { x = 0, z = 0, half = 32, day = 0.72, night = 0.2, along = false } = {},
) {
  const sun = new DirectionalLight(SUN_COLOURS.day, lightIntensity(day));
  const over = (tx: number, tz: number) => {
    sun.target.position.set(tx, 0, tz);
    sun.position.set(tx + 2 * SUN_OFF.x, 2 * SUN_OFF.y, tz + 2 * SUN_OFF.z);
  };
  over(x, z);
  sun.castShadow = true;
  sun.shadow.mapSize.setScalar(view.coarse ? 1024 : 2048);
  sun.shadow.bias = -0.0008;
  const left = -half;
  const right = half;
  const top = half;
  const bottom = -half;
  set(sun.shadow.camera, { left, right, top, bottom, near: 10, far: 130 });
  place.add(sun, sun.target);
  placeSuns.push(sun);
  const near = (at: number, origin: number) => SUN_STEP * Math.round((at - origin) / SUN_STEP);
  return (nightShare: number, eve: number): void => {
    if (along) over(near(player.pos.x, place.position.x), near(player.pos.z, place.position.z) - 8);
    sun.color.copy(SUN_COLOURS.day).lerp(SUN_COLOURS.eve, eve).lerp(SUN_COLOURS.night, nightShare);
    sun.intensity = lightIntensity(lerp(day, night, nightShare));
  };
}

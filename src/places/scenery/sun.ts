import { Color, DirectionalLight, type Group } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { setFields } from '../../engine/core/set';
import { SUN_OFF, shadowLights } from '../../engine/core/stage';
import { player } from '../../farm/player';

/** Colour of the light by day, in the evening and at night. */
const SUN_COLOURS = {
  day: new Color(0xfff0d6),
  evening: new Color(0xff9550),
  night: new Color(0x8fa6ff),
};

/** Step in metres by which a sun that follows the player moves. Smaller steps would make the shadows flicker. */
const SUN_STEP = 4;

/**
 * Adds a light to a place: the sun by day, the moon at night. It shines only while the place is visible.
 * Returns a function that updates the light. Its arguments say how much it is night and evening, 0 to 1.
 * `shadowReach`: distance in metres from (x, z) up to which things have shadows.
 * `followsPlayer`: the shadows are around the player instead.
 * `day`, `night`: the light's intensity by day and at night.
 */
export function addSun(
  areaGroup: Group,
  {
    x = 0,
    z = 0,
    shadowReach = 32,
    day: dayIntensity = 0.72,
    night: nightIntensity = 0.2,
    followsPlayer = false,
  } = {},
) {
  const sun = new DirectionalLight(SUN_COLOURS.day, lightIntensity(dayIntensity));
  const aimAt = (targetX: number, targetZ: number) => {
    sun.target.position.set(targetX, 0, targetZ);
    sun.position.set(targetX + 2 * SUN_OFF.x, 2 * SUN_OFF.y, targetZ + 2 * SUN_OFF.z);
  };
  sun.castShadow = true;
  sun.shadow.mapSize.setScalar(view.isPhoneOrTablet ? 1024 : 2048);
  sun.shadow.bias = -0.0008;
  const left = -shadowReach;
  const right = shadowReach;
  const top = shadowReach;
  const bottom = -shadowReach;
  setFields(sun.shadow.camera, { left, right, top, bottom, near: 10, far: 130 });
  areaGroup.add(sun, sun.target);
  shadowLights.push(sun);
  const roundToStep = (coordinate: number, origin: number) =>
    SUN_STEP * Math.round((coordinate - origin) / SUN_STEP);
  return (nightShare: number, evening: number): void => {
    if (followsPlayer)
      aimAt(
        roundToStep(player.pos.x, areaGroup.position.x),
        roundToStep(player.pos.z, areaGroup.position.z) - 8,
      );
    else aimAt(x, z);
    sun.color
      .copy(SUN_COLOURS.day)
      .lerp(SUN_COLOURS.evening, evening)
      .lerp(SUN_COLOURS.night, nightShare);
    sun.intensity = lightIntensity(lerp(dayIntensity, nightIntensity, nightShare));
  };
}

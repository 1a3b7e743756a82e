import { Color, DirectionalLight, type Group } from 'three';
import { lit } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { view } from '../../engine/core/page';
import { SUN_OFF, suns } from '../../engine/core/stage';

const SUN = { day: new Color(0xfff0d6), eve: new Color(0xff9550), night: new Color(0x8fa6ff) };

/**
 * A sun of a place's own, with shadows over `half` metres around its middle; it shines only while the
 * place is seen. What comes back colours it by the share of night and evening, 0 to 1.
 */
export function openSun(place: Group, { x = 0, z = 0, half = 32, day = 0.72, night = 0.2 } = {}) {
  const sun = new DirectionalLight(SUN.day, lit(day));
  sun.target.position.set(x, 0, z);
  sun.position.set(x + 2 * SUN_OFF.x, 2 * SUN_OFF.y, z + 2 * SUN_OFF.z);
  sun.castShadow = true;
  sun.shadow.mapSize.setScalar(view.coarse ? 1024 : 2048);
  sun.shadow.bias = -0.0008;
  const [left, right, top, bottom] = [-half, half, half, -half];
  Object.assign(sun.shadow.camera, { left, right, top, bottom, near: 10, far: 130 });
  place.add(sun, sun.target);
  suns.push(sun);
  return (n: number, eve: number): void => {
    sun.color.copy(SUN.day).lerp(SUN.eve, eve).lerp(SUN.night, n);
    sun.intensity = lit(lerp(day, night, n));
  };
}

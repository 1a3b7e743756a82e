import { Color } from 'three';
import { lit } from '../../engine/core/colours';
import { lerp } from '../../engine/core/maths';
import { AREAS } from '../inner/areas';
import { innerWorld, ROOM_LIGHTS } from '../inner/world';
import { shineHalos } from './halos';
import { glowMat } from './pieces';

/** What sky and fog become in the evening, and by night. */
const EVENING = new Color(0xf2a878);
const NIGHT = new Color(0x0d1630);
const HEMI = { day: new Color(0xfff3dc), eve: new Color(0xffc9a8), night: new Color(0xb8c8ff) };
const day = new Color();

/**
 * Colours an open place by the share of night, and of evening, 0 to 1. `hemi`: strength of the sky's light by day and
 * by night; `rooms`: share of the lights that go along with the farmer.
 */
export function openSky(
  a: number,
  night: number,
  { hemi = [1, 0.42], rooms = [0.06, 0.6], stage = 0, eve = 0 } = {},
): void {
  const def = AREAS[a];
  if (!def) return;
  const world = innerWorld();
  world.bg.copy(day.setHex(def.bg)).lerp(EVENING, eve).lerp(NIGHT, night);
  world.fog.color.copy(world.bg);
  world.hemi.intensity = lit(lerp(hemi[0] as number, hemi[1] as number, night));
  world.hemi.color.copy(HEMI.day).lerp(HEMI.eve, eve).lerp(HEMI.night, night);
  const share = lerp(rooms[0] as number, rooms[1] as number, night);
  world.rooms.forEach((light, i) => {
    light.intensity = lit(ROOM_LIGHTS[i] ?? 0) * share;
  });
  glowMat().color.setScalar(0.78 + 0.22 * night);
  shineHalos(a, night, stage);
}

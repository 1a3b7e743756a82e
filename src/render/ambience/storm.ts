import { Color, type MeshBasicMaterial, PointLight } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { curScene, hemi, stage, sun } from '../../engine/core/stage';
import { audio, tone } from '../../engine/sound/audio';
import { nz, rnd } from '../../engine/sound/synth';
import { calmMode } from '../../farm/night';
import { inside } from '../../farm/player';
import { isRaining, rainStrength } from '../../farm/weather';

const vida = {
  /** seconds until the next lightning */
  nextBolt: 25,
  /** `game.time` of the last lightning */
  bolt: Number.NEGATIVE_INFINITY,
  /** `game.time` of its thunder; 0 if none is due */
  thunderAt: 0,
  /** seconds between the lightning's first and second flash */
  second: 0.2,
};

/** Seconds in which a flash fades. */
const FLASH_TIME = 0.22;
const WHITE = new Color(0xffffff);

/** Adds lightning to heavy rain, and thunder some time later. */
export function updateStorm(dt: number): void {
  if (isRaining() && rainStrength() > 0.6) {
    vida.nextBolt -= dt;
    if (vida.nextBolt <= 0) {
      vida.nextBolt = 18 + 35 * Math.random();
      if (!calmMode()) strike();
    }
  } else vida.nextBolt = Math.min(vida.nextBolt, rnd(20, 30));
  flash();
  if (!vida.thunderAt || game.time < vida.thunderAt) return;
  vida.thunderAt = 0;
  playThunder();
}

function strike() {
  vida.bolt = game.time;
  vida.second = rnd(0.16, 0.28);
  vida.thunderAt = game.time + rnd(0.5, 2.7);
}

const flashBrightness = (since: number) =>
  since >= 0 && since < FLASH_TIME ? 1 - since / FLASH_TIME : 0;

/** Brightens this frame only: the light is set again in every frame. */
function flash() {
  const t = game.time - vida.bolt;
  // flashing light is dangerous for some people
  if (t > 0.8 || view.reduceMotion) return;
  const w = Math.max(
    flashBrightness(t),
    flashBrightness(t - vida.second),
    flashBrightness(t - 0.5),
  );
  if (!w) return;
  hemi.intensity += lightIntensity(1.1 * w);
  sun.intensity += lightIntensity(0.9 * w);
  (stage.sky?.material as MeshBasicMaterial | undefined)?.color.lerp(WHITE, 0.55 * w);
  if (!inside.indoors || inside.inMine) return;
  const lamp = curScene().children.find((node) => node instanceof PointLight);
  if (lamp) (lamp as PointLight).intensity += lightIntensity(2.2 * w);
}

function playThunder() {
  const { amb: out } = audio;
  const roll = { type: 'lowpass', out } as const;
  nz({ ...roll, f: 160, q: 0.6, dur: 1.5, vol: 0.22, att: 0.05 });
  nz({ ...roll, f: 420, q: 0.8, dur: 0.9, vol: 0.14, delay: 0.1 });
  tone(58, 1.3, 'sine', 0.13, 36, 0, out);
  if (Math.random() < 0.5) return;
  nz({ ...roll, f: 200, q: 0.6, dur: 1.1, vol: 0.12, delay: 1 });
  tone(48, 1, 'sine', 0.08, 34, 1, out);
}

/** Plays drops on the roof while the player is in the house and it rains. */
export function playDrips(dt: number): void {
  const rain = rainStrength();
  if (!inside.indoors || inside.inMine || rain <= 0.05) return;
  if (Math.random() >= 16 * dt * rain) return;
  const drop = { f: rnd(700, 1500), q: 1.3, dur: rnd(0.02, 0.06), vol: rnd(0.035, 0.09) * rain };
  nz({ ...drop, out: audio.amb });
}

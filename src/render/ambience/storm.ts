import { Color, type MeshBasicMaterial, PointLight } from 'three';
import { lightIntensity } from '../../engine/core/colours';
import { game } from '../../engine/core/game';
import { view } from '../../engine/core/page';
import { curScene, hemi, stage, sun } from '../../engine/core/stage';
import { audio, tone } from '../../engine/sound/audio';
import { nz, rnd } from '../../engine/sound/synth';
import { calmMode } from '../../farm/night';
import { isInHouse } from '../../farm/player';
import { isRaining, rainStrength } from '../../farm/weather';

/** State of the thunderstorm: when its lightning and thunder come. */
const storm = {
  /** seconds until the next lightning */
  lightningDelay: 25,
  /** `game.time` of the last lightning */
  lastLightningTime: Number.NEGATIVE_INFINITY,
  /** `game.time` of the thunder that follows; 0 if none is due */
  thunderTime: 0,
  /** seconds between the lightning's first and second flash */
  secondFlashDelay: 0.2,
};

/** Seconds in which a flash of lightning fades. */
const FLASH_FADE_TIME = 0.22;
const WHITE = new Color(0xffffff);

/** Adds lightning to heavy rain, and thunder some time later. */
export function updateStorm(dt: number): void {
  if (isRaining() && rainStrength() > 0.6) {
    storm.lightningDelay -= dt;
    if (storm.lightningDelay <= 0) {
      storm.lightningDelay = 18 + 35 * Math.random();
      if (!calmMode()) startLightning();
    }
  } else storm.lightningDelay = Math.min(storm.lightningDelay, rnd(20, 30));
  drawLightningFlash();
  if (!storm.thunderTime || game.time < storm.thunderTime) return;
  storm.thunderTime = 0;
  playThunder();
}

function startLightning() {
  storm.lastLightningTime = game.time;
  storm.secondFlashDelay = rnd(0.16, 0.28);
  storm.thunderTime = game.time + rnd(0.5, 2.7);
}

const flashBrightness = (elapsedTime: number) =>
  elapsedTime >= 0 && elapsedTime < FLASH_FADE_TIME ? 1 - elapsedTime / FLASH_FADE_TIME : 0;

/** Brightens the scene for this frame; the next frame sets the light again. */
function drawLightningFlash() {
  const timeSinceLightning = game.time - storm.lastLightningTime;
  // flashing light is dangerous for some people
  if (timeSinceLightning > 0.8 || view.prefersReducedMotion) return;
  const brightness = Math.max(
    flashBrightness(timeSinceLightning),
    flashBrightness(timeSinceLightning - storm.secondFlashDelay),
    flashBrightness(timeSinceLightning - 0.5),
  );
  if (!brightness) return;
  hemi.intensity += lightIntensity(1.1 * brightness);
  sun.intensity += lightIntensity(0.9 * brightness);
  (stage.sky?.material as MeshBasicMaterial | undefined)?.color.lerp(WHITE, 0.55 * brightness);
  if (!isInHouse()) return;
  const lamp = curScene().children.find((node) => node instanceof PointLight);
  if (lamp) (lamp as PointLight).intensity += lightIntensity(2.2 * brightness);
}

function playThunder() {
  const { amb: output } = audio;
  const rumble = { type: 'lowpass', output } as const;
  nz({ ...rumble, frequency: 160, resonance: 0.6, duration: 1.5, vol: 0.22, attack: 0.05 });
  nz({ ...rumble, frequency: 420, resonance: 0.8, duration: 0.9, vol: 0.14, delay: 0.1 });
  tone(58, 1.3, 'sine', 0.13, 36, 0, output);
  if (Math.random() < 0.5) return;
  nz({ ...rumble, frequency: 200, resonance: 0.6, duration: 1.1, vol: 0.12, delay: 1 });
  tone(48, 1, 'sine', 0.08, 34, 1, output);
}

/** Plays drops on the roof while the player is in the house and it rains. */
export function playDrips(dt: number): void {
  const rain = rainStrength();
  if (!isInHouse() || rain <= 0.05) return;
  if (Math.random() >= 16 * dt * rain) return;
  const dropSound = {
    frequency: rnd(700, 1500),
    resonance: 1.3,
    duration: rnd(0.02, 0.06),
    vol: rnd(0.035, 0.09) * rain,
  };
  nz({ ...dropSound, output: audio.amb });
}

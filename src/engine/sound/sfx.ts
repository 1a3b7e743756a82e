import { noise, tone } from './audio';

/** Where a sound is sent, such as a point on the farm. By default, that is `audio.nearbyOutput`. */
export type SoundOutput = AudioNode | null | undefined;

/** Sound effects by name. Each takes its output as the last argument. Modules in higher layers add and replace some. */
export interface Sfx {
  swing(isSpin?: boolean, output?: SoundOutput): void;
  hit(isCritical?: boolean, output?: SoundOutput): void;
  hurt(output?: SoundOutput): void;
  kill(output?: SoundOutput): void;
  pickup(output?: SoundOutput): void;
  level(output?: SoundOutput): void;
  slam(output?: SoundOutput): void;
  club(output?: SoundOutput): void;
  roar(output?: SoundOutput): void;
  dash(output?: SoundOutput): void;
  wave(output?: SoundOutput): void;
}

/** Always call an entry as `sfx.coin()` and keep no reference to it: entries are replaced during play. */
export const sfx = {
  swing: (isSpin, output) =>
    isSpin ? noise(0.32, 0.22, 600, 0.8, 2400, output) : noise(0.16, 0.22, 900, 0.8, 3200, output),
  hit: (isCritical, output) => {
    tone(isCritical ? 220 : 160, 0.12, 'square', 0.12, 60, 0, output);
    noise(0.08, 0.25, 2500, 1, 0, output);
  },
  hurt: (output) => tone(260, 0.25, 'sawtooth', 0.12, 90, 0, output),
  kill: (output) => tone(520, 0.18, 'triangle', 0.1, 180, 0, output),
  pickup: (output) => {
    tone(660, 0.12, 'sine', 0.14, 990, 0, output);
    tone(990, 0.14, 'sine', 0.1, 1320, 0.08, output);
  },
  level: (output) => {
    [523, 659, 784, 1047].forEach((f, i) => {
      tone(f, 0.22, 'triangle', 0.13, 0, i * 0.09, output);
    });
  },
  slam: (output) => {
    tone(90, 0.45, 'sine', 0.35, 35, 0, output);
    noise(0.35, 0.3, 300, 0.7, 120, output);
  },
  club: (output) => noise(0.12, 0.15, 700, 0.8, 300, output),
  roar: (output) => tone(85, 0.7, 'sawtooth', 0.09, 55, 0, output),
  dash: (output) => noise(0.14, 0.15, 1400, 0.7, 500, output),
  wave: (output) => {
    tone(392, 0.3, 'triangle', 0.1, 0, 0, output);
    tone(523, 0.4, 'triangle', 0.1, 0, 0.15, output);
  },
} as Sfx;

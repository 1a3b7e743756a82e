import { noise, tone } from './audio';

/** The output of a sound, if it isn't the usual one for effects: a point on the farm, for example. */
export type SoundOutput = AudioNode | null | undefined;

/** Sound effects by name. Each takes its output as the last argument. Modules in higher layers add and replace some. */
export interface Sfx {
  swing(spin?: boolean, out?: SoundOutput): void;
  hit(crit?: boolean, out?: SoundOutput): void;
  hurt(out?: SoundOutput): void;
  kill(out?: SoundOutput): void;
  pickup(out?: SoundOutput): void;
  level(out?: SoundOutput): void;
  slam(out?: SoundOutput): void;
  club(out?: SoundOutput): void;
  roar(out?: SoundOutput): void;
  dash(out?: SoundOutput): void;
  wave(out?: SoundOutput): void;
}

/** Always call an entry as `sfx.coin()` and keep no reference to it: entries are replaced during play. */
export const sfx = {
  swing: (spin, out) =>
    spin ? noise(0.32, 0.22, 600, 0.8, 2400, out) : noise(0.16, 0.22, 900, 0.8, 3200, out),
  hit: (crit, out) => {
    tone(crit ? 220 : 160, 0.12, 'square', 0.12, 60, 0, out);
    noise(0.08, 0.25, 2500, 1, 0, out);
  },
  hurt: (out) => tone(260, 0.25, 'sawtooth', 0.12, 90, 0, out),
  kill: (out) => tone(520, 0.18, 'triangle', 0.1, 180, 0, out),
  pickup: (out) => {
    tone(660, 0.12, 'sine', 0.14, 990, 0, out);
    tone(990, 0.14, 'sine', 0.1, 1320, 0.08, out);
  },
  level: (out) => {
    [523, 659, 784, 1047].forEach((f, i) => {
      tone(f, 0.22, 'triangle', 0.13, 0, i * 0.09, out);
    });
  },
  slam: (out) => {
    tone(90, 0.45, 'sine', 0.35, 35, 0, out);
    noise(0.35, 0.3, 300, 0.7, 120, out);
  },
  club: (out) => noise(0.12, 0.15, 700, 0.8, 300, out),
  roar: (out) => tone(85, 0.7, 'sawtooth', 0.09, 55, 0, out),
  dash: (out) => noise(0.14, 0.15, 1400, 0.7, 500, out),
  wave: (out) => {
    tone(392, 0.3, 'triangle', 0.1, 0, 0, out);
    tone(523, 0.4, 'triangle', 0.1, 0, 0.15, out);
  },
} as Sfx;

import { noise, tone } from './audio';

/** The sounds with a name. Rooms further up add their own and may replace any of these. */
export interface Sfx {
  swing(spin?: boolean): void;
  hit(crit?: boolean): void;
  hurt(): void;
  kill(): void;
  pickup(): void;
  level(): void;
  slam(): void;
  club(): void;
  roar(): void;
  dash(): void;
  wave(): void;
}

/** Call an entry as `sfx.coin()` at the moment it sounds: entries are swapped during play. */
export const sfx = {
  swing: (spin) => (spin ? noise(0.32, 0.22, 600, 0.8, 2400) : noise(0.16, 0.22, 900, 0.8, 3200)),
  hit: (crit) => {
    tone(crit ? 220 : 160, 0.12, 'square', 0.12, 60);
    noise(0.08, 0.25, 2500, 1);
  },
  hurt: () => tone(260, 0.25, 'sawtooth', 0.12, 90),
  kill: () => tone(520, 0.18, 'triangle', 0.1, 180),
  pickup: () => {
    tone(660, 0.12, 'sine', 0.14, 990);
    tone(990, 0.14, 'sine', 0.1, 1320, 0.08);
  },
  level: () => {
    [523, 659, 784, 1047].forEach((f, i) => {
      tone(f, 0.22, 'triangle', 0.13, 0, i * 0.09);
    });
  },
  slam: () => {
    tone(90, 0.45, 'sine', 0.35, 35);
    noise(0.35, 0.3, 300, 0.7, 120);
  },
  club: () => noise(0.12, 0.15, 700, 0.8, 300),
  roar: () => tone(85, 0.7, 'sawtooth', 0.09, 55),
  dash: () => noise(0.14, 0.15, 1400, 0.7, 500),
  wave: () => {
    tone(392, 0.3, 'triangle', 0.1);
    tone(523, 0.4, 'triangle', 0.1, 0, 0.15);
  },
} as Sfx;
